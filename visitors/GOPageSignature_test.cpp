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
