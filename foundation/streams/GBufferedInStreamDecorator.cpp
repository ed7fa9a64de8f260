#include "foundation/streams/GBufferedInStreamDecorator.h"

#include <algorithm>
#include <utility>

std::unique_ptr<GInStream> GBufferedInStreamDecorator::Clone() {
    auto source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GBufferedInStreamDecorator>(std::move(source), blockSize_);
    clone->current_ = current_;
    clone->previous_ = previous_;
    clone->position_ = position_;
    clone->steppedBack_ = steppedBack_;
    clone->sinceMark_ = sinceMark_;
    return clone;
}

bool GBufferedInStreamDecorator::Refill() {
    if (steppedBack_) {
        steppedBack_ = false;
        current_.Swap(previous_);
    } else {
        if (source_->Read(spare_, blockSize_) <= 0) return false;
        previous_.Swap(current_);
        current_.Swap(spare_);
    }
    position_ = 0;
    return true;
}

int32_t GBufferedInStreamDecorator::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    if (max <= 0) return -1;
    while (out.GetLength() < max && (position_ < current_.GetLength() || Refill())) {
        int32_t count = std::min(max - out.GetLength(), current_.GetLength() - position_);
        out.AppendBytes(current_.GetData() + position_, count);
        position_ += count;
    }
    if (sinceMark_ >= 0) sinceMark_ += out.GetLength();
    return out.IsEmpty() ? -1 : out.GetLength();
}

int32_t GBufferedInStreamDecorator::Unread(int32_t count) {
    int32_t back = std::clamp(count, 0, position_);
    position_ -= back;
    if (back < count && !steppedBack_ && !previous_.IsEmpty()) {
        current_.Swap(previous_);
        steppedBack_ = true;
        int32_t further = std::min(current_.GetLength(), count - back);
        position_ = current_.GetLength() - further;
        back += further;
    }
    if (sinceMark_ >= 0) sinceMark_ = std::max(sinceMark_ - back, -1);
    return back;
}

int32_t GBufferedInStreamDecorator::ResetToMark() {
    int32_t distance = sinceMark_ > 0 ? Unread(sinceMark_) : sinceMark_;
    sinceMark_ = -1;
    return distance;
}

void GBufferedInStreamDecorator::Reset() {
    source_->Reset();
    current_.SetLength(0);
    previous_.SetLength(0);
    position_ = 0;
    steppedBack_ = false;
    sinceMark_ = -1;
}
