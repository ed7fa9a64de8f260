#include "pdf/file/saving/GADeletedPages.h"

#include <gmock/gmock.h>

#include <set>

#include "pdf/file/GTestDoc.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVisitor.h"
#include "platform/files/TestFolder.h"

namespace {

// The second page was deleted. Every name says whether its object is to stay.
const std::string kText = R"(
1 0 obj << /Type /Catalog /Pages 2 0 R /Dests << /First [3 0 R /Fit] /Second [4 0 R /Fit] >> /Outlines 6 0 R
           /Names << /Templates << /Names [(page) 5 0 R] >> >> /Perms << /DocMDP 19 0 R >>
           /AcroForm << /Fields [13 0 R 14 0 R 10 0 R 16 0 R] >>
           /StructTreeRoot << /K 20 0 R /ParentTree << /Nums [0 [21 0 R] 1 [22 0 R 23 0 R]] >> >> >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /Name (page stays) /Annots [11 0 R 12 0 R 24 0 R] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Name (page) /Contents 9 0 R /Annots [10 0 R 11 0 R 15 0 R] >> endobj
5 0 obj << /Type /Page /Name (template stays) >> endobj
6 0 obj << /First 7 0 R /Last 7 0 R >> endobj
7 0 obj << /Name (bookmark stays) /Parent 6 0 R /Dest [4 0 R /Fit] >> endobj
9 0 obj << /Name (content) /Length 0 >> stream
endstream endobj
10 0 obj << /Subtype /Widget /Name (field) /P 4 0 R /AP 17 0 R /V 19 0 R >> endobj
11 0 obj << /Subtype /Widget /Name (widget of both pages stays) /P 4 0 R /Parent 14 0 R >> endobj
12 0 obj << /Subtype /Link /Name (link stays) /P 3 0 R /Dest [4 0 R /Fit] >> endobj
13 0 obj << /Name (group) /Kids [18 0 R] >> endobj
14 0 obj << /Name (field of both pages stays) /Kids [15 0 R 11 0 R] >> endobj
15 0 obj << /Subtype /Widget /Name (widget) /P 4 0 R /Parent 14 0 R >> endobj
16 0 obj << /Name (hidden field stays) >> endobj
17 0 obj << /Name (look) >> endobj
18 0 obj << /Name (field in group) /Kids [10 0 R null] >> endobj
19 0 obj << /Name (certificate) >> endobj
20 0 obj << /S /Document /Name (tag stays) /K [22 0 R 21 0 R] >> endobj
21 0 obj << /S /P /Name (tag on kept page stays) /Pg 4 0 R /K [<< /Pg 3 0 R /MCID 0 >> 0] >> endobj
22 0 obj << /S /P /Name (tag above) /K 23 0 R >> endobj
23 0 obj << /S /P /Name (tag) /Pg 4 0 R /K [1 << /MCID 2 >>] >> endobj
24 0 obj << /Subtype /Widget /Name (copied widget stays) /P 3 0 R /Parent 25 0 R >> endobj
25 0 obj << /Name (field of copy stays) /Kids [26 0 R] >> endobj
26 0 obj << /Subtype /Widget /Name (copied from) /P 4 0 R /Parent 25 0 R >> endobj
trailer << /Root 1 0 R >>
)";

class Names : public GAVisitor {
  public:
    void VisitKey(GNameKey key) override { isName_ = key == GNameKey("Name"); }
    void VisitString(const GAString& string) override {
        if (isName_) found.insert(std::string(string.GetBytes().GetView()));
    }
    std::set<std::string> found;

  private:
    bool isName_ = false;
};

std::set<std::string> GetNames(const GADoc& doc) {
    Names names;
    GADeepProcessingStrategy strategy;
    doc.GetCatalog().Accept(names, strategy);
    return names.found;
}

class GADeletedPagesTest : public TestFolder {
  protected:
    // Those that the file still has after two saves.
    std::set<std::string> GetSavedNames(const std::string& text, uint32_t flags,
                                        GAObjectCompression compression = GAObjectCompression::Keep) const {
        GADocSaveParams params;
        params.flags = flags;
        params.compression = compression;
        GADoc doc(Write("document.pdf", GMakeTestPdf(text)));
        doc.Save(params);
        doc.Save(params);
        const std::set<std::string> names = GetNames(doc);
        doc.Close();
        return names;
    }

    GTestDoc layer{"1 0 obj << >> endobj trailer << /Root 1 0 R >>"};
};

TEST_F(GADeletedPagesTest, EveryNewFileIsWithoutThem) {
    std::set<std::string> staying = GetSavedNames(kText, GADocSaveParams::kIncremental);
    EXPECT_EQ(std::erase_if(staying, [](const std::string& name) { return !name.ends_with("stays"); }), 11u);
    using enum GAObjectCompression;
    for (const uint32_t flags : {0u, +GADocSaveParams::kLinearize, +GADocSaveParams::kMergeEquivalent}) {
        EXPECT_EQ(GetSavedNames(kText, flags, Keep), staying) << flags;
        EXPECT_EQ(GetSavedNames(kText, flags, All), staying) << flags;
    }
}

// What the document's list has after a save: names, numbers, "piece" for other dictionaries, and nulls.
std::string Describe(const GAArray& list) {
    std::string described;
    for (int32_t i = 0; i < list.GetCount(); ++i) {
        const GAObject element = list.Get(i);
        const GADict dict = GAAsDict(element);
        described += element.IsNull()              ? "null "
                     : !dict.IsSet()               ? std::to_string(GAAsInt(element, -1)) + " "
                     : !dict.Has(GNameKey("Name")) ? "piece "
                                                   : Text(dict.GetString(GNameKey("Name")).GetText()) + " ";
    }
    return described;
}

TEST_F(GADeletedPagesTest, ListsOfFieldsAndTagsHaveNoHoles) {
    const std::string objects = R"(
2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R >> endobj
4 0 obj << /Type /Page /Parent 2 0 R >> endobj
5 0 obj << /Name (field) >> endobj
6 0 obj << /Name (widget) /Subtype /Widget /P 4 0 R >> endobj
7 0 obj << /Name (tag) /S /P /Pg 3 0 R /K 0 >> endobj
8 0 obj << /Name (heading) /S /H /Pg 4 0 R /K 0 >> endobj
9 0 obj << /Name (table) /S /Table /K [8 0 R 10 0 R] >> endobj
10 0 obj << /Name (cell) /S /TD >> endobj
11 0 obj [0 << /MCID 1 >> << /MCID 1 /Pg 4 0 R >>] endobj
trailer << /Root 1 0 R >>)";
    const struct {
        const char *key, *entries, *left;
    } cases[] = {
        {"Fields", "/Fields [6 0 R 5 0 R 6 0 R]", "field "},
        {"CO", "/CO [5 0 R 6 0 R null]", "field null "},
        {"Kids", "/Kids [6 0 R 5 0 R]", "field "},
        {"Kids", "/S /P /Kids [6 0 R 5 0 R]", "null field "},
        {"Opt", "/Opt [6 0 R 5 0 R]", "null field "},
        {"K", "/K [8 0 R 7 0 R 9 0 R 10 0 R]", "tag cell "},
        {"K", "/S /P /Pg 4 0 R /K [0 << /MCID 1 >> << /MCID 1 /Pg 3 0 R >> 7 0 R]", "piece tag "},
        {"K", "/S /P /Pg 3 0 R /K [0 << /MCID 1 >> << /MCID 1 /Pg 4 0 R >>]", "0 piece "},
        {"K", "/S /P /Pg 4 0 R /K 11 0 R /Other << /S /P /Pg 3 0 R /K 11 0 R >>", "0 piece "},
    };
    for (const auto& [key, entries, left] : cases) {
        // Directly in the catalog, so that nothing else decides whether it stays.
        const std::string catalog = std::string("1 0 obj << /Pages 2 0 R /Direct << ") + entries + " >> >> endobj";
        GADoc doc(Write("document.pdf", GMakeTestPdf(catalog + objects)));
        doc.Save({});
        EXPECT_EQ(Describe(doc.GetCatalog().GetDict(GNameKey("Direct")).GetArray(GNameKey(key))), left) << entries;
        doc.Close();
    }
}

TEST_F(GADeletedPagesTest, AFailedSaveBringsTheListsBack) {
    GADoc doc(Write("document.pdf", GMakeTestPdf(R"(
1 0 obj << /Pages 2 0 R /AcroForm << /Fields [4 0 R 5 0 R] >> /Damaged 6 0 R >> endobj
2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R >> endobj
4 0 obj << /Name (widget) /Subtype /Widget /P 3 0 R >> endobj
5 0 obj << /Name (group) /Kids [4 0 R 7 0 R] >> endobj
6 0 obj << /X --3 >> endobj
7 0 obj << /Name (field) >> endobj
trailer << /Root 1 0 R >>)")));
    const auto getFields = [&] { return doc.GetCatalog().GetDict(GNameKey("AcroForm")).GetArray(GNameKey("Fields")); };
    EXPECT_THROW(doc.Save({}), GException);
    EXPECT_EQ(Describe(getFields()), "widget group ");
    EXPECT_EQ(Describe(getFields().GetDict(1).GetArray(GNameKey("Kids"))), "widget field ");
    doc.GetCatalog().Remove(GNameKey("Damaged"));
    doc.Save({});
    EXPECT_EQ(Describe(getFields()), "group ");
    EXPECT_EQ(Describe(getFields().GetDict(0).GetArray(GNameKey("Kids"))), "field ");
    doc.Close();
}

// The second list leads into an object stream that lacks something.
TEST_F(GADeletedPagesTest, ASaveThatFailsAtOnceBringsTheListsBack) {
    std::string bytes = GMakeTestPdf(R"(
1 0 obj << /Pages 2 0 R /AcroForm << /Fields [4 0 R 5 0 R] /CO [9 0 R] >> >> endobj
2 0 obj << /Type /Pages /Kids [] /Count 0 >> endobj
3 0 obj << /Type /Page /Parent 2 0 R >> endobj
4 0 obj << /Name (widget) /Subtype /Widget /P 3 0 R >> endobj
5 0 obj << /Name (field) >> endobj
trailer << /Root 1 0 R >>
9 0 obj << /Name (damaged) >> endobj
trailer << /Root 1 0 R >>)",
                                     GTestXRef::Stream);
    const std::string count = "/N 1 ";
    bytes.replace(bytes.find(count), count.size(), "/N 2 ");
    GADoc doc(Write("document.pdf", bytes));
    EXPECT_THROW(doc.Save({}), GException);
    EXPECT_EQ(Describe(doc.GetCatalog().GetDict(GNameKey("AcroForm")).GetArray(GNameKey("Fields"))), "widget field ");
    doc.Close();
}

TEST_F(GADeletedPagesTest, NothingInTheTreeIsTakenForWhatLeftIt) {
    const std::string node = "/Kids [3 0 R]", page = "/Name (page stays)";
    for (const auto& [place, entries] : {std::pair(node, "/Subtype /Stamp /P 4 0 R "),
                                         {page, "/Subtype /Stamp /P 4 0 R "},
                                         {page, "/Kids [4 0 R] "}}) {
        std::string text = kText;
        text.insert(text.find(place), entries);
        EXPECT_THAT(GetSavedNames(text, GADocSaveParams::kLinearize), testing::Contains("page stays")) << entries;
    }
}

TEST_F(GADeletedPagesTest, AllStaysWhereThePageTreeIsDamaged) {
    const std::string kids = "/Kids [3 0 R] /Count 1";
    for (const char* const damaged :
         {"/Kids [3 0 R] /Count 2", "/Kids [3 0 R 99 0 R] /Count 1", "/Kids [3 0 R 2 0 R] /Count 1", "/Kids 3 0 R"}) {
        std::string text = kText;
        text.replace(text.find(kids), kids.size(), damaged);
        EXPECT_THAT(GetSavedNames(text, 0), testing::IsSupersetOf({"page", "content", "field", "tag"})) << damaged;
    }
}

// Read for each dictionary that names them, they take minutes.
TEST_F(GADeletedPagesTest, SharedArraysAreReadOnce) {
    constexpr int kCount = 4000, kLength = 200'000;
    const auto repeat = [](std::string_view text) {
        std::string all;
        for (int i = 0; i < kLength; ++i) all += text;
        return all;
    };
    const struct {
        const char* place;
        const char* kid;
        std::string shared;
        bool isTreeWhole;
    } cases[] = {
        {"/Pages", "/Type /Page /Annots 5 0 R", repeat("null "), true},
        {"/Pages", "/Type /Pages /Kids 5 0 R", repeat("3 0 R "), false},
        {"/Pages << /Kids [] /Count 0 >> /Fields", "/Kids 5 0 R", repeat("null "), true},
        {"/Pages << /Kids [] /Count 0 >> /Tags", "/S /P /K 5 0 R", repeat("null "), true},
    };
    for (const auto& [place, kid, shared, isTreeWhole] : cases) {
        std::string text = "5 0 obj [" + shared + "] endobj\n", kids;
        for (int i = 10; i < 10 + kCount; ++i) {
            text += std::to_string(i) + " 0 obj << " + kid + " >> endobj\n";
            kids += std::to_string(i) + " 0 R ";
        }
        text += "1 0 obj << /Link 4 0 R " + std::string(place) + " << /Count 4000 /Kids [" + kids + "] >> >> endobj\n";
        text += R"(3 0 obj << /Type /Page /Parent 1 0 R >> endobj
                   4 0 obj << /Subtype /Link /Name (link) /P 3 0 R >> endobj
                   trailer << /Root 1 0 R >>)";
        EXPECT_EQ(GetSavedNames(text, 0).empty(), isTreeWhole) << kid;
    }
}

}  // namespace
