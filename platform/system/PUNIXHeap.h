#pragma once

#include <cstddef>

// Lets the heap of a program that soon ends grow in huge pages, up to so many bytes. The first touch of an ordinary
// page costs some 2 microseconds, and of a huge one little more, so that memory for a short run becomes nearly free.
//
// A huge page that is hardly used is a waste of 2 MB. So only the first one, which every run fills by half at least,
// and those beyond the first 6 MB are huge. Where the system has none, nothing changes.
void PUNIXUseHugePages(size_t bytes);
// The same for one large block that nobody has touched yet and that will be filled whole.
void PUNIXUseHugePages(void* block, size_t bytes);
