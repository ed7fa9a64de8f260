#include "pdf/file/reading/GANativeXRefParser.h"

#include <gtest/gtest.h>

#include "foundation/containers/GArray.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/file/reading/GAXRefOriginal.h"
#include "pdf/file/storage/GANativePDFFile.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAString.h"

namespace {

// The cross-reference of a file that is written out by hand. "@NAME:" marks a place, and "@NAME" stands for its offset.
class GAXRefReading {
  public:
    explicit GAXRefReading(std::string text) : onDisk_(FillIn(text)), file_(onDisk_.GetPath()), xref_(file_) {}

    GAXRefOriginal& Read() {
        GAInitialize();
        const GADoc doc(*new GADocNativeImp(onDisk_.GetPath(), GBuffer(), false));
        try {
            GANativeXRefParser(static_cast<GADocNativeImp&>(*doc.GetImp()), xref_).ReadXRefChain();
        } catch (...) {
            GATerminate();
            throw;
        }
        GATerminate();
        return xref_;
    }
    int32_t GetFailure() {
        try {
            Read();
            return 0;
        } catch (const GAException& exception) {
            return exception.GetCode();
        }
    }

    static std::string FillIn(std::string text) {
        std::map<std::string, size_t> places;
        for (size_t at = text.find('@'); at != std::string::npos; at = text.find('@', at)) {
            const size_t end = text.find_first_not_of("ABCDEFGHIJKLMNOPQRSTUVWXYZ", at + 1);
            if (text[end] != ':') {
                at = end;
                continue;
            }
            places[text.substr(at, end - at)] = at;
            text.erase(at, end + 1 - at);
        }
        for (const auto& [name, place] : places) {
            for (size_t at = text.find(name); at != std::string::npos; at = text.find(name)) {
                std::string number = std::to_string(place);
                number.resize(name.size(), ' ');
                text.replace(at, name.size(), number);
            }
        }
        return text;
    }

  private:
    GTestFile onDisk_;
    GANativePDFFile file_;
    GAXRefOriginal xref_;
};

TEST(GANativeXRefParser, ReadsTablesHoweverTheyAreSpaced) {
    GAXRefReading reading(
        "%PDF-1.4\n@FIRST:xref\r0 3\r0000000000 65535 f\r\n17 0 n 0000000030 00002 n % comment 5 6 n\n"
        "7 1\n0000000099 00000 n \ntrailer<</Size 8/Root 1 0 R>>\nstartxref\n@FIRST\n%%EOF\n\n");
    GAXRefOriginal& xref = reading.Read();
    EXPECT_EQ(xref.GetByteOffset({1, 0}), 17);
    EXPECT_EQ(xref.GetByteOffset({2, 2}), 30);
    EXPECT_EQ(xref.GetByteOffset({7, 0}), 99);
    EXPECT_FALSE(xref.IsInUse({2, 0}));
    EXPECT_EQ(xref.GetGeneration(2), 2);
    EXPECT_EQ(xref.GetMaxObjectNumber(), 7u);
    EXPECT_EQ(xref.GetFirstObject(), (GAObjectID{1, 0}));
    EXPECT_TRUE(xref.GetTrailer().Has(GNameKey("Root")));
    EXPECT_EQ(xref.GetRevisions(), GArray<int64_t>{xref.GetEndOffset()});
}

TEST(GANativeXRefParser, ATableThatBeginsWithTheFreeObjectsIsNumberedFromZero) {
    const auto findFirst = [](const char* object) {
        GAXRefReading reading(std::string("%PDF-1.4\n@OBJECT:") + object +
                              " 0 obj null endobj\n@FIRST:xref\n1 2\n0000000000 65535 f \n@OBJECT 00000 n \n"
                              "trailer<</Size 2/Root 1 0 R>>\nstartxref\n@FIRST\n%%EOF");
        return reading.Read().GetFirstObject().GetNumber();
    };
    EXPECT_EQ(findFirst("1"), 1u);
    // Number 1 may also be used up.
    EXPECT_EQ(findFirst("2"), 2u);
}

TEST(GANativeXRefParser, NewerSectionsWin) {
    GAXRefReading reading(
        "%PDF-1.4\n@FIRST:xref\n0 5\n0000000000 65535 f \n0000000011 00000 n \n0000000012 00000 n \n"
        "0000000013 00002 n \n0000000014 00000 n \ntrailer<</Size 5/Root 1 0 R>>\nstartxref\n@FIRST\n%%EOF\n"
        "@SECOND:xref\n1 1\n0000000021 00000 n \n3 2\n0000000000 00003 f \n0000000000 00001 f \n"
        "trailer<</Size 5/Root 1 0 R/Prev @FIRST>>\nstartxref\n@SECOND\n%%EOF\n");
    GAXRefOriginal& xref = reading.Read();
    EXPECT_EQ(xref.GetByteOffset({1, 0}), 21);
    EXPECT_EQ(xref.GetByteOffset({2, 0}), 12);
    EXPECT_FALSE(xref.IsInUse({3, 2}));
    EXPECT_TRUE(xref.IsListedInUse({3, 2}));
    EXPECT_EQ(xref.GetRevisions().GetCount(), 2);
    // The highest free number comes first, and may come back.
    EXPECT_EQ(xref.ReserveObjectNumber(), (GAObjectID{4, 1}));
    EXPECT_EQ(xref.ReserveObjectNumber(), (GAObjectID{3, 3}));
    EXPECT_TRUE(xref.ReserveObjectNumber().IsEmpty());
    EXPECT_FALSE(xref.ReleaseObjectNumber({3, 2}));
    EXPECT_TRUE(xref.ReleaseObjectNumber({3, 3}));
    EXPECT_EQ(xref.ReserveObjectNumber(), (GAObjectID{3, 3}));
}

constexpr char kHybrid[] =
    "%PDF-1.5\n@STREAM:9 0 obj<</Type/XRef/Size 10/W[1 1 1]/Index[5 2]/Length 12/Filter/ASCIIHexDecode>>stream\n"
    "020700020701\nendstream\n@TABLE:xref\n0 1\n0000000000 65535 f \n5 1\n0000000000 65535 f \n"
    "trailer<</Size 10/Root 1 0 R/XRefStm @STREAM>>\nstartxref\n@TABLE\n%%EOF";

TEST(GANativeXRefParser, HybridFilesHideObjectsInStreams) {
    GAXRefReading reading(kHybrid);
    GAXRefOriginal& xref = reading.Read();
    EXPECT_TRUE(xref.IsInUse({5, 0}));
    EXPECT_TRUE(xref.IsCompressed({5, 0}));
    EXPECT_EQ(xref.GetObjectStreamOf({6, 0}).GetNumber(), 7u);
    EXPECT_TRUE(xref.IsInXRefStream({6, 0}));
    EXPECT_TRUE(xref.HasXRefTable());
    EXPECT_TRUE(xref.IsInUse({9, 0}));
    GArray<GAObjectID> streams;
    xref.GetXRefStreams(streams);
    EXPECT_EQ(streams.GetCount(), 1);
}

// Old readers are told that the numbers are free for ever.
TEST(GANativeXRefParser, HiddenObjectsAreFoundByTheirNumber) {
    GAInitialize();
    const GTestFile file(GAXRefReading::FillIn(
        "%PDF-1.5\n@OBJECTSXX:7 0 obj<</Type/ObjStm/N 2/First 8/Length 32>>stream\n5 0 6 7 (here) "
        "<</Type/Catalog>>\nendstream endobj\n@STREAM:9 0 obj<</Type/XRef/Size 10/W[1 1 1]/Index[5 2]/Length 12"
        "/Filter/ASCIIHexDecode>>stream\n020700020701\nendstream endobj\n@TABLE:xref\n0 1\n0000000000 65535 f \n"
        "5 3\n0000000000 65535 f \n0000000000 65535 f \n@OBJECTSXX 00000 n \n"
        "trailer<</Size 10/Root 6 0 R/XRefStm @STREAM>>\nstartxref\n@TABLE\n%%EOF"));
    {
        const GADoc doc = GADocFactory::Get()->OpenDocument(file.GetPath(), GBuffer(), false);
        EXPECT_FALSE(doc.GetImp()->WasRepaired());
        EXPECT_EQ(doc.GetImp()->GetObject(5).ToString().GetBytes(), "here");
        doc.Close();
    }
    GATerminate();
}

std::string MakeStream(const std::string& entries, const std::string& data) {
    return "%PDF-1.5\n@STREAM:9 0 obj<</Type/XRef/Length " + std::to_string(data.size()) + entries +
           "/Filter/ASCIIHexDecode>>stream\n" + data + "\nendstream\nstartxref\n@STREAM\n%%EOF";
}

TEST(GANativeXRefParser, RefusesWhatCanNotBe) {
    const std::string trailer = "trailer<</Root 1 0 R>>\nstartxref\n@FIRST\n%%EOF";
    const std::pair<std::string, int32_t> cases[] = {
        {"%PDF-1.4\nstartxref\n99999\n%%EOF", 1000108},
        {"%PDF-1.4\n@FIRST:xref\f0 1\n0000000000 65535 f \n" + trailer, 1000108},
        {"%PDF-1.4\n@FIRST:xref\n0 -1\n" + trailer, 1000109},
        {"%PDF-1.4\n@FIRST:xref\n0 2\n0000000000 65535 f \n" + trailer, 1000109},
        {"%PDF-1.4\n@FIRST:xref\n0 1\n0000000000 65535 x \n" + trailer, 1000109},
        {"%PDF-1.4\n@FIRST:xref\n0 1\n0000000000 65535 f \n7 " + trailer, 1000114},
        {"%PDF-1.4\n@FIRST:xref\n0 0\ntrailer 5 startxref\n@FIRST\n%%EOF", 1000113},
        {"%PDF-1.4\n@FIRST:xref\n0 0\ntrailer<</Prev @FIRST>>\nstartxref\n@FIRST\n%%EOF", 1000108},
        {MakeStream("/Size 1/W[-5 2 5]", "0000"), 1000114},
        {MakeStream("/Size 1/W[0 0 0]", "0000"), 1000114},
        {MakeStream("/Size 1/W[1 1 1]", "030000"), 1000114},
        {MakeStream("/Size 1/W[1 1]", "000000"), 1000000},
        // The width lies in another object, which can't be found yet.
        {MakeStream("/Size 1/W[1 1 7 0 R]", "000000"), 1000000},
    };
    for (const auto& [text, code] : cases) EXPECT_EQ(GAXRefReading(text).GetFailure(), code) << text;
}

TEST(GANativeXRefParser, ObjectsBeyondTheSizeAreListed) {
    GAXRefReading reading(MakeStream("/Size 1/W[1 1 1]", "000000 010700 000000 020100 FFFFFF"));
    GAXRefOriginal& xref = reading.Read();
    EXPECT_EQ(xref.GetByteOffset({1, 0}), 7);
    EXPECT_FALSE(xref.SpeaksOf(2));
    EXPECT_TRUE(xref.IsCompressed({3, 0}));
    EXPECT_FALSE(xref.SpeaksOf(4));
}

TEST(GANativeXRefParser, HugeNumbersCostNothing) {
    GAXRefReading reading(MakeStream("/Size 1/Index[0 1 500000000 2000000000]/W[1 2 1]", "010009000100070001000800"));
    GAXRefOriginal& xref = reading.Read();
    EXPECT_EQ(xref.GetByteOffset({0, 0}), 9);
    EXPECT_EQ(xref.GetMaxObjectNumber(), 9u);
}

}  // namespace
