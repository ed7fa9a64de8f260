#include "filters/jpeg/GJPEGHuffman.h"

#include <algorithm>

#include "foundation/messages/GException.h"

GJPEGHuffman::GJPEGHuffman(std::string_view definition, bool isForDC) {
    if (definition.size() < 16 || definition.size() > 16 + symbols_.size()) throw GSimpleException(kErrorJPEG);
    std::copy(definition.begin() + 16, definition.end(), symbols_.begin());
    if (isForDC && std::ranges::max(symbols_) > 15) throw GSimpleException(kErrorJPEG);

    uint32_t code = 0, index = 0;
    for (uint8_t length = 1; length <= 16; ++length, code *= 2) {
        const uint32_t count = static_cast<uint8_t>(definition[length - 1]);
        // No code is all ones.
        if (code + count >= 1u << length || index + count > symbols_.size()) throw GSimpleException(kErrorJPEG);
        offsets_[length] = static_cast<int32_t>(index - code);
        for (uint32_t i = 0; i < count && length <= kShortBits; ++i) {
            const uint32_t spare = kShortBits - length;
            std::fill_n(&shortCodes_[(code + i) << spare], 1 << spare, Code{length, symbols_[index + i]});
        }
        code += count;
        index += count;
        ends_[length] = code << (16 - length);
    }
    if (!isForDC) MakeSteps();
}

GJPEGHuffman::Code GJPEGHuffman::FindLong(uint32_t bits) const {
    for (uint8_t length = kShortBits + 1; length <= 16; ++length) {
        if (bits < ends_[length]) return {length, symbols_[offsets_[length] + (bits >> (16 - length))]};
    }
    throw GSimpleException(kErrorJPEG);
}

// A step takes all codes that lie within its bits; the value after the last may reach beyond them.
void GJPEGHuffman::MakeSteps() {
    constexpr Step kNone{0, 255};
    for (uint32_t index = 0; index < steps_.size(); ++index) {
        Step step{0, 0};
        while (step.bits < kStepBits && step.coefficients < 64) {
            const uint32_t rest = index << (16 - kStepBits + step.bits) & 0xffff;
            if (rest >= ends_[kStepBits - step.bits]) break;
            const Step next = GetStep(Find(rest));
            step.bits += next.bits;
            step.coefficients += next.coefficients;
        }
        steps_[index] = step.bits != 0 ? step : kNone;
    }
}
