#include <gtest/gtest.h>

#include "fonts/formats/cmaps/GFCMapCID.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/resources/fonts/GTestFontResources.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// The objects of a document that has nothing else, by their numbers from 10 on.
GAObject GetObject(GTestDocument& document, int32_t index) {
    return document->GetGADoc().GetCatalog().GetArray(GNameKey("Test")).Get(index);
}

std::string MakeText(const std::string& objects, int count) {
    std::string references;
    for (int i = 0; i < count; ++i) references += std::to_string(10 + i) + " 0 R ";
    return "1 0 obj << /Type /Catalog /Test [" + references + "] >> endobj\n" + objects + "\ntrailer << /Root 1 0 R >>";
}

TEST(GOObjectFactoryFontsTest, TellsKindsOfFonts) {
    const std::pair<const char*, GOFontKind> cases[] = {
        {"/Subtype /TrueType /CharProcs << >>", GOFontKind::TrueType},
        {"/Subtype /Type0 /DescendantFonts [<< /Subtype /CIDFontType2 >>]", GOFontKind::Type0TrueType},
        {"/Subtype /Type0 /DescendantFonts [7]", GOFontKind::Type0CFF},
        {"/CharProcs << >>", GOFontKind::Type3},
        {"/FontDescriptor << /FontFile2 7 >>", GOFontKind::TrueType},
        {"/Subtype 7 /FontDescriptor << /FontFile3 7 >> /BaseFont /Helvetica", GOFontKind::Type1},
        {"/Subtype /Foo /BaseFont /ABCDEF+Nobody", GOFontKind::Type1},
        {"", GOFontKind::Type1},
    };
    for (const auto& [entries, kind] : cases) {
        GTestDocument document(MakeText("10 0 obj << " + std::string(entries) + " >> endobj", 1));
        EXPECT_EQ(GOObjectFactory::Get()->GetFontKind(GetObject(document, 0).ToDict()), kind) << entries;
    }
}

std::string MakeCMap(int number, const std::string& entries, const std::string& cid) {
    return std::to_string(number) + " 0 obj << /Type /CMap " + entries + " /Length @ >> stream\n" +
           "begincmap /CMapName /Test def 1 begincodespacerange <00> <ff> endcodespacerange\n" + "1 begincidchar " +
           cid + " endcidchar endcmap\nendstream endobj\n";
}

TEST(GOObjectFactoryFontsTest, LoadsCMapsWithThoseBelow) {
    GTestDocument document(MakeText(MakeCMap(10, "/UseCMap 11 0 R", "<41> 1") + MakeCMap(11, "", "<42> 2") +
                                        MakeCMap(12, "/UseCMap 12 0 R", "<43> 3") +
                                        MakeCMap(13, "/UseCMap /Nobody", "<44> 4") + "14 0 obj /Identity-H endobj",
                                    5));
    GOObjectFactory& factory = *GOObjectFactory::Get();
    GFCMapCID cmap;
    int32_t cid = 0;
    ASSERT_TRUE(factory.LoadEmbeddedCMap(GetObject(document, 0), cmap));
    EXPECT_TRUE(cmap.GetCID(GCharCode(0x41, 1), cid) && cid == 1);
    EXPECT_TRUE(cmap.GetCID(GCharCode(0x42, 1), cid) && cid == 2);
    for (int32_t failing : {2, 3, 2, 3}) {
        EXPECT_FALSE(factory.LoadEmbeddedCMap(GetObject(document, failing), cmap)) << failing;
        EXPECT_TRUE(cmap.IsEmpty());
    }
    EXPECT_TRUE(factory.LoadEmbeddedCMap(GetObject(document, 4), cmap));
}

TEST(GOFontNamesTest, StripsTagsAndKnowsOtherNames) {
    GBuffer name("ABCDEF+GHIJKL+Arial+x");
    GOFontResource::StripSubsetPrefix(name);
    EXPECT_EQ(name, "Arial+x");
    EXPECT_TRUE(GOFontResource::IsStandardFont("Times-Roman"));
    EXPECT_FALSE(GOFontResource::IsStandardFont("Arial"));
    EXPECT_EQ(GOFontResource::GetStandardFontAliasList("arial mt").front(), GString("Helvetica"));
    EXPECT_TRUE(GOFontResource::GetStandardFontAliasList("Nobody").empty());
}

}  // namespace
