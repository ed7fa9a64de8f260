#include "filters/general/GASCII85Encode.h"

namespace {

// A multiple of four, so that only the last block has a rest.
constexpr int32_t kBlockSize = 4096;

void EncodeGroup(const uint8_t* bytes, int32_t count, GBuffer& out) {
    uint32_t value = 0;
    for (int32_t i = 0; i < 4; i++) value = value << 8 | (i < count ? bytes[i] : 0);
    if (value == 0 && count == 4) {
        out.AppendByte('z');
        return;
    }
    char digits[5];
    for (int32_t i = 4; i >= 0; i--, value /= 85) digits[i] = static_cast<char>('!' + value % 85);
    out.AppendBytes(digits, count + 1);
}

}  // namespace

GASCII85Encode::GASCII85Encode(GStreamSource source) : source_(std::move(source)) {}

std::unique_ptr<GInStream> GASCII85Encode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GASCII85Encode>(std::move(source));
    clone->output_ = output_;
    clone->ended_ = ended_;
    return clone;
}

int32_t GASCII85Encode::Read(GBuffer& out, int32_t max) {
    if (max <= 0) {
        out.SetLength(0);
        return ended_ ? -1 : 0;
    }
    return output_.Read(out, max, [this](GBuffer& text) { return EncodeBlock(text); });
}

void GASCII85Encode::Reset() {
    source_->Reset();
    output_ = {};
    ended_ = false;
}

bool GASCII85Encode::EncodeBlock(GBuffer& out) {
    if (ended_) return false;
    const int32_t count = GReadFully(*source_, block_, kBlockSize);
    for (int32_t i = 0; i < count; i += 4) EncodeGroup(block_.GetBytes() + i, std::min(4, count - i), out);
    if (count < kBlockSize) {
        out.AppendCString("~>");
        ended_ = true;
    }
    return true;
}
