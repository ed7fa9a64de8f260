#include <gtest/gtest.h>

#include "fonts/access/GFTestType1Fonts.h"
#include "fonts/formats/cmaps/GFCMapCID.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GStringTables.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "model/resources/fonts/GOFontCaches.h"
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

TEST(GOFontNamesTest, DecodesNamesAsTheUsersSystemWrites) {
    const GTestModel model;
    const auto decode = [](const char* bytes) {
        GString name;
        GOFontResource::DecodeFontName(bytes, name);
        return name.EncodeToBuffer(GUTF8Encoding::GetGlobal());
    };
    EXPECT_EQ(decode("文泉"), "文泉");
    EXPECT_EQ(decode("Caf\xE9"), "Café");
    GSetString("jaJA", kGONoFont, "x");
    ASSERT_TRUE(GSetCurrentLanguage("jaJA"));
    EXPECT_EQ(decode("\x96\xBE\x92\xA9"), "明朝");
    GSetCurrentLanguage("enUS");
}

TEST(GOObjectFactoryFontsTest, TellsWhenOneByteIsNotEnough) {
    const GTestModel model;
    const auto text = [](const char* utf8) { return GString(utf8, GUTF8Encoding::GetGlobal(), true); };
    const GFFont trueType = GFTestFont().Open();
    EXPECT_FALSE(GOFontResource::NeedsCompositeFont(trueType, true, text("½€"), false));
    EXPECT_FALSE(GOFontResource::NeedsCompositeFont(trueType, true, text("ﬁ"), false));
    EXPECT_TRUE(GOFontResource::NeedsCompositeFont(trueType, false, text("½ﬁ"), false));
    EXPECT_TRUE(GOFontResource::NeedsCompositeFont(trueType, false, GString(), true));
    const GFFont large(GFParsedStream(GPathName("/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf")));
    EXPECT_FALSE(GOFontResource::NeedsCompositeFont(large, false, text("Ж"), false));
    EXPECT_TRUE(GOFontResource::NeedsCompositeFont(large, true, GString(), false));
    EXPECT_TRUE(GOFontResource::NeedsCompositeFont(GFFont(GFTestCIDFont().Parse()), false, GString(), false));
}

TEST(GOFontProgramCacheTest, KeepsWhatIsUsedAndTheLastTenOthers) {
    const GTestModel model;
    const GADoc doc = GADoc::GetDefault();
    GOFontProgramCache cache;
    std::vector<GADict> keys;
    const auto insert = [&] {
        const GFFont font = GFTestFont().Open();
        cache.Insert(keys.emplace_back(doc, GAStorage::Direct), font);
        return font;
    };
    const GFFont used = insert();
    for (int i = 1; i <= 11; ++i) insert();
    ASSERT_TRUE(cache.Find(keys[1]));
    insert();
    for (size_t i = 0; i < keys.size(); ++i) EXPECT_EQ(cache.Find(keys[i]) != nullptr, i != 2) << i;

    EXPECT_TRUE(cache.PurgeIdle(doc));
    EXPECT_FALSE(cache.Find(keys[1]));
    EXPECT_TRUE(cache.RemoveDocument(doc));
    EXPECT_FALSE(cache.RemoveDocument(doc));
}

}  // namespace
