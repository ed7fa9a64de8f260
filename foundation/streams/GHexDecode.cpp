#include "foundation/streams/GHexDecode.h"

#include <algorithm>

#include "foundation/messages/GException.h"
#include "foundation/text/GHexText.h"

GHexDecode::GHexDecode(GStreamSource source) : source_(std::move(source)) {}

std::unique_ptr<GInStream> GHexDecode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GHexDecode>(std::move(source));
    clone->output_ = output_;
    clone->high_ = high_;
    clone->ended_ = ended_;
    return clone;
}

int32_t GHexDecode::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this, max](GBuffer& bytes) { return Decode(bytes, max - bytes.GetLength()); });
}

// Asks for no more digits than are still needed, so that no character is left over.
bool GHexDecode::Decode(GBuffer& out, int32_t wanted) {
    if (ended_) return false;
    const int64_t digits = 2 * int64_t{wanted} - (high_ >= 0);
    ended_ = source_->Read(characters_, static_cast<int32_t>(std::min<int64_t>(digits, INT32_MAX - 2))) <= 0;
    if (ended_) return false;
    for (const char character : characters_.GetView()) {
        const int digit = GHexDigit(character);
        if (digit >= 0 && high_ >= 0) {
            out.AppendByte(static_cast<uint8_t>(high_ << 4 | digit));
            high_ = -1;
        } else if (digit >= 0) {
            high_ = digit;
        } else if (character == '>') {
            if (high_ >= 0) out.AppendByte(static_cast<uint8_t>(high_ << 4));
            ended_ = true;
            return true;
        } else if (!GIsSpaceInData(character)) {
            throw GSimpleException(kErrorInvalidData);
        }
    }
    return true;
}

void GHexDecode::Reset() {
    source_->Reset();
    output_ = {};
    high_ = -1;
    ended_ = false;
}
