#include "filters/general/GASCII85Decode.h"

#include "foundation/text/GHexText.h"

GASCII85Decode::GASCII85Decode(GStreamSource source) : source_(std::move(source)) {}

std::unique_ptr<GInStream> GASCII85Decode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GASCII85Decode>(std::move(source));
    clone->reader_ = reader_;
    clone->output_ = output_;
    clone->ended_ = ended_;
    return clone;
}

int32_t GASCII85Decode::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this](GBuffer& bytes) { return DecodeGroup(bytes); });
}

void GASCII85Decode::Reset() {
    source_->Reset();
    reader_ = {};
    output_ = {};
    ended_ = false;
}

bool GASCII85Decode::DecodeGroup(GBuffer& out) {
    if (ended_) return false;
    uint8_t digits[5] = {};
    const int32_t count = ReadGroup(digits);
    if (count == 0) return false;
    uint64_t value = 0;
    for (uint8_t digit : digits) value = value * 85 + digit;
    if (count == 5) {
        if (value > UINT32_MAX) throw GSimpleException(kErrorInvalidData);
    } else {
        // Missing digits count as 0, which makes the value too small for the bytes that are there.
        const uint32_t unit = 1u << (8 * (5 - count));
        value = (value + unit - 1) / unit * unit;
    }
    for (int32_t i = 0; i < count - 1; i++) out.AppendByte(static_cast<uint8_t>(value >> (24 - 8 * i)));
    return true;
}

int32_t GASCII85Decode::ReadGroup(uint8_t (&digits)[5]) {
    for (int32_t count = 0; count < 5;) {
        const int character = reader_.Next(*source_);
        if (character >= '!' && character <= 'u') {
            digits[count++] = static_cast<uint8_t>(character - '!');
        } else if (character == 'z' && count == 0) {
            return 5;
        } else if (character < 0 || character == '~') {
            if (character == '~') ExpectEndMarker();
            if (count == 1) throw GSimpleException(kErrorUnexpectedEnd);
            ended_ = true;
            return count;
        } else if (!GIsSpaceInData(character)) {
            throw GSimpleException(kErrorInvalidData);
        }
    }
    return 5;
}

void GASCII85Decode::ExpectEndMarker() {
    int character;
    do {
        character = reader_.Next(*source_);
    } while (GIsSpaceInData(character));
    if (character >= 0 && character != '>') throw GSimpleException(kErrorInvalidData);
}
