#pragma once

#include "foundation/memory/GAllocator.h"

// Base of small objects that live in the pool. Delete them as what they are or through a virtual destructor.
class GFastAllocatable {
  public:
    static void* operator new(size_t size) { return GAllocator::GetGlobal().Allocate(size); }
    static void operator delete(void* block, size_t size) noexcept { GAllocator::GetGlobal().Free(block, size); }
    static void* operator new(size_t, void* place) noexcept { return place; }
    static void operator delete(void*, void*) noexcept {}
};
