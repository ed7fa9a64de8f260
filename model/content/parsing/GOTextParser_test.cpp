#include "model/content/parsing/GOTextParser.h"

#include <gtest/gtest.h>

#include <string>

#include "model/content/clips/GOClipText.h"
#include "model/content/clips/GOClippingGroup.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/text/GOText.h"
#include "model/content/text/GTestFont.h"
#include "model/document/GOModel.h"
#include "model/document/errors/GOException.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAStream.h"

namespace {

// Has a font without a Tf: glyphs are 6 wide.
class TextContainer : public GOContainer {
  public:
    GOContent* GetContent() override { return nullptr; }
    GOResourceManager* GetResourceManager() override { return nullptr; }
    void GetInitialGraphicsState(GOGraphicsState& state) override {
        state.SetFont(font_.Get());
        state.SetFontSize(10);
    }
    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Container); }
    void Accept(GOVisitor&) override {}
    void RemoveFont() { font_.Reset(); }

  private:
    GSharedObject<GOFontResource> font_{new GTestSimpleFont};
};

class TextContent : public GOContent {
  public:
    explicit TextContent(GOContainer& owner) : GOContent(&owner) {}
    GOClone Clone(GOCloneStrategy&) const override { return nullptr; }
    void Accept(GOVisitor&) override {}
};

std::string Print(double number) {
    return std::string(GBuffer(number).GetView());
}

std::string PrintText(const GOTextBase& text) {
    std::string line;
    for (int32_t i = 0; i < text.GetRunCount(); ++i) {
        if (text.GetAdjustment(i) != 0) line += Print(text.GetAdjustment(i)) + " ";
        line += std::string(text.GetRun(i).GetView()) + " ";
    }
    return line + "at " + Print(text.GetTextMatrix().e) + " " + Print(text.GetTextMatrix().f) + "; ";
}

class GOTextParserTest : public testing::Test {
  protected:
    GOTextParserTest() { GOInitialize(); }
    ~GOTextParserTest() override { GOTerminate(); }

    // Each text with its runs, the adjustments before them, and its place.
    std::string Parse(const std::string& content) {
        GTestDoc doc("1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>", true);
        const GAStream stream(*doc, GADict(*doc, GAStorage::Direct), GBuffer(content), {}, true);
        GOResourceManager resources(*doc);
        TextContent objects(container_);
        GOContentParser().Parse({stream}, resources, objects);
        std::string texts;
        clips_.clear();
        for (int32_t i = 0; i < objects.GetCount(); ++i) {
            const GOContentObject& object = *objects.GetAt(i);
            if (object.IsKindOf(GOType::Text)) texts += PrintText(static_cast<const GOText&>(object));
            if (object.IsKindOf(GOType::Path)) clips_ = PrintClip(static_cast<const GOElement&>(object).GetClipGroup());
        }
        return texts;
    }
    static std::string PrintClip(const GOClippingObject* clip) {
        if (!clip) return "none";
        if (clip->IsKindOf(GOType::ClipText)) return PrintText(static_cast<const GOClipText&>(*clip));
        std::string members = clip->IsKindOf(GOType::TextClippingGroup) ? "any of: " : "all of: ";
        const auto& group = static_cast<const GOClippingGroup&>(*clip);
        for (int32_t i = 0; i < group.GetCount(); ++i) members += PrintClip(group.GetAt(i));
        return members;
    }

    TextContainer container_;
    std::string clips_;  // of the last path
};

TEST_F(GOTextParserTest, GathersTextsAndKnowsWhereTheyStand) {
    const struct {
        const char *content, *texts;
    } cases[] = {
        {"BT (A) Tj (B) Tj ET", "A B at 0 0; "},
        {"BT (A) Tj 0 g (B) Tj ET", "A at 0 0; B at 6 0; "},
        {"BT 3 4 Td (A) Tj 10 20 TD (B) Tj T* (C) Tj (D) ' ET", "A at 3 4; B at 13 24; C at 13 44; D at 13 64; "},
        {"BT 1 0 0 1 50 700 Tm 14 TL T* (A) Tj 3 1 (B C) \" 0 g (D) Tj ET",
         "A at 50 686; B C at 50 672; D at 74 672; "},
        {"BT [-100 (A) -250 10 (B)] TJ 0 g (C) Tj ET", "-100 A -240 B at 0 0; C at 15.4 0; "},
        // Numbers behind the last string move what follows, in the font size of their own text.
        {"BT [(A) 50] TJ (B) Tj ET", "A 50 B at 0 0; "},
        {"BT [(A) -1000] TJ 0 g (B) Tj ET", "A at 0 0; B at 16 0; "},
        {"BT [-1000] TJ 0 g (B) Tj ET", "B at 10 0; "},
        {"BT (A) TJ ET", "A at 0 0; "},
        {"BT (A) Tj", "A at 0 0; "},
        {"BT (A) Tj BT (B) Tj ET", "A at 0 0; B at 0 0; "},
    };
    for (const auto& c : cases) EXPECT_EQ(Parse(c.content), c.texts) << c.content;
}

TEST_F(GOTextParserTest, ClipsWithTheTextsOfOneTextObject) {
    EXPECT_EQ(Parse("BT 7 Tr (A) Tj ET 0 0 1 1 re f"), "");
    EXPECT_EQ(clips_, "A at 0 0; ");
    EXPECT_EQ(Parse("BT 4 Tr (A) Tj 0 g (B) Tj ET 0 0 1 1 re f"), "A at 0 0; B at 6 0; ");
    EXPECT_EQ(clips_, "any of: A at 0 0; B at 6 0; ");
    EXPECT_EQ(Parse("BT 7 Tr (A) Tj 0 g (B) Tj 0 Tr (C) Tj ET 0 0 1 1 re f"), "C at 12 0; ");
    EXPECT_EQ(Parse("BT (A) Tj ET 0 0 1 1 re f"), "A at 0 0; ");
    EXPECT_EQ(clips_, "none");
}

TEST_F(GOTextParserTest, RefusesWhatLacksOperandsOrAFont) {
    for (const char* content : {"BT Tj ET", "BT 1 Td ET", "BT 1 2 3 4 5 Tm ET", "BT 1 (A) \" ET"}) {
        EXPECT_THROW(Parse(content), GOSimpleException) << content;
    }
    container_.RemoveFont();
    EXPECT_THROW(Parse("BT [(A)] TJ ET"), GOSimpleException);
    EXPECT_EQ(Parse("BT (A) Tj ET"), "A at 0 0; ");
}

}  // namespace
