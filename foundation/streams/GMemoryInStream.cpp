#include "foundation/streams/GMemoryInStream.h"

#include <algorithm>
#include <utility>

std::unique_ptr<GInStream> GMemoryInStream::Clone() {
    auto clone = std::make_unique<GMemoryInStream>(owned_ ? owned_ : std::make_shared<const GBuffer>(data_));
    clone->position_ = position_;
    clone->mark_ = mark_;
    return clone;
}

int32_t GMemoryInStream::Read(GBuffer& out, int32_t max) {
    int32_t count = std::min(max, data_.GetLength() - position_);
    if (count <= 0) {
        out.SetLength(0);
        return -1;
    }
    out.AssignBytes(data_.GetData() + position_, count);
    position_ += count;
    return count;
}

int64_t GMemoryInStream::Skip(int64_t count) {
    count = std::clamp<int64_t>(count, 0, data_.GetLength() - position_);
    position_ += static_cast<int32_t>(count);
    return count;
}

void GMemoryInStream::Reset() {
    position_ = 0;
    mark_ = -1;
}

int32_t GMemoryInStream::Unread(int32_t count) {
    count = std::clamp(count, 0, position_);
    position_ -= count;
    return count;
}

int32_t GMemoryInStream::ResetToMark() {
    if (mark_ < 0) return -1;
    int32_t distance = position_ - mark_;
    position_ = std::exchange(mark_, -1);
    return distance;
}
