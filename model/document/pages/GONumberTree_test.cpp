#include "model/document/pages/GONumberTree.h"

#include <gtest/gtest.h>

#include <map>
#include <random>

#include "foundation/containers/GArray.h"
#include "model/document/GTestDocument.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

namespace {

struct Node {
    int32_t pairs, first, last;
};

// The pairs below a node whose size and limits are right.
Node CheckNode(const GADict& node, bool isRoot) {
    const bool isLeaf = node.Has(GNameKey("Nums"));
    EXPECT_NE(isLeaf, node.Has(GNameKey("Kids")));
    EXPECT_NE(isRoot, node.Has(GNameKey("Limits")));
    const GAArray parts = node.GetArray(GNameKey(isLeaf ? "Nums" : "Kids"));
    EXPECT_LE(parts.GetCount(), isLeaf ? 200 : 100);
    if (parts.GetCount() == 0) return {0, 0, 0};
    Node all;
    if (isLeaf) {
        all = {parts.GetCount() / 2, parts.GetNumber(0).GetInt(), parts.GetNumber(parts.GetCount() - 2).GetInt()};
    } else {
        all = CheckNode(parts.GetDict(0), false);
        for (int32_t i = 1; i < parts.GetCount(); ++i) {
            const Node kid = CheckNode(parts.GetDict(i), false);
            EXPECT_LT(all.last, kid.first);
            all = {all.pairs + kid.pairs, all.first, kid.last};
        }
    }
    if (!isRoot) {
        const GAArray limits = node.GetArray(GNameKey("Limits"));
        EXPECT_EQ(limits.GetNumber(0).GetInt(), all.first);
        EXPECT_EQ(limits.GetNumber(1).GetInt(), all.last);
    }
    return all;
}

TEST(GONumberTreeTest, KeepsWhatAMapKeeps) {
    GTestDocument document(GMakePageText(""));
    const GADoc& doc = document->GetGADoc();
    const GADict root(doc, GAStorage::Indirect);
    GONumberTree tree(root);
    std::map<int32_t, int32_t> expected;
    std::minstd_rand random(1);
    const auto check = [&] {
        EXPECT_EQ(CheckNode(root, true).pairs, int32_t(expected.size()));
        GArray<int32_t> keys;
        tree.GetKeys(keys);
        ASSERT_EQ(keys.GetCount(), int32_t(expected.size()));
        int32_t place = 0;
        for (const auto& [key, number] : expected) {
            GAObject value;
            EXPECT_EQ(keys[place++], key);
            ASSERT_TRUE(tree.Get(key, value));
            EXPECT_EQ(value.ToNumber().GetInt(), number);
        }
    };
    // In ascending order, so that the root gets more than a hundred kids, and then anywhere.
    for (int32_t i = 0; i < 8000; ++i) {
        const int32_t key = i < 6000 ? i * 3 : int32_t(random() % 20000) - 1000;
        tree.Insert(key, GANumber(doc, i, GAStorage::Direct));
        expected[key] = i;
    }
    check();
    while (expected.size() > 3) {
        const auto entry = std::next(expected.begin(), random() % std::min<size_t>(expected.size(), 50));
        EXPECT_TRUE(tree.Remove(entry->first));
        EXPECT_FALSE(tree.Remove(entry->first));
        expected.erase(entry);
    }
    check();
    for (const auto& [key, number] : expected) tree.Remove(key);
    tree.Insert(7, GANumber(doc, 8, GAStorage::Direct));
    expected = {{7, 8}};
    check();
}

TEST(GONumberTreeTest, SplitsNodesInTheMiddle) {
    GTestDocument document(GMakePageText(""));
    const GADict root(document->GetGADoc(), GAStorage::Indirect);
    GONumberTree tree(root);
    for (int32_t key = 0; key <= 100; ++key) tree.Insert(key, GANull());
    const GAArray kids = root.GetArray(GNameKey("Kids"));
    ASSERT_EQ(kids.GetCount(), 2);
    EXPECT_EQ(kids.GetDict(0).GetArray(GNameKey("Nums")).GetCount(), 2 * 51);
    EXPECT_EQ(kids.GetDict(1).GetArray(GNameKey("Nums")).GetCount(), 2 * 50);
}

// Each node is its own grandchild, twice.
TEST(GONumberTreeTest, EndsInTreesThatContainThemselves) {
    GTestDocument document(
        "1 0 obj << /Type /Catalog /Tree 2 0 R >> endobj\n"
        "2 0 obj << /Kids [3 0 R 3 0 R 4 0 R] >> endobj\n"
        "3 0 obj << /Kids [2 0 R 2 0 R] >> endobj\n"
        "4 0 obj << /Nums [5 (five) 6] >> endobj\n"
        "trailer << /Root 1 0 R >>");
    GONumberTree tree(document->GetGADoc().GetCatalog().GetDict(GNameKey("Tree")));
    GAObject value;
    EXPECT_TRUE(tree.Get(5, value));
    EXPECT_FALSE(tree.Get(6, value));
    EXPECT_TRUE(value.IsNull());
    GArray<int32_t> keys;
    tree.GetKeys(keys);
    EXPECT_EQ(keys, (GArray<int32_t>{5}));
    EXPECT_THROW(tree.Insert(7, value), GAExWrongObjectType);
    EXPECT_TRUE(tree.Remove(5));
}

}  // namespace
