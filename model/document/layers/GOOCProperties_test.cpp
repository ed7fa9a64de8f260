#include "model/document/layers/GOOCProperties.h"

#include <gtest/gtest.h>

#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// Four layers; further entries of their dictionary and further objects, which begin with number 20.
std::string MakeText(const std::string& entries, const std::string& objects = "") {
    return "1 0 obj << /Type /Catalog /Pages 2 0 R /OCProperties 3 0 R /Conditions 20 0 R >> endobj\n"
           "2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj\n"
           "3 0 obj << " +
           entries +
           " >> endobj\n"
           "10 0 obj << /Name (a) >> endobj 11 0 obj << /Name (b) >> endobj\n"
           "12 0 obj << /Name (c) >> endobj 13 0 obj << /Name (d) >> endobj\n" +
           objects + "\ntrailer << /Root 1 0 R >>";
}

const std::string kGroups = "/OCGs [10 0 R 11 0 R 12 0 R 13 0 R] ";

// "[a [b c] [(More) d]]"; "-" for what isn't there.
std::string Print(const GAObject& value) {
    if (value.GetType() == GAType::Dict) return Print(value.ToDict().Get(GNameKey("Name"))).substr(1, 1);
    if (value.GetType() == GAType::String) return "(" + std::string(value.ToString().GetBytes().GetView()) + ")";
    if (value.GetType() != GAType::Array) return "-";
    std::string text = "[";
    for (int32_t i = 0; i < value.ToArray().GetCount(); ++i) text += (i ? " " : "") + Print(value.ToArray().Get(i));
    return text + "]";
}

GOOCGroup* FindGroup(GOOCProperties& properties, const char* name) {
    GArray<GOOCGroup*> groups;
    properties.GetAllGroups(groups);
    for (GOOCGroup* group : groups) {
        if (group->GetName() == name) return group;
    }
    return nullptr;
}

// The layers that are on.
std::string PrintStates(GOOCProperties& properties) {
    GOOCStateMap states;
    properties.GetImp().ApplyDefaultConfig(states);
    std::string text;
    for (const char* name : {"a", "b", "c", "d"}) {
        if (FindGroup(properties, name)->IsVisible(states)) text += name;
    }
    return text;
}

TEST(GOOCPropertiesTest, TellsWhichLayersAreOn) {
    const struct {
        const char* config;
        const char* expected;
    } cases[] = {
        {"", "abcd"},
        {"/OFF [11 0 R] /ON [10 0 R]", "acd"},
        {"/BaseState /Unchanged /OFF [10 0 R 11 0 R]", "cd"},
        {"/BaseState /OFF /OFF [10 0 R] /ON [10 0 R]", "a"},
        {"/BaseState /Other /OFF 10 0 R", "abcd"},
    };
    for (const auto& c : cases) {
        GTestDocument document(MakeText(kGroups + "/D << " + c.config + " >>"));
        EXPECT_EQ(PrintStates(*document->EnsureOCProperties(false)), c.expected) << c.config;
    }
}

// With a off and the others on.
TEST(GOOCMemberDictTest, CombinesLayers) {
    const struct {
        const char* dict;
        bool isVisible;
        const char* text;
    } cases[] = {
        {"", true, ""},
        {"/OCGs []", false, ""},
        {"/OCGs [] /P /AllOn", true, ""},
        {"/OCGs [] /P /AnyOff", false, "NOT "},
        {"/OCGs 10 0 R", false, "'a'"},
        {"/OCGs [10 0 R null 7 11 0 R]", true, "'a' OR 'b'"},
        {"/OCGs [10 0 R 11 0 R] /P /AllOn", false, "'a' AND 'b'"},
        {"/OCGs [10 0 R 11 0 R] /P /AnyOff", true, "NOT ( 'a' AND 'b' )"},
        {"/OCGs [10 0 R 11 0 R] /P /AllOff", false, "NOT ( 'a' OR 'b' )"},
        {"/VE [] /OCGs []", true, ""},
        {"/VE [/Xor 10 0 R]", true, ""},
        {"/VE [/Not 10 0 R 11 0 R]", true, "NOT 'a'"},
        {"/VE [/And 11 0 R [/Or 10 0 R 12 0 R]]", true, "'b' AND ( 'a' OR 'c' )"},
        {"/VE [/Or 10 0 R [/Nand 11 0 R] 10 0 R]", false, "'a' OR 'a'"},
        // Contains itself.
        {"/VE 21 0 R", false, "'a'"},
    };
    for (const auto& c : cases) {
        GTestDocument document(
            MakeText(kGroups + "/D << /OFF [10 0 R] >>",
                     "20 0 obj << " + std::string(c.dict) + " >> endobj 21 0 obj [/And 10 0 R 21 0 R] endobj"));
        GOOCProperties& properties = *document->EnsureOCProperties(false);
        GOOCStateMap states;
        properties.GetImp().ApplyDefaultConfig(states);
        const GOOCMemberDict condition(properties, document->GetGADoc().GetCatalog().GetDict(GNameKey("Conditions")));
        EXPECT_EQ(condition.IsVisible(states), c.isVisible) << c.dict;
        GString text("> ");
        condition.GetExpressionText(text);
        EXPECT_EQ(text, GString("> ") + c.text) << c.dict;
        GArray<GOOCGroup*> groups;
        condition.CollectGroups(groups);
        condition.CollectGroups(groups);
        EXPECT_EQ(groups.Contains(FindGroup(properties, "a")), text.FindChar('a') >= 0) << c.dict;
        for (GOOCGroup* group : groups) EXPECT_TRUE(condition.DependsOn(group));
        EXPECT_LE(groups.GetCount(), 2 + (text.FindChar('c') >= 0));
    }
}

TEST(GOOCPropertiesTest, AddsWhatIsMissing) {
    GTestDocument document(MakeText(""));
    GOOCProperties& properties = *document->EnsureOCProperties(false);
    const GADict dict = document->GetGADoc().GetCatalog().GetDict(GNameKey("OCProperties"));
    EXPECT_EQ(Print(dict.Get(GNameKey("OCGs"))), "[]");
    EXPECT_EQ(Print(dict.GetDict(GNameKey("D")).Get(GNameKey("Name"))), "(Default)");
    EXPECT_FALSE(properties.AllGroupsRemoved());

    GTestDocument undone(MakeText(""));
    const int32_t step = undone->BeginUndoStep();
    undone->InsertNewPage(0, {0, 0, 9, 9});
    const int32_t pageCount = undone->GetPageCount();
    undone->Undo(step);
    undone->EnsureOCProperties(false);
    undone->Redo(step);
    EXPECT_EQ(undone->GetPageCount(), pageCount) << "reading drops no step";

    GTestDocument plain(GMakePageText(""));
    EXPECT_EQ(plain->EnsureOCProperties(false), nullptr);
    GOOCGroup* group = plain->EnsureOCProperties(true)->GetImp().CreateGroup("new", true);
    EXPECT_EQ(group->GetName(), "new");
    const GADict created = plain->GetGADoc().GetCatalog().GetDict(GNameKey("OCProperties"));
    EXPECT_EQ(created.GetArray(GNameKey("OCGs")).Get(0), group->GetDict());
    EXPECT_EQ(created.GetDict(GNameKey("D")).GetArray(GNameKey("Order")).Get(0), group->GetDict());
    EXPECT_TRUE(plain->EnsureOCProperties(false)->GetImp().CreateMemberDict()->IsVisible({}));
}

// What is left of the default configuration's list when a layer goes.
TEST(GOOCPropertiesTest, KeepsListsInStep) {
    const struct {
        const char* order;
        const char* removed;
        const char* expected;
    } cases[] = {
        {"[10 0 R [11 0 R 12 0 R] [(More) 13 0 R]]", "d", "[a [b c]]"},
        {"[10 0 R [11 0 R 12 0 R] [(More) 13 0 R]]", "a", "[[(More) d]]"},
        {"[(All) 10 0 R 11 0 R [10 0 R 12 0 R]]", "a", "[(All) b [c]]"},
        {"[[10 0 R 11 0 R] 12 0 R]", "c", "-"},
        {"[[10 0 R 11 0 R] 12 0 R]", "a", "[[a b] c]"},
        {"[10 0 R]", "a", "-"},
        // Contains itself.
        {"20 0 R", "a", "[b]"},
    };
    for (const auto& c : cases) {
        GTestDocument document(
            MakeText(kGroups + "/D << /ON [10 0 R] /OFF [10 0 R 11 0 R] /AS [<< /OCGs [10 0 R] >>] /Order " + c.order +
                         " >> /Configs [<< /ON [10 0 R 11 0 R] >>]",
                     "20 0 obj [10 0 R 11 0 R 20 0 R] endobj"));
        GOOCProperties& properties = *document->EnsureOCProperties(false);
        GOOCGroup* group = FindGroup(properties, c.removed);
        properties.GetImp().RemoveGroup(*group);
        EXPECT_EQ(properties.GetGroupCount(), 3);
        EXPECT_EQ(group->GetName(), c.removed);
        const GADict dict = document->GetGADoc().GetCatalog().GetDict(GNameKey("OCProperties"));
        const GADict config = dict.GetDict(GNameKey("D"));
        EXPECT_EQ(Print(config.Get(GNameKey("Order"))), c.expected) << c.order;
        if (std::string(c.removed) != "a") continue;
        EXPECT_FALSE(config.Has(GNameKey("ON")));
        EXPECT_EQ(Print(config.Get(GNameKey("OFF"))), "[b]");
        EXPECT_EQ(Print(config.GetArray(GNameKey("AS")).GetDict(0).Get(GNameKey("OCGs"))), "[]");
        EXPECT_EQ(Print(dict.GetArray(GNameKey("Configs")).GetDict(0).Get(GNameKey("ON"))), "[b]");
    }
}

// Undoing throws away what was derived from the document, and brings the layers back.
TEST(GOOCPropertiesTest, GoWithTheirLastLayer) {
    GTestDocument document(MakeText("/OCGs [10 0 R] /D << >>"));
    const GADict catalog = document->GetGADoc().GetCatalog();
    const int32_t step = document->BeginUndoStep();
    GOOCProperties& properties = *document->EnsureOCProperties(false);
    properties.GetImp().RemoveGroup(*FindGroup(properties, "a"));
    EXPECT_TRUE(properties.AllGroupsRemoved());
    document->Undo(step);
    ASSERT_NE(document->EnsureOCProperties(false), nullptr);
    EXPECT_EQ(document->EnsureOCProperties(false)->GetGroupCount(), 1);
    {
        GODocument other(document->GetGADoc(), false);
        GOOCProperties& others = *other.EnsureOCProperties(false);
        others.GetImp().RemoveGroup(*FindGroup(others, "a"));
    }
    EXPECT_FALSE(catalog.Has(GNameKey("OCProperties")));
}

}  // namespace
