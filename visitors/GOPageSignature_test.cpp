#include "visitors/GOPageSignature.h"

#include <gtest/gtest.h>

#include "model/content/elements/GOContent.h"
#include "model/document/GTestDocument.h"

namespace {

GOPageSignature Sign(const std::string& page) {
    GTestDocument document(page);
    GOPageSignature signature;
    document->GetPage(0)->ComputeContentSignature(signature);
    return signature;
}

// A path, a form that fills a rectangle, and an image of one pixel.
std::string MakePage(const std::string& path, const std::string& inForm, const std::string& inImage) {
    return GMakePageText(path + " /F Do BI /W 1 /H 1 /BPC 8 /CS /G ID " + inImage + " EI", "/XObject << /F 10 0 R >>",
                         "10 0 obj << /Type /XObject /Subtype /Form /BBox [0 0 50 50] /Length @ >> stream\n" + inForm +
                             "\nendstream endobj");
}

TEST(GOPageSignatureTest, TellsWhetherAPageChanged) {
    const GOPageSignature signature = Sign(MakePage("0 0 1 1 re f", "0 0 9 9 re f", "x"));
    EXPECT_EQ(signature.GetCount(), 4);
    EXPECT_TRUE(signature.Compare(Sign(MakePage("0 0 1 1 re f", "0 0 9 9 re f", "x"))));
    EXPECT_FALSE(signature.Compare(Sign(MakePage("0 0 2 1 re f", "0 0 9 9 re f", "x"))));
    EXPECT_FALSE(signature.Compare(Sign(MakePage("0 0 1 1 re f", "0 0 9 8 re f", "x"))));
    EXPECT_FALSE(signature.Compare(Sign(MakePage("0 0 1 1 re f", "0 0 9 9 re f", "y"))));
}

struct Difference {
    const char* name;
    const char* content;
    const char* other;
};
void PrintTo(const Difference& difference, std::ostream* out) {
    *out << difference.name;
}

class GOPageSignatureLooksTest : public testing::TestWithParam<Difference> {
  protected:
    // The objects are numbered from first on.
    static std::string MakePageWith(const std::string& content, int first = 10) {
        const auto image = [&](int offset, const std::string& entries, char last) {
            return std::to_string(first + offset) + " 0 obj << /Subtype /Image /Width 2000 /Height 1 " + entries +
                   " /BitsPerComponent 8 /ColorSpace /DeviceGray /Length @ >> stream\n" + std::string(1999, 'a') +
                   last + "\nendstream endobj\n";
        };
        const auto reference = [&](int offset) { return std::to_string(first + offset) + " 0 R"; };
        return GMakePageText(content,
                             "/XObject << /A " + reference(0) + " /B " + reference(1) + " /C " + reference(2) + R"( >>
            /ExtGState << /Over << /op true >> /Half << /ca 0.5 >> /Multiply << /BM /Multiply >> >>
            /ColorSpace << /Gold [/Separation /Gold /DeviceGray << /FunctionType 2 /N 1 /Domain [0 1] >>]
                           /Lead [/Separation /Lead /DeviceGray << /FunctionType 2 /N 1 /Domain [0 1] >>] >>
            /Font << /F << /Subtype /Type1 /BaseFont /Courier >> /G << /Subtype /Type1 /BaseFont /Courier-Bold >> >>)",
                             image(0, "", 'a') + image(1, "", 'b') + image(2, "/Decode [1 0]", 'a'));
    }
};

TEST_P(GOPageSignatureLooksTest, SeesTheDifferenceButNoObjectNumbers) {
    const GOPageSignature signature = Sign(MakePageWith(GetParam().content));
    EXPECT_TRUE(signature.Compare(Sign(MakePageWith(GetParam().content, 20))));
    EXPECT_FALSE(signature.Compare(Sign(MakePageWith(GetParam().other))));
}

INSTANTIATE_TEST_SUITE_P(
    , GOPageSignatureLooksTest,
    testing::Values(Difference{"Color", "1 0 0 rg 0 0 1 1 re f", "0 1 0 rg 0 0 1 1 re f"},
                    Difference{"Space", "/Gold CS 0 0 1 1 re S", "/Lead CS 0 0 1 1 re S"},
                    Difference{"FillRule", "0 0 1 1 re f", "0 0 1 1 re f*"},
                    Difference{"Dashes", "[1] 0 d 0 0 9 9 re S", "[2] 0 d 0 0 9 9 re S"},
                    Difference{"Clip", "0 0 5 5 re W n 0 0 1 1 re f", "0 0 6 5 re W n 0 0 1 1 re f"},
                    Difference{"Overprint", "/Over gs 0 0 1 1 re f", "0 0 1 1 re f"},
                    Difference{"Alpha", "/Half gs /A Do", "/A Do"},
                    Difference{"BlendMode", "/Multiply gs /A Do", "/A Do"},
                    Difference{"Font", "BT /F 9 Tf ( ) Tj ET", "BT /G 9 Tf ( ) Tj ET"},
                    Difference{"Mirrored", "-1 0 0 1 1 0 cm /A Do", "/A Do"},
                    Difference{"LastByteOfAnImage", "/A Do", "/B Do"}, Difference{"ImageDictionary", "/A Do", "/C Do"},
                    Difference{"InlineImageDictionary", "BI /W 1 /H 1 /BPC 8 /CS /G /D [1 0] ID x EI",
                               "BI /W 1 /H 1 /BPC 8 /CS /G ID x EI"}),
    [](const auto& test) { return test.param.name; });

TEST(GOPageSignatureTest, IsTheSameInTheMiddleOfAWalk) {
    struct Signer : GOVisitorBase {
        void VisitPath(GOPath&) override { page->ComputeContentSignature(signature = {}); }
        GSharedObject<GOPage> page;
        GOPageSignature signature;
    };
    const std::string text = MakePage("2 0 0 2 0 0 cm /F Do", "0 0 9 9 re f", "x");
    GTestDocument document(text);
    Signer signer;
    signer.GetProcessingStrategy().AddWantedClasses(GOType::PageAndFormContents);
    signer.page = document->GetPage(0);
    signer.page->Accept(signer);
    EXPECT_TRUE(signer.signature.Compare(Sign(text)));
}

TEST(GOPageSignatureTest, FindsObjectsOfThePage) {
    GTestDocument document(MakePage("0 0 1 1 re f", "0 0 9 9 re f", "x"));
    const GSharedObject<GOPage> page = document->GetPage(0);
    GOPageSignature signature;
    page->ComputeContentSignature(signature);
    EXPECT_EQ(signature.FindObject(*page->GetContent()->GetAt(0)), 0);
    EXPECT_EQ(signature.FindObject(*page->GetContent()->GetAt(2)), 3);
    EXPECT_EQ(GOPageSignature().FindObject(*page->GetContent()->GetAt(0)), -1);
}

TEST(GOPageSignatureTest, IsStored) {
    const GOPageSignature signature = Sign(MakePage("0 0 1 1 re f", "0 0 9 9 re f", "x"));
    GBuffer bytes;
    int32_t version = 0;
    signature.Serialize(bytes, version);
    EXPECT_TRUE(signature.Compare(GOPageSignature(bytes, version)));
    EXPECT_EQ(GOPageSignature(bytes, version).GetPageIndex(), 0);

    GBuffer damaged = bytes;
    damaged.GetWritableData()[20] ^= 1;
    for (const GBuffer& bad : {GBuffer(), GBuffer("abc"), GBuffer(bytes.GetData(), bytes.GetLength() - 4), damaged}) {
        EXPECT_THROW(GOPageSignature(bad, version), GException);
    }
}

}  // namespace
