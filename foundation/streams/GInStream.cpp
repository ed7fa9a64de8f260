#include "foundation/streams/GInStream.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"

int64_t GInStream::Skip(int64_t count) {
    constexpr int64_t kChunk = 1 << 20;
    int64_t skipped = 0;
    GBuffer scratch;
    while (skipped < count) {
        int32_t read = Read(scratch, static_cast<int32_t>(std::min(count - skipped, kChunk)));
        if (read <= 0) break;
        skipped += read;
    }
    return skipped;
}
