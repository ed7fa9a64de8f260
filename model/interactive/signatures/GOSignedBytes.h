#pragma once

#include <cstdint>
#include <memory>

class GAPDFFile;
class GInStream;

// What a signature covers: a file from its start to end, but for the gap in which the signature itself stands.
struct GOSignedBytes {
    int64_t gapStart = 0;
    int64_t gapEnd = 0;
    int64_t end = 0;

    std::unique_ptr<GInStream> NewInStream(GAPDFFile& file) const;
};
