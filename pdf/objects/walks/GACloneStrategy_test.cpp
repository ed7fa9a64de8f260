#include "pdf/objects/walks/GACloneStrategy.h"

#include <gtest/gtest.h>

#include <string>
#include <vector>

#include "pdf/file/GTestDoc.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "platform/files/TestFolder.h"

namespace {

const GNameKey kA("A"), kB("B"), kNext("Next"), kParent("Parent"), kKids("Kids");

constexpr char kTree[] = R"(
1 0 obj << /Type /Catalog /Kids [2 0 R 2 0 R 3 0 R] /A [1 [2]] >> endobj
2 0 obj << /Parent 1 0 R /A (two) >> endobj
3 0 obj << /Parent 1 0 R /A (three) >> endobj
trailer << /Root 1 0 R >>
)";

TEST(GACloneStrategyTest, DeepClonesKeepSharingAndCycles) {
    GTestDoc source(kTree), target(kTree, true);
    GADeepCloneStrategy deep;
    GAObject object = source->GetCatalog();
    object.Clone(deep, *target);
    GADict clone = object.ToDict();
    EXPECT_EQ(clone.GetDoc(), *target);
    EXPECT_NE(clone, target->GetCatalog());
    GAArray kids = clone.GetArray(kKids);
    EXPECT_EQ(kids.Get(0), kids.Get(1));
    EXPECT_EQ(kids.GetDict(2).Get(kParent), clone);
    EXPECT_TRUE(clone.IsEquivalent(source->GetCatalog()));
}

TEST(GACloneStrategyTest, ShallowClonesShareIndirectObjects) {
    GTestDoc doc(kTree, true);
    GADict catalog = doc->GetCatalog();
    GAShallowCloneStrategy shallow;
    GAObject object = catalog;
    object.Clone(shallow, *doc);
    GADict clone = object.ToDict();
    EXPECT_NE(clone.Get(kKids), catalog.Get(kKids));
    EXPECT_EQ(clone.GetArray(kKids).Get(0), catalog.GetArray(kKids).Get(0));
    EXPECT_NE(clone.GetArray(kA).Get(1), catalog.GetArray(kA).Get(1));
}

TEST(GACloneStrategyTest, ReplacesAtAnyDepth) {
    GTestDoc doc(kTree, true);
    GADict catalog = doc->GetCatalog();
    GADict kid = catalog.GetArray(kKids).GetDict(2);
    GAReplacementMap replacements{{kid, GANumber(*doc, 7, GAStorage::Direct)}};
    GAShallowCloneReplaceStrategy replace(replacements);
    GAObject object = catalog;
    object.Clone(replace, *doc);
    EXPECT_EQ(object.ToDict().GetArray(kKids).GetNumber(2).GetInt(), 7);
    EXPECT_EQ(catalog.GetArray(kKids).Get(2), kid);
    EXPECT_TRUE(replacements.contains(catalog));
}

TEST(GACloneStrategyTest, ADirectRootThatIsMetAgainIsClonedAnew) {
    GTestDoc doc("1 0 obj << /A << /Parent 1 0 R >> >> endobj trailer << /Root 1 0 R >>", true);
    GADeepCloneStrategy deep;
    GAObject clone = doc->GetCatalog().Get(kA);
    clone.Clone(deep, *doc);
    doc->GetCatalog().Put(kB, clone);
    const GADict parent = clone.ToDict().GetDict(kParent);
    EXPECT_NE(parent, doc->GetCatalog());
    EXPECT_EQ(parent.GetDict(kA).Get(kParent), parent);
}

TEST(GACloneStrategyTest, ClonesInATargetThatSavedOrClosedAreForgotten) {
    GTestDoc source(kTree), target(kTree, true);
    GADeepCloneStrategy deep;
    const auto clone = [&] {
        GAObject kid = source->GetCatalog().GetArray(kKids).Get(2);
        kid.Clone(deep, *target);
        return kid;
    };
    target->GetCatalog().Put(kB, clone());
    GADoc(*target).Save({});
    const GAObject again = clone();
    EXPECT_TRUE(again.IsEquivalent(source->GetCatalog().GetArray(kKids).Get(2)));
    EXPECT_NE(again, target->GetCatalog().Get(kB));
    target->Close();
    EXPECT_EQ(CodeThrownBy(clone), 1000102);
}

// Outlines are such chains.
TEST(GACloneStrategyTest, LongChainsNeedNoStack) {
    constexpr int kLength = 100000;
    std::string text;
    for (int i = 1; i <= kLength; ++i) {
        text += std::to_string(i) + " 0 obj << /Next " + std::to_string(i % kLength + 1) + " 0 R >> endobj\n";
    }
    text += "trailer << /Root 1 0 R >>";
    GTestDoc source(text), target(kTree, true);
    GADeepCloneStrategy deep;
    GAObject clone = source->GetCatalog();
    clone.Clone(deep, *target);
    EXPECT_TRUE(clone.IsEquivalent(source->GetCatalog()));
    GADict last = clone.ToDict();
    for (int i = 0; i < kLength; ++i) last = last.GetDict(kNext);
    EXPECT_EQ(last, clone);
}

TEST(GAEquivalenceStrategyTest, TellsTheWayToADifference) {
    struct Tracer : GADeepEquivalenceStrategy {
        void EnterKey(GNameKey key) override { way.emplace_back(key.GetBuffer().GetView()); }
        void EnterIndex(int32_t index) override { way.push_back(std::to_string(index)); }
        void LeaveKey() override { way.pop_back(); }
        void LeaveIndex() override { way.pop_back(); }
        std::vector<std::string> way;
    } tracer;
    const GTestDoc first(kTree), second(kTree, true);
    EXPECT_TRUE(first->GetObject().GetImp()->IsEquivalent(second->GetObject(), tracer));
    EXPECT_TRUE(tracer.way.empty());

    tracer.Reset();
    second->GetCatalog().GetArray(kKids).GetDict(0).Put(kA, GABool(*second, true, GAStorage::Direct));
    EXPECT_FALSE(first->GetObject().GetImp()->IsEquivalent(second->GetObject(), tracer));
    EXPECT_EQ(tracer.way, (std::vector<std::string>{"Root", "Kids", "1", "A"}));
}

TEST(GAEquivalenceStrategyTest, ComparesContent) {
    GTestDoc doc(R"(
    1 0 obj << /Cases [
        [[1 2] [1 2.000001] true] [[1 2] [1 2 3] false] [(ab) <6162> true] [<< /A 1 >> << /B 1 >> false]
        [2 0 R 3 0 R true] [2 0 R 4 0 R false] [null 0 false] [5 0 R 6 0 R true] [5 0 R 7 0 R false]] >> endobj
    2 0 obj << /Self 2 0 R /A 1 >> endobj
    3 0 obj << /Self 3 0 R /A 1 >> endobj
    4 0 obj << /Self 4 0 R /A 2 >> endobj
    5 0 obj << /Length @ >> stream
one
endstream endobj
    6 0 obj << /Length @ >> stream
one
endstream endobj
    7 0 obj << /Length @ >> stream
two
endstream endobj
    trailer << /Root 1 0 R >>)");
    GAArray cases = doc->GetCatalog().GetArray(GNameKey("Cases"));
    for (int32_t i = 0; i < cases.GetCount(); ++i) {
        GAArray c = cases.GetArray(i);
        EXPECT_EQ(c.Get(0).IsEquivalent(c.Get(1)), c.GetBool(2).Get()) << "case " << i;
    }
}

}  // namespace
