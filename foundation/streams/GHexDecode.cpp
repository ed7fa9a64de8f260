#include "foundation/streams/GHexDecode.h"

#include <algorithm>

#include "foundation/messages/GException.h"
#include "foundation/text/GHexText.h"
#include "foundation/text/GString.h"

GHexDecode::GHexDecode(GStreamSource source) : source_(std::move(source)) {}

std::unique_ptr<GInStream> GHexDecode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GHexDecode>(std::move(source));
    clone->ended_ = ended_;
    return clone;
}

// Every request asks for exactly the digits still needed. So no digit is ever left over for the next call.
int32_t GHexDecode::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    int high = -1;
    while (out.GetLength() < max && !ended_) {
        const int64_t wanted = 2 * int64_t{max - out.GetLength()} - (high >= 0);
        if (source_->Read(scratch_, static_cast<int32_t>(std::min<int64_t>(wanted, INT32_MAX - 2))) <= 0) {
            ended_ = true;
            break;
        }
        for (const char character : scratch_.GetView()) {
            const int digit = GHexDigit(character);
            if (digit >= 0 && high >= 0) {
                out.AppendByte(static_cast<uint8_t>(high << 4 | digit));
                high = -1;
            } else if (digit >= 0) {
                high = digit;
            } else if (character == '>') {
                if (high >= 0) out.AppendByte(static_cast<uint8_t>(high << 4));
                ended_ = true;
                break;
            } else if (!GIsWhitespace(static_cast<uint8_t>(character))) {
                throw GSimpleException(kErrorInvalidData);
            }
        }
    }
    if (!out.IsEmpty()) return out.GetLength();
    return ended_ ? -1 : 0;
}

void GHexDecode::Reset() {
    source_->Reset();
    ended_ = false;
}
