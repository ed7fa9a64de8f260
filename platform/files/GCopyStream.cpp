#include "platform/files/GCopyStream.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/signals/GProgress.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GOutStream.h"

static constexpr int32_t kChunk = 102400;

uint64_t GCopyStream(GInStream& in, GOutStream& out) {
    GBuffer buffer;
    uint64_t total = 0;
    for (int32_t count = 1; count > 0;) {
        const GProgressStep step(0);
        count = in.Read(buffer, kChunk);
        if (count > 0) total += static_cast<uint64_t>(out.Write(buffer));
    }
    return total;
}

uint64_t GGetStreamLength(GInStream& stream) {
    uint64_t length = 0;
    int64_t skipped;
    do {
        skipped = stream.Skip(kChunk);
        if (skipped > 0) length += static_cast<uint64_t>(skipped);
    } while (skipped == kChunk);
    stream.Reset();
    return length;
}

int32_t GReadWholeStream(GInStream& stream, GBuffer& out) {
    const int32_t before = out.GetLength();
    stream.Reset();
    GBuffer buffer;
    while (stream.Read(buffer, kChunk) > 0) out += buffer;
    stream.Reset();
    return out.GetLength() - before;
}

bool GStreamsEqual(GInStream& first, GInStream& second) {
    GBuffer a;
    GBuffer b;
    while (first.Read(a, kChunk) > 0) {
        const GProgressStep step(0);
        if (second.Read(b, kChunk) <= 0 || a != b) return false;
    }
    return second.Read(b, kChunk) <= 0;
}

GBuffer GBufferFromStdString(const std::string& bytes) {
    return GBuffer(std::string_view(bytes));
}
