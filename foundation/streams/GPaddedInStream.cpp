#include "foundation/streams/GPaddedInStream.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"

GPaddedInStream::GPaddedInStream(std::unique_ptr<GInStream> source, uint32_t blockSize, uint8_t padByte)
    : source_(std::move(source)), blockSize_(std::max<uint32_t>(blockSize, 1)), padByte_(padByte) {
    source_->Reset();
}

std::unique_ptr<GInStream> GPaddedInStream::Clone() {
    auto source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GPaddedInStream>(std::move(source), blockSize_, padByte_);
    clone->Skip(static_cast<int64_t>(delivered_));
    return clone;
}

int32_t GPaddedInStream::Read(GBuffer& out, int32_t max) {
    int32_t count = GReadFully(*source_, out, max);
    delivered_ += count;
    for (; count < max && delivered_ % blockSize_ != 0; ++count, ++delivered_) out.AppendByte(padByte_);
    return count > 0 ? count : -1;
}

void GPaddedInStream::Reset() {
    source_->Reset();
    delivered_ = 0;
}
