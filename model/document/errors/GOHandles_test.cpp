#include "model/document/errors/GOHandles.h"

#include <gtest/gtest.h>

#include <optional>

#include "model/content/elements/GOContent.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/interactive/GOAnnotation.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"

namespace {

const std::string kText =
    GMakePageText("/A gs BT /F 9 Tf (a) Tj ET", "/ExtGState << /A 10 0 R >> /Font << /F 11 0 R >>",
                  "10 0 obj << /Subtype /Text /LW 3 >> endobj\n"
                  "11 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj");

// What somebody kept of a document that has been saved or closed since.
struct Kept {
    GSharedObject<GOPage> parsed, unread;
    GSharedObject<GOResource> resource;
};

struct DeadCase {
    const char* name;
    void (*use)(const Kept& kept, GODocument& other);

    friend void PrintTo(const DeadCase& c, std::ostream* out) { *out << c.name; }
};

const DeadCase kDeadCases[] = {
    {"ParsePage", [](const Kept& kept, GODocument&) { kept.unread->GetContent(); }},
    {"ReadBox", [](const Kept& kept, GODocument&) { kept.unread->GetBox(GOBox::Media, false, GOPageSpace::User); }},
    {"ChangePage", [](const Kept& kept, GODocument&) { kept.parsed->SetKnockout(true); }},
    {"WriteContent",
     [](const Kept& kept, GODocument& other) { other.GetPage(0)->WriteBack(*kept.parsed->GetContent()); }},
    {"LookUpResource", [](const Kept& kept, GODocument&) { kept.parsed->GetResourceManager()->GetExtGState("A"); }},
    {"CloneResource",
     [](const Kept& kept, GODocument& other) {
         GOCloneStrategyDeepRes(other.GetGADoc(), false).CloneResource(kept.resource.Get());
     }},
    {"AddAnnotation",
     [](const Kept& kept, GODocument& other) {
         other.GetPage(0)->AddAnnotation(std::make_unique<GOAnnotation>(kept.resource->GetPDFObject().ToDict()));
     }},
};

class GODeadHandleTest : public testing::TestWithParam<DeadCase> {};

TEST_P(GODeadHandleTest, ThrowsAndChangesNothing) {
    for (const bool isClosed : {false, true}) {
        GTestDocument other(kText);
        const std::string tree = GPrintPage(*other);
        const int32_t entries = other->GetPage(0)->GetPageDict().GetCount();
        std::optional<GTestDocument> document(std::in_place, kText);
        Kept kept{(*document)->GetPage(0), (*document)->LoadPage(0), nullptr};
        kept.parsed->GetContent();
        kept.resource = kept.parsed->GetResourceManager()->GetExtGState("A");
        isClosed ? document.reset() : GADoc((*document)->GetGADoc()).Save(GADocSaveParams());

        EXPECT_THROW(GetParam().use(kept, *other), GAException) << isClosed;
        EXPECT_EQ(other->GetPage(0)->GetPageDict().GetCount(), entries);
        GADoc(other->GetGADoc()).Save(GADocSaveParams());
        EXPECT_EQ(GPrintPage(*other), tree);
    }
}

INSTANTIATE_TEST_SUITE_P(, GODeadHandleTest, testing::ValuesIn(kDeadCases), testing::PrintToStringParamName());

// No GODocument tells the factory of this file's end.
TEST(GOHandlesTest, ADeadEntryCostsOtherDocumentsNothing) {
    GTestDocument other(kText);
    const GTestFile file(GMakeTestPdf(kText));
    const GADoc doc(file.GetPath());
    GOObjectFactory::Get()->GetPropertiesResource(doc.GetCatalog());
    doc.Close();
    EXPECT_NO_THROW(GOObjectFactory::Get()->PurgeUnused());
    EXPECT_NO_THROW(GADoc(other->GetGADoc()).Save(GADocSaveParams()));
}

}  // namespace
