#include "platform/system/PUNIXHeap.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>

// The heap extends itself behind whatever moved the program break, and takes everything at once when one block doesn't
// fit into what is left. Its own notes at the beginning of what is free would touch the first huge page before the
// system knows that it is to be one, so the block is kept, and ends right before that page. Nobody touches it.
void PUNIXUseHugePages([[maybe_unused]] size_t bytes) {
#ifndef __SANITIZE_ADDRESS__
    constexpr uintptr_t kHugePage = 2 << 20, kBlock = 512 << 10, kNotes = 2048, kHugeAgain = 3 * kHugePage;
    constexpr int kLargestInHeap = 4 << 20;
    const auto end = [] { return reinterpret_cast<uintptr_t>(::sbrk(0)); };
    ::mallopt(M_MMAP_THRESHOLD, kLargestInHeap);
    ::mallopt(M_TRIM_THRESHOLD, static_cast<int>(2 * bytes));
    ::mallopt(M_TOP_PAD, static_cast<int>(bytes));
    ::sbrk(static_cast<intptr_t>(-(end() + kBlock) & (kHugePage - 1)));
    const uintptr_t first = end() + kBlock;
    [[maybe_unused]] static void* volatile untouched;  // volatile, or the compiler leaves the call out
    untouched = std::malloc(kBlock - kNotes);
    if (end() >= first + bytes && bytes > kHugeAgain) {
        ::madvise(reinterpret_cast<void*>(first), kHugePage, MADV_HUGEPAGE);
        ::madvise(reinterpret_cast<void*>(first + kHugeAgain), bytes - kHugeAgain, MADV_HUGEPAGE);
    }
    ::mallopt(M_TOP_PAD, kHugePage);
#endif
}

void PUNIXUseHugePages(void* block, size_t bytes) {
    constexpr uintptr_t kHugePage = 2 << 20;
    const uintptr_t begin = reinterpret_cast<uintptr_t>(block);
    const uintptr_t first = (begin + kHugePage - 1) & ~(kHugePage - 1), end = (begin + bytes) & ~(kHugePage - 1);
    if (first < end) ::madvise(reinterpret_cast<void*>(first), end - first, MADV_HUGEPAGE);
}
