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

int32_t GReadFully(GInStream& source, GBuffer& out, int32_t max) {
    out.SetLength(0);
    if (source.Read(out, max) <= 0) return 0;
    for (GBuffer more; out.GetLength() < max && source.Read(more, max - out.GetLength()) > 0;) out += more;
    return out.GetLength();
}
