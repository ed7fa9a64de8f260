#include "foundation/memory/GForeignMemory.h"

#include <cstdlib>
#include <new>

#include "foundation/memory/GAllocator.h"

void* GAllocateForLibrary(size_t size) noexcept {
    if (void* block = std::malloc(size)) return block;
    try {
        GNewHandler();
    } catch (const std::bad_alloc&) {
    }
    return std::malloc(size);
}
