#include "foundation/memory/GAllocator.h"

#include <algorithm>
#include <cstdlib>
#include <new>
#include <utility>

#include "foundation/memory/GAllocatorIdler.h"
#include "foundation/messages/GException.h"

#ifdef G_POOL_IS_MALLOC
static constexpr bool kRecycles = false;
#else
static constexpr bool kRecycles = true;
#endif

static constexpr int32_t kFreesBetweenPurges = 10'000'000;

// Released when memory runs out, so that those who are asked to free some can work. Never used for data.
static constexpr size_t kReserveSize = 10'485'760;
static void* reserve;
static std::new_handler earlierHandler;

constinit GAllocator* GAllocator::global_ = nullptr;

struct GAllocator::FreeBlock {
    FreeBlock* next;
};

// Lies at the start of its own memory.
struct GAllocator::Page {
    static constexpr size_t kSize = 1 << 15;
    // Left to the heap between two pages, so that they can lie side by side.
    static constexpr size_t kHeapHeader = 16;

    Page* next;
    bool listed = true;         // in the pages with room
    int32_t used = 0;           // blocks
    FreeBlock* free = nullptr;  // returned blocks
    char* fresh;                // from here on no block was ever handed out
    char* end;

    Page(size_t blockSize, Page* nextPage) : next(nextPage) {
        fresh = reinterpret_cast<char*>(this) + 64;
        end = fresh + (kSize - 64 - kHeapHeader) / blockSize * blockSize;
    }
    static Page* Of(void* block) { return reinterpret_cast<Page*>(reinterpret_cast<uintptr_t>(block) & ~(kSize - 1)); }
    void* Take(size_t blockSize) {
        void* block = free;
        if (block) {
            free = free->next;
        } else if (fresh < end) {
            block = fresh;
            fresh += blockSize;
        } else {
            return nullptr;
        }
        ++used;
        return block;
    }
};

GAllocator& GAllocator::CreateGlobal() {
    static GAllocator& pool = *[] {
        reserve = std::malloc(kReserveSize);
        earlierHandler = std::set_new_handler(GNewHandler);
        return new GAllocator(kRecycles);
    }();
    global_ = &pool;
    return pool;
}

void* GAllocator::Allocate(size_t size) {
    if (!recycles_ || size > kLargestListed) return ::operator new(size);
    GLeafLock lock(mutex_);
    size_t index = (size + kStep - 1) / kStep;
    if (size <= kLargestSmall) return AllocateSmall(index);
    FreeBlock* block = lists_[index];
    if (!block) return ::operator new(index* kStep);
    lists_[index] = block->next;
    return block;
}

void* GAllocator::AllocateSmall(size_t index) {
    if (index == 0) index = 1;
    while (Page* page = pages_[index]) {
        if (void* block = page->Take(index * kStep)) return block;
        page->listed = false;
        pages_[index] = page->next;
    }
    // Operator new would round the size up, and leave a gap as large as a page behind each.
    void* memory = nullptr;
    while (posix_memalign(&memory, Page::kSize, Page::kSize - Page::kHeapHeader) != 0) GNewHandler();
    pages_[index] = new (memory) Page(index * kStep, pages_[index]);
    return pages_[index]->Take(index * kStep);
}

void GAllocator::Free(void* block, size_t size) noexcept {
    if (!block) return;
    if (!recycles_) return ::operator delete(block, size);
    GLeafLock lock(mutex_);
    size_t index = (size + kStep - 1) / kStep;
    if (size <= kLargestSmall) {
        if (index == 0) index = 1;
        Page* page = Page::Of(block);
        page->free = new (block) FreeBlock{page->free};
        --page->used;
        if (!page->listed) {
            page->listed = true;
            page->next = std::exchange(pages_[index], page);
        }
    } else if (size <= kLargestListed) {
        lists_[index] = new (block) FreeBlock{lists_[index]};
    } else {
        ::operator delete(block);
    }
    if (++frees_ > kFreesBetweenPurges) {
        frees_ = 0;
        Purge(-1);
    }
}

int32_t GAllocator::Purge(int32_t maxBlocks) {
    GMutexLock lock(mutex_);
    int64_t released = ReleaseLists(maxBlocks);
    if (maxBlocks != 0) {
        for (size_t index = 1; index <= kLargestSmall / kStep; ++index) released += ReleaseEmptyPages(index);
    }
    return static_cast<int32_t>(std::min<int64_t>(released, INT32_MAX));
}

int64_t GAllocator::ReleaseLists(int32_t& maxBlocks) {
    int64_t released = 0;
    for (size_t index = kLargestListed / kStep; index > 0; --index) {
        while (FreeBlock* block = lists_[index]) {
            lists_[index] = block->next;
            ::operator delete(block);
            released += index * kStep;
            if (--maxBlocks == 0) return released;
        }
    }
    return released;
}

int64_t GAllocator::ReleaseEmptyPages(size_t index) {
    int64_t released = 0;
    for (Page** link = &pages_[index]; *link;) {
        Page* page = *link;
        if (page->used > 0) {
            link = &page->next;
            continue;
        }
        *link = page->next;
        std::free(page);
        released += Page::kSize;
    }
    return released;
}

void GAllocator::SetMemoryReleased(bool released) {
    GMutexLock lock(mutex_);
    memoryReleased_ = released;
}

void GNewHandler() {
    if (GLowMemoryGuard::IsActive()) GThrowMemoryException();
    GLowMemoryGuard guard;
    GAllocator& pool = GAllocator::GetGlobal();
    GMutexLock lock(pool.mutex_);
    std::free(std::exchange(reserve, nullptr));
    pool.memoryReleased_ = false;
    GSignal<GEmptyMessage>::Get(kSignalLowMemory).Send(GEmptyMessage());
    pool.Purge(-1);
    if (earlierHandler) {
        earlierHandler();
    } else if (!pool.memoryReleased_) {
        GThrowMemoryException();
    }
    reserve = std::malloc(kReserveSize);
    if (!reserve) GThrowMemoryException();
}

void GThrowMemoryException() {
    throw GMemoryException();
}

static std::unique_ptr<GAllocatorIdler>& GetIdler() {
    static auto& idler = *new std::unique_ptr<GAllocatorIdler>;
    return idler;
}

void GAllocatorIdler::SetGlobal(std::unique_ptr<GAllocatorIdler> idler) {
    GetIdler() = std::move(idler);
}

void GAllocatorIdler::OnMessage(int32_t, const GEmptyMessage&) {
    GAllocator::GetGlobal().IdlePurge();
}
