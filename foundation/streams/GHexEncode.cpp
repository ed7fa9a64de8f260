#include "foundation/streams/GHexEncode.h"

GHexEncode::GHexEncode(GStreamSource source, bool endMarker) : source_(std::move(source)), endMarker_(endMarker) {}

std::unique_ptr<GInStream> GHexEncode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GHexEncode>(std::move(source), endMarker_);
    clone->pendingDigit_ = pendingDigit_;
    clone->ended_ = ended_;
    return clone;
}

int32_t GHexEncode::Read(GBuffer& out, int32_t max) {
    static constexpr char kDigits[] = "0123456789abcdef";
    out.SetLength(0);
    if (ended_) return -1;
    if (max <= 0) return 0;
    if (pendingDigit_) out.AppendByte(pendingDigit_);
    pendingDigit_ = 0;
    const int32_t wanted = (max - out.GetLength()) / 2 + (max - out.GetLength()) % 2;
    if (wanted == 0) return out.GetLength();
    const int32_t count = GReadFully(*source_, scratch_, wanted);
    for (int32_t i = 0; i < count; i++) {
        out.AppendByte(kDigits[scratch_[i] >> 4]);
        if (out.GetLength() < max) {
            out.AppendByte(kDigits[scratch_[i] & 15]);
        } else {
            pendingDigit_ = kDigits[scratch_[i] & 15];
        }
    }
    // With fewer bytes than wanted there is always room for the marker.
    if (count < wanted) {
        if (endMarker_) out.AppendByte('>');
        ended_ = true;
    }
    return out.IsEmpty() ? -1 : out.GetLength();
}

void GHexEncode::Reset() {
    source_->Reset();
    pendingDigit_ = 0;
    ended_ = false;
}
