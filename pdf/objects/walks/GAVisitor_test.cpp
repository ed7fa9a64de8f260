#include "pdf/objects/walks/GAVisitor.h"

#include <gtest/gtest.h>

#include <string>

#include "pdf/file/GTestDoc.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"

namespace {

struct Recorder : GAVisitor {
    void VisitObject(const GAObject& object) override {
        seen += std::to_string(static_cast<int>(object.GetType())) + " ";
    }
    void VisitKey(GNameKey key) override { seen += std::string(key.GetBuffer().GetView()) + ":"; }
    void VisitIndex(int32_t index) override { seen += std::to_string(index) + ":"; }
    void VisitArrayEnd(const GAArray&) override { seen += "] "; }
    void VisitDictEnd(const GADict&) override { seen += "> "; }
    std::string seen;
};

TEST(GAVisitorTest, GoesWhereTheStrategyLets) {
    GTestDoc doc(R"(
    1 0 obj << /Kids [2 0 R 2 0 R] >> endobj
    2 0 obj << /Parent 1 0 R /A [3 0 R true] >> endobj
    3 0 obj null endobj
    trailer << /Root 1 0 R >>)");
    GNameKey parent("Parent"), kids("Kids");
    auto walk = [&](GAProcessingStrategy& strategy) {
        Recorder recorder;
        doc->GetCatalog().Accept(recorder, strategy);
        return recorder.seen;
    };
    GADeepProcessingStrategy everything;
    EXPECT_EQ(walk(everything), "64 Kids:32 0:64 A:32 0:1 1:2 ] > ] > ");

    GAPartialProcessingStrategy onlyKids(false, true);
    onlyKids.AddKey(kids);
    EXPECT_EQ(walk(onlyKids), "64 Kids:32 0:64 > ] > ");

    GAPartialProcessingStrategy notThatKid(false, false);
    notThatKid.AddObject(doc->GetCatalog().GetArray(kids).Get(0));
    EXPECT_EQ(walk(notThatKid), "64 Kids:32 ] > ");

    GAPartialProcessingStrategy notThoseKids(true, false);
    notThoseKids.AddObject(doc->GetCatalog().Get(kids));
    EXPECT_EQ(walk(notThoseKids), "64 > ");
}

}  // namespace
