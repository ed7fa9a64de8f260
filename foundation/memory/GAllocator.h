#pragma once

#include <cstddef>
#include <cstdint>

#include "foundation/GMutex.h"

// The process-wide pool of small blocks, and the answer to memory that runs out.
//
// Blocks up to 128 bytes come from pages of 32 KB that hold blocks of one size; a page is aligned to its own size, so
// that masking a pointer finds the page that it belongs to. A page hands out its fresh part in address order before it
// is ever written, so that an almost empty page costs almost nothing. Blocks up to 2048 bytes are heap blocks that wait
// in lists by size for their next use. Larger ones go to the heap and back.
//
// A block is aligned to 16 bytes when its size is a multiple of 16, otherwise to 8.
//
// Built with G_POOL_IS_MALLOC, every block is a heap block of exactly the size asked for, so that AddressSanitizer sees
// overruns, leaks and wrong sizes.
class GAllocator : GNonCopyable {
  public:
    // The pool is made by the first call, which may come before main, and is never destroyed.
    static GAllocator& GetGlobal() { return global_ ? *global_ : CreateGlobal(); }
    // A pool of its own, for tests. Without recycling, every block comes from the heap and goes back at once.
    explicit GAllocator(bool recycles) : recycles_(recycles) {}

    // Throws GMemoryException when there is no memory, also after others were asked to free some.
    void* Allocate(size_t size);
    // size is the one given to Allocate. Null is ignored.
    void Free(void* block, size_t size) noexcept;

    // Gives unused memory back to the heap: at most maxBlocks recycled blocks, largest first, then all pages that hold
    // nothing; -1 is no limit. Returns the number of bytes.
    int32_t Purge(int32_t maxBlocks);
    void IdlePurge() { Purge(1000); }

    // Called by receivers of signal 102 (low memory) that did free something: the failed allocation is tried again.
    void SetMemoryReleased(bool released);

  private:
    friend void GNewHandler();

    struct FreeBlock;
    struct Page;

    static constexpr size_t kStep = 8;
    static constexpr size_t kLargestSmall = 128;
    static constexpr size_t kLargestListed = 2048;

    static GAllocator& CreateGlobal();
    void* AllocateSmall(size_t index);
    int64_t ReleaseLists(int32_t& maxBlocks);
    int64_t ReleaseEmptyPages(size_t index);

    static GAllocator* global_;

    GMutex mutex_;
    // Both by size in steps of 8 bytes: the pages that have room, the one in use first; and recycled heap blocks.
    Page* pages_[kLargestSmall / kStep + 1] = {};
    FreeBlock* lists_[kLargestListed / kStep + 1] = {};
    const bool recycles_;
    int32_t frees_ = 0;
    bool memoryReleased_ = false;
};

// What operator new calls when the heap has nothing left: frees a reserve, sends signal 102, purges the pool, then lets
// the allocation try again or throws GMemoryException.
void GNewHandler();

// While it lives, an allocation of this thread that fails throws GMemoryException at once; nobody is asked for memory.
class GLowMemoryGuard : GNonCopyable {
  public:
    GLowMemoryGuard() : outer_(active_) { active_ = true; }
    ~GLowMemoryGuard() { active_ = outer_; }
    static bool IsActive() { return active_; }

  private:
    static constinit inline thread_local bool active_ = false;
    bool outer_;
};

[[noreturn]] void GThrowMemoryException();

// The size of a block of count elements. Throws GMemoryException above 2^31-1 bytes, which no honest file asks for.
inline size_t GBlockSize(int64_t count, size_t elementSize) {
    if (count < 0 || static_cast<uint64_t>(count) > INT32_MAX / elementSize) GThrowMemoryException();
    return static_cast<size_t>(count) * elementSize;
}
