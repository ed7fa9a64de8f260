#pragma once

#include <cstddef>

// Lets the heap of a program that soon ends grow in huge pages, up to so many bytes. The first touch of an ordinary
// page costs some 2 microseconds, and of a huge one little more, so that memory for a short run becomes nearly free. In
// return up to 2 MB more than needed are used. Where the system has no huge pages, nothing changes.
void PUNIXUseHugePages(size_t bytes);
