#include "foundation/containers/GArray.h"

#include <gtest/gtest.h>

#include <memory>
#include <string>

#include "foundation/memory/GBuffer.h"

using Strings = GArray<std::string>;

// The elements that a loop visits while its body changes the array at one of them.
template <class Change>
static std::string Visit(Strings array, bool reverse, const char* at, Change change) {
    std::string visited;
    for (Strings::Iterator i(array, reverse); i.Next();) {
        visited += *i;
        if (*i == at) change(array, i.GetIndex());
        if (visited.size() > 20) return "endless";
    }
    return visited;
}

TEST(GArray, LoopsGoOnWhileTheArrayChanges) {
    const Strings abc = {"a", "b", "c"};
    auto removeOwn = [](Strings& array, int32_t index) { array.RemoveAt(index); };
    auto removeFirst = [](Strings& array, int32_t) { array.RemoveAt(0); };
    auto removeNext = [](Strings& array, int32_t index) { array.RemoveAt(index + 1); };
    auto insertHere = [](Strings& array, int32_t index) { array.Insert(index, "x"); };
    auto append = [](Strings& array, int32_t) { array.Append("x"); };
    auto replaceOwn = [](Strings& array, int32_t index) {
        array.RemoveAt(index);
        array.Insert(index, "x");
    };
    auto empty = [](Strings& array, int32_t) { array.SetCount(0); };
    auto destroy = [](Strings& array, int32_t) { array.Clear(); };

    EXPECT_EQ(Visit(abc, false, "b", removeOwn), "abc");
    EXPECT_EQ(Visit(abc, false, "b", removeFirst), "abc");
    EXPECT_EQ(Visit(abc, false, "a", removeNext), "ac");
    EXPECT_EQ(Visit(abc, false, "b", insertHere), "abc");
    EXPECT_EQ(Visit(abc, false, "c", append), "abcx");
    EXPECT_EQ(Visit(abc, false, "b", replaceOwn), "abc");
    EXPECT_EQ(Visit(abc, false, "b", empty), "ab");
    EXPECT_EQ(Visit(abc, false, "b", destroy), "ab");
    EXPECT_EQ(Visit(abc, true, "c", removeOwn), "cba");
    EXPECT_EQ(Visit(abc, true, "c", removeFirst), "cb");
    EXPECT_EQ(Visit(abc, true, "b", append), "cba");
}

TEST(GArray, RemovesByValueTheElementUnderTheLoop) {
    Strings array = {"b", "a", "b"};
    Strings::Iterator i(array);
    while (i.Next() && i.GetIndex() < 2) {
    }
    array.Remove("b");
    EXPECT_EQ(array, (Strings{"b", "a"}));
    EXPECT_FALSE(i.Next());
}

TEST(GArray, OutlivedIteratorsStop) {
    auto array = std::make_unique<Strings>(Strings{"a", "b"});
    Strings::Iterator i(*array);
    ASSERT_TRUE(i.Next());
    array.reset();
    EXPECT_FALSE(i.Next());
}

TEST(GArray, TakesItsOwnElements) {
    GArray<GBuffer> array = {GBuffer("first, long enough for a block"), GBuffer("second")};
    for (int i = 0; i < 20; ++i) array.Insert(1, array[0]);
    array.AppendRange(array);
    array.AppendRange(array.GetData(), 3);
    ASSERT_EQ(array.GetCount(), 47);
    EXPECT_EQ(array[46], array[0]);
    EXPECT_EQ(array[43], "second");
}

TEST(GArray, HoldsWhatCanOnlyMove) {
    GArray<std::unique_ptr<int>> array;
    for (int i = 0; i < 10; ++i) array.Insert(0, std::make_unique<int>(i));
    array.RemoveAt(3);
    array.SetCount(11);
    EXPECT_EQ(*array[2], 7);
    EXPECT_EQ(*array[3], 5);
    EXPECT_EQ(array[10], nullptr);
}

TEST(GArray, RefusesToGrowBeyondMemory) {
    GArray<double> array = {1, 2};
    EXPECT_THROW(array.SetCount(INT32_MAX), std::bad_alloc);
    EXPECT_EQ(array, (GArray<double>{1, 2}));
}
