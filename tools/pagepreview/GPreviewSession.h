#pragma once

#include <cstdint>

#include "foundation/memory/GNonCopyable.h"

// The library as the preview tool needs it: renderer, error reporter, fonts and colour settings. Starts with the
// object, ends with End; a failure while ending is printed.
class GPreviewSession {
  public:
    GPreviewSession();
    void End();

    // Ends the work of this thread's budget after so much processor time that no thumbnail is worth. Whoever starts the
    // program may have set another limit. Decoders of other makers can't be told to stop: when half as much time again
    // has passed, the process ends with a failure's line and exit code 1.
    static void LimitTime();
    // Beyond what a thumbnail of a document of so many bytes is worth, allocations fail; unless there is a limit
    // already.
    static void LimitMemory(int64_t documentSize);
};

// While one lives, page content is read for a part of the time allowed, so that there is some left to paint it.
class GReadingTime : GNonCopyable {
  public:
    GReadingTime();
    ~GReadingTime();
};
