#include "foundation/containers/GHashMap.h"

#include <gtest/gtest.h>

#include <memory>
#include <random>
#include <unordered_map>

#include "foundation/text/GNameKey.h"

TEST(GHashMap, FollowsAStandardMap) {
    std::mt19937 random(1);
    GHashMap<int32_t, std::unique_ptr<int>> map;
    std::unordered_map<int32_t, int> expected;
    for (int step = 0; step < 50000; ++step) {
        // Multiples of small capacities, so that many share their home.
        int32_t key = static_cast<int32_t>(random() % 300) * 7 * 23;
        if (random() % 2) {
            map.Put(key, std::make_unique<int>(step));
            expected[key] = step;
        } else {
            ASSERT_EQ(map.Remove(key), expected.erase(key) == 1);
        }
        key = static_cast<int32_t>(random() % 300) * 7 * 23;
        auto* found = map.Find(key);
        ASSERT_EQ(found != nullptr, expected.contains(key));
        if (found) {
            ASSERT_EQ(**found, expected[key]);
        }
    }
    int32_t walked = 0;
    for (auto& [key, value] : map) walked += *value == expected.at(key);
    EXPECT_EQ(walked, static_cast<int32_t>(expected.size()));
    EXPECT_EQ(walked, map.GetCount());
}

TEST(GHashMap, PlacesKeysByTheirHome) {
    GHashMap<int32_t, int> map;
    for (int key : {3, 10, 17}) map.Put(key, key);
    int32_t slot = -1;
    EXPECT_EQ(map.Find(17, slot), 3);
    EXPECT_EQ(slot, 5);
    map.Remove(10);
    EXPECT_EQ(map.Find(17, slot), 3);
    EXPECT_EQ(map.FindInsertSlot(24, slot), ~3);
    EXPECT_EQ(slot, 4);
    for (int key : {24, 25, 26}) map[key] = key;
    EXPECT_EQ(map.GetCapacity(), 23);
    EXPECT_EQ(map[17], 17);
}

TEST(GHashMap, EntriesMayGoDuringAWalk) {
    GHashMap<GBuffer, int> map;
    for (int i = 0; i < 100; ++i) map[GBuffer(i)] = i;
    GHashMap<GBuffer, int> copy = map;
    for (auto& entry : map) {
        if (entry.value % 2) map.Remove(GBuffer(entry.value));
    }
    EXPECT_EQ(map.GetCount(), 50);
    EXPECT_FALSE(map.Contains("7"));
    EXPECT_EQ(copy.GetCount(), 100);
    EXPECT_EQ(*copy.Find("7"), 7);
}

TEST(GHashMap, SurvivesEntriesThatComeBack) {
    struct Visitor {
        GHashMap<int, std::unique_ptr<Visitor>>& map;
        int key;
        ~Visitor() {
            for (int i = 0; i < 20; ++i) map.Contains(i);
            map.Remove(key);
        }
    };
    GHashMap<int, std::unique_ptr<Visitor>> map;
    auto fill = [&] {
        for (int i = 0; i < 20; ++i) map.Put(i, std::unique_ptr<Visitor>(new Visitor{map, i}));
    };
    fill();
    map.Put(3, nullptr);
    map.Remove(4);
    map.RemoveAll();
    EXPECT_EQ(map.GetCount(), 0);
    fill();
}

TEST(GHashMap, CapacitiesGrowAlongTheList) {
    EXPECT_EQ(GHashCapacity(-1), 7);
    EXPECT_EQ(GHashCapacity(8), 13);
    EXPECT_EQ(GHashCapacity(5613217), 5613217);
    EXPECT_EQ(GHashCapacity(5613218), 11226434);
    EXPECT_EQ(GHashCapacity(INT32_MAX), INT32_MAX);
}

TEST(GNameKey, EqualNamesAreOne) {
    GNameKey type("Type");
    char text[] = "Type";
    GNameKey same{GBuffer::Borrow(text)};
    text[0] = 't';
    GNameKey other{GBuffer::Borrow(text)};
    text[0] = 'x';
    EXPECT_EQ(type, same);
    EXPECT_NE(type, other);
    // The name was copied from bytes that have changed since.
    EXPECT_EQ(other, GNameKey("type"));
    EXPECT_EQ(other.GetBuffer(), "type");
    EXPECT_EQ(type.Hash(), GBuffer("Type").Hash());

    EXPECT_EQ(GNameKey(""), GNameKey(GBuffer()));
    EXPECT_NE(GNameKey(""), GNameKey());
    EXPECT_EQ(GNameKey().GetBuffer(), "");
}
