#include "foundation/memory/GAllocator.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <vector>

#include "foundation/memory/GFastAllocatable.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GSignal.h"

namespace {

struct Block {
    uint8_t* bytes;
    size_t size;
    uint8_t mark;
};

bool IsUntouched(const Block& block) {
    for (size_t i = 0; i < block.size; ++i) {
        if (block.bytes[i] != block.mark) return false;
    }
    return true;
}

}  // namespace

TEST(GAllocator, KeepsBlocksApartWhateverTheOrder) {
    GAllocator pool(true);
    std::mt19937 random(1);
    std::vector<Block> blocks;
    for (int step = 0; step < 200000; ++step) {
        if (blocks.size() < 20000 && random() % 5 < 3) {
            size_t size = random() % 8 ? 1 + random() % 130 : 1 + random() % 2500;
            Block block = {static_cast<uint8_t*>(pool.Allocate(size)), size, static_cast<uint8_t>(step)};
            ASSERT_EQ(reinterpret_cast<uintptr_t>(block.bytes) % (size % 16 == 0 ? 16 : 8), 0u);
            std::memset(block.bytes, block.mark, size);
            blocks.push_back(block);
        } else if (!blocks.empty()) {
            std::swap(blocks[random() % blocks.size()], blocks.back());
            ASSERT_TRUE(IsUntouched(blocks.back()));
            pool.Free(blocks.back().bytes, blocks.back().size);
            blocks.pop_back();
        }
    }
    EXPECT_GT(pool.Purge(-1), 0);
    for (const Block& block : blocks) {
        ASSERT_TRUE(IsUntouched(block));
        pool.Free(block.bytes, block.size);
    }
    pool.Purge(-1);
    EXPECT_EQ(pool.Purge(-1), 0);
}

TEST(GAllocator, PurgesTheLargestBlocksFirst) {
    GAllocator pool(true);
    std::vector<void*> blocks;
    for (size_t size : {200, 1000, 2000}) blocks.push_back(pool.Allocate(size));
    void* small = pool.Allocate(100);
    pool.Free(small, 100);
    pool.Free(blocks[0], 200);
    pool.Free(blocks[1], 1000);
    pool.Free(blocks[2], 2000);
    EXPECT_EQ(pool.Purge(2), 3000);
    EXPECT_EQ(pool.Purge(1000), 200 + (1 << 15));
}

namespace {

struct Releaser : GReceiver<GEmptyMessage> {
    bool releases = false;
    int calls = 0;
    Releaser() { Subscribe(kSignalLowMemory); }
    void OnMessage(int32_t, const GEmptyMessage&) override {
        ++calls;
        GAllocator::GetGlobal().SetMemoryReleased(releases);
        EXPECT_THROW(GNewHandler(), GMemoryException);  // no second round inside the first
    }
};

}  // namespace

TEST(GAllocator, AsksForMemoryBeforeItGivesUp) {
    GAllocator::GetGlobal();
    Releaser releaser;
    EXPECT_THROW(GNewHandler(), std::bad_alloc);
    releaser.releases = true;
    EXPECT_NO_THROW(GNewHandler());
    EXPECT_EQ(releaser.calls, 2);
}

TEST(GAllocator, RefusesSizesThatNoFileNeeds) {
    EXPECT_EQ(GBlockSize(1000, 8), 8000u);
    EXPECT_THROW(GBlockSize(-1, 1), GMemoryException);
    EXPECT_THROW(GBlockSize(INT32_MAX, 8), GMemoryException);
    EXPECT_THROW(GBlockSize(INT64_MAX, 8), GMemoryException);
}
