#include "foundation/streams/GPartialInStream.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"

GPartialInStream::GPartialInStream(std::unique_ptr<GInStream> source, int64_t offset, int64_t length)
    : source_(std::move(source)), offset_(offset), position_(offset), length_(length) {
    Reset();
}

GPartialInStream::GPartialInStream(GInStream& source, int64_t offset, int64_t length)
    : GPartialInStream(source.Clone(), offset, length) {}

std::unique_ptr<GInStream> GPartialInStream::Clone() {
    auto source = source_ ? source_->Clone() : nullptr;
    if (!source) return nullptr;
    auto clone = std::make_unique<GPartialInStream>(std::move(source), offset_, length_);
    clone->Skip(position_ - offset_);
    return clone;
}

int64_t GPartialInStream::GetRemaining(int64_t wanted) const {
    if (!source_) return 0;
    return length_ == -1 ? wanted : std::min(wanted, offset_ + length_ - position_);
}

int32_t GPartialInStream::Read(GBuffer& out, int32_t max) {
    int64_t wanted = GetRemaining(max);
    if (wanted < 1) {
        out.SetLength(0);
        return -1;
    }
    int32_t read = source_->Read(out, static_cast<int32_t>(wanted));
    if (read > 0) position_ += read;
    return read;
}

int64_t GPartialInStream::Skip(int64_t count) {
    count = GetRemaining(count);
    if (count <= 0) return 0;
    int64_t skipped = source_->Skip(count);
    position_ += skipped;
    return skipped;
}

void GPartialInStream::Reset() {
    if (!source_) return;
    source_->Reset();
    source_->Skip(offset_);
    position_ = offset_;
}
