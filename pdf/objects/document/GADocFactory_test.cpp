#include "pdf/objects/document/GADocFactory.h"

#include <gtest/gtest.h>

#include "foundation/GGuards.h"
#include "foundation/containers/GArray.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/files/GCopyStream.h"

namespace {

// A document whose catalog's entry "D" is the dictionary.
class GAFiltersTest : public testing::Test {
  protected:
    GADict Open(const std::string& dict) {
        doc_ = std::make_unique<GTestDoc>(
            "1 0 obj << /Type /Catalog /D << " + dict + " >> >> endobj trailer << /Root 1 0 R >>", true);
        return (*doc_)->GetCatalog().GetDict(GNameKey("D"));
    }
    std::string GetKinds(const std::string& dict) {
        GArray<GAFilter> list;
        GADocFactory::GetFilters(Open(dict), list);
        std::string kinds;
        for (const GAFilter& filter : list) kinds += std::to_string(static_cast<int32_t>(filter.GetKind()));
        return kinds;
    }

    std::unique_ptr<GTestDoc> doc_;
};

TEST_F(GAFiltersTest, FollowTheDictionary) {
    const std::pair<const char*, const char*> cases[] = {
        {"", ""},
        {"/Filter /FlateDecode", "4"},
        {"/Filter [/FlateDecode /XDecode /RunLengthDecode]", "46"},
        {"/Filter [/A85 1 /AHx] /F null", "10"},
        {"/Filter /Crypt", ""},
        {"/Filter /FlateDecode /F (elsewhere)", ""},
        {"/Filter /FlateDecode /F (elsewhere) /FFilter /LZWDecode", "5"},
        {"/Filter [/FlateDecode] /DecodeParms 99 0 R", "4"},
        {"/Filter /DCTDecode /Width 2 /Height 2 /ColorSpace /DeviceGray", "3"},
    };
    for (const auto& [dict, kinds] : cases) EXPECT_EQ(GetKinds(dict), kinds) << dict;
    EXPECT_THROW(GetKinds("/Filter /Crypt /DecodeParms << /Name /Other >>"), GAExLowLevel);
    EXPECT_THROW(GetKinds("/Filter /DCTDecode"), GAExWrongObjectType);
    EXPECT_THROW(GetKinds("/Filter [/A85 /Fl] /DecodeParms << /Predictor 12 >>"), GAExWrongObjectType);
}

TEST_F(GAFiltersTest, ReadTheirParameters) {
    for (const char* const entries : {"/Filter /FlateDecode /DecodeParms << /Predictor 12 /Columns 5 >>",
                                      "/Filter /FlateDecode /DecodeParms [<< /Predictor 12 /Columns 5 >>]",
                                      "/Filter [/FlateDecode] /DecodeParms << /Predictor 12 /Columns 5 >>"}) {
        const GADict dict = Open(entries);
        GArray<GAFilter> list;
        GADocFactory::GetFilters(dict, list);
        ASSERT_EQ(list.GetCount(), 1) << entries;
        const GADict written(**doc_, GAStorage::Direct);
        list[0].WriteParams(written);
        EXPECT_EQ(written.GetCount(), 2);
        EXPECT_EQ(written.GetNumber(GNameKey("Columns")).GetInt(), 5);
    }
}

TEST_F(GAFiltersTest, StandInTheDictionaryInTheOrderOfDecoding) {
    const GADict dict = Open("/Filter /LZWDecode /DecodeParms << /EarlyChange 0 >>");
    GADocFactory::SetFilters(dict, {GAFlateFilterImp::Create(12, 4, 1, 8), GAASCII85FilterImp::Create()});
    const GAArray names = dict.GetArray(GNameKey("Filter"));
    ASSERT_EQ(names.GetCount(), 2);
    EXPECT_TRUE(names.GetName(0).EqualsText("ASCII85Decode"));
    EXPECT_TRUE(names.GetName(1).EqualsText("FlateDecode"));
    EXPECT_TRUE(dict.GetArray(GNameKey("DecodeParms")).Get(0).IsNull());
    EXPECT_EQ(dict.GetArray(GNameKey("DecodeParms")).GetDict(1).GetNumber(GNameKey("Predictor")).GetInt(), 12);

    GADocFactory::SetFilters(dict, {GALZWFilterImp::Create(1, 1, 8, 1, 0)});
    EXPECT_TRUE(dict.GetName(GNameKey("Filter")).EqualsText("FlateDecode"));
    EXPECT_FALSE(dict.Has(GNameKey("DecodeParms")));
    GADocFactory::SetFilters(dict, {});
    EXPECT_EQ(dict.GetCount(), 0);
}

TEST_F(GAFiltersTest, ChainsUndoEachOther) {
    const GBuffer data("0123456789abcdefghijklmnopqrstuv");
    const GArray<GAFilter> encoding{GAFlateFilterImp::Create(12, 4, 1, 8), GARunLengthFilterImp::Create(),
                                    GAASCIIHexFilterImp::Create()};
    GMemoryInStream plain(data);
    GBuffer stored, decoded;
    GMemoryOutStream toStored(stored), toDecoded(decoded);
    GCopyStream(*GADocFactory::NewEncodeStream(plain, encoding), toStored);
    EXPECT_NE(stored, data);
    GCopyStream(*GADocFactory::NewDecodeStream(std::make_unique<GMemoryInStream>(stored),
                                               {encoding[2], encoding[1], encoding[0]}),
                toDecoded);
    EXPECT_EQ(decoded, data);
}

TEST_F(GAFiltersTest, DataThatComesEncodedKeepsItsFilter) {
    const GADoc doc = Open("").GetDoc();
    const GBuffer codes("\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01");
    GBuffer data;
    GAStream(doc, GADict(doc, GAStorage::Direct), codes, {GALZWFilterImp::Create(1, 1, 8, 1, 1)}, true).GetData(data);
    EXPECT_EQ(data, "-----A---B");
}

TEST_F(GAFiltersTest, DamagedDataIsNotTakenForTheWhole) {
    const GADoc doc = Open("").GetDoc();
    // Two letters, and a code that the table doesn't have.
    const GBuffer codes("\x80\x1B\xCD\x7F\xF0");
    const GAStream stream(doc, GADict(doc, GAStorage::Direct), codes, {GALZWFilterImp::Create(1, 1, 8, 1, 1)}, true);
    GBuffer data;
    EXPECT_THROW(stream.GetData(data), GException);
    EXPECT_EQ(data, "ok");
}

TEST_F(GAFiltersTest, HostileChainsFail) {
    std::string many = "/Filter [";
    for (int i = 0; i < 100000; ++i) many += "/FlateDecode ";
    for (const std::string& dict : {many + "]", std::string("/Filter /FlateDecode /DecodeParms << /Predictor 3 >>")}) {
        GArray<GAFilter> list;
        GADocFactory::GetFilters(Open(dict), list);
        EXPECT_THROW(GADocFactory::NewDecodeStream(std::make_unique<GMemoryInStream>(GBuffer("x")), list), GException);
    }
    // A stream that is its own table of JBIG2 symbols.
    const GTestDoc doc(R"(
        1 0 obj << /Type /Catalog >> endobj
        2 0 obj << /Filter /JBIG2Decode /DecodeParms << /JBIG2Globals 2 0 R >> /Length @ >> stream
x
endstream endobj
        trailer << /Root 1 0 R >>)");
    GBuffer data;
    doc->GetImp()->GetObject(2).ToStream().GetData(data);
    EXPECT_TRUE(data.IsEmpty());
}

TEST_F(GAFiltersTest, PayForDataOfWhichTheyMakeNothing) {
    const std::string blanks(1000, ' ');
    const GWorkBudget budget(0, 1500, 0);
    const auto read = [&] {
        GBuffer data;
        GADocFactory::NewDecodeStream(std::make_unique<GMemoryInStream>(GBuffer(blanks)),
                                      {GAASCIIHexFilterImp::Create()})
            ->Read(data, 1);
    };
    EXPECT_NO_THROW(read());
    EXPECT_THROW(read(), GSimpleException);
}

TEST(GAStreamNativeImp, ExternalDataStaysInTheFolder) {
    char folder[] = "/tmp/GAExternal_XXXXXX";
    ASSERT_TRUE(mkdtemp(folder));
    const std::string base = folder;
    const auto write = [&](const std::string& name, const std::string& text) {
        FILE* const file = fopen((base + "/" + name).c_str(), "w");
        fwrite(text.data(), 1, text.size(), file);
        fclose(file);
    };
    write("data.bin", "external");
    ASSERT_EQ(symlink("/etc/hostname", (base + "/link").c_str()), 0);
    const std::pair<std::string, bool> names[] = {
        {"(data.bin)", true},
        {"(" + base + "/data.bin)", true},
        {"<< /Type /Filespec /F (data.bin) >>", true},
        {"(/etc/hostname)", false},
        {"(../../etc/hostname)", false},
        {"(link)", false},
        {"(missing)", false},
        {"(.)", false},
        {"<< /FS /URL /F (data.bin) >>", false},
        {"<< /EF << >> /F (x) >>", false},
    };
    std::string text = "1 0 obj << /Type /Catalog >> endobj\n";
    for (size_t i = 0; i < std::size(names); ++i) {
        text +=
            std::to_string(i + 2) + " 0 obj << /Length 3 /F " + names[i].first + " >> stream\nabc\nendstream endobj\n";
    }
    write("doc.pdf", GMakeTestPdf(text + "trailer << /Root 1 0 R >>"));
    GAInitialize();
    {
        const GADoc doc = GADocFactory::Get()->OpenDocument(GPathName((base + "/doc.pdf").c_str()), GBuffer(), false);
        for (size_t i = 0; i < std::size(names); ++i) {
            const GAStream stream = doc.GetImp()->GetObject(static_cast<int32_t>(i + 2)).ToStream();
            GBuffer data;
            if (names[i].second) {
                stream.GetData(data);
                EXPECT_EQ(data, "external") << names[i].first;
            } else {
                EXPECT_THROW(stream.GetData(data), GAException) << names[i].first;
            }
        }
        GADocFactory::Get()->SetReadsOtherFiles(false);
        GBuffer data;
        EXPECT_THROW(doc.GetImp()->GetObject(2).ToStream().GetData(data), GAException);
        doc.Close();
    }
    GATerminate();
    for (const char* const name : {"/data.bin", "/link", "/doc.pdf", ""}) remove((base + name).c_str());
}

}  // namespace
