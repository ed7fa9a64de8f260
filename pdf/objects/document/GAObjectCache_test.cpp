#include "pdf/objects/document/GAObjectCache.h"

#include <gtest/gtest.h>

#include "foundation/signals/GSignal.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/document/GADocMessages.h"

namespace {

struct Cache : GAObjectCache {
    explicit Cache(const GADoc& doc) : GAObjectCache(doc) {}
    void ValidityChanged(bool) override { ++changes; }
    int changes = 0;
};

TEST(GAObjectCacheTest, FollowsItsDocument) {
    constexpr char kText[] = "1 0 obj << >> endobj trailer << /Root 1 0 R >>";
    GTestDoc doc(kText), otherDoc(kText);
    Cache cache(*doc), other(*otherDoc);
    GSignal<GADoc>::Get(GASignalReleaseCaches).Send(*doc);
    EXPECT_FALSE(cache.IsValid());
    EXPECT_TRUE(other.IsValid());
    Cache madeDuringSave(*doc);
    EXPECT_FALSE(madeDuringSave.IsValid());
    GSignal<GADocDidSaveMessage>::Get(GASignalDidSave).Send({*doc});
    EXPECT_TRUE(cache.IsValid() && madeDuringSave.IsValid());
    EXPECT_EQ(cache.changes, 2);
    EXPECT_EQ(madeDuringSave.changes, 1);

    doc->Close();
    EXPECT_FALSE(cache.IsValid());
    EXPECT_TRUE(Cache(*doc).IsValid()) << "a closed document is forgotten";
}

}  // namespace
