#include "foundation/memory/GRefCount.h"

#include <gtest/gtest.h>

namespace {

struct Tracked {
    explicit Tracked(int& counter) : alive(counter) { ++alive; }
    ~Tracked() { --alive; }
    int& alive;
};

template <class Count>
struct Counted : Count, Tracked {
    using Tracked::Tracked;
};
struct Derived : Counted<GRefCount> {
    using Counted::Counted;
};

}  // namespace

template <class T>
class GSharedObjectTest : public testing::Test {};
using Kinds = testing::Types<Counted<GRefCount>, Counted<GThreadSafeRefCount>, Tracked>;
TYPED_TEST_SUITE(GSharedObjectTest, Kinds);

TYPED_TEST(GSharedObjectTest, KeepsTheObjectForItsLastHandle) {
    int alive = 0;
    auto first = GMakeShared<TypeParam>(alive);
    GSharedObject<TypeParam> second = first;
    const auto& itself = first;
    first = itself;
    EXPECT_EQ(first, second);
    first.Reset();
    EXPECT_EQ(alive, 1);
    GSharedObject<TypeParam> third = std::move(second);
    EXPECT_FALSE(second);
    third = GMakeShared<TypeParam>(alive);
    EXPECT_EQ(alive, 1);
    third = nullptr;
    EXPECT_EQ(alive, 0);
}

TEST(GSharedObject, CountsWithTheObjectItself) {
    int alive = 0;
    GSharedObject<Derived> handle = std::make_unique<Derived>(alive);
    {
        GSharedObject<Counted<GRefCount>> base = handle;
        GSharedObject<Derived> fromPointer = handle.Get();
        EXPECT_EQ(handle->GetRefCount(), 3);
        Derived copy = *handle;
        EXPECT_EQ(copy.GetRefCount(), 0);
        ++alive;  // the copy was not counted by its constructor
    }
    EXPECT_EQ(handle->GetRefCount(), 1);
    handle.Reset();
    EXPECT_EQ(alive, 0);
}
