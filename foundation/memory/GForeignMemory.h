#pragma once

#include <cstddef>

// malloc for the libraries of other makers, which use some small blocks without looking whether they got them. When the
// heap has nothing left they get the reserve of GNewHandler, and it is our own next allocation that fails.
void* GAllocateForLibrary(size_t size) noexcept;
