#include "foundation/encodings/GCharCode.h"

#include "foundation/memory/GBuffer.h"

void GCharCode::Assign(const void* bytes, int32_t length) {
    GCharCode code;
    if (bytes && length > 0 && length <= 255) {
        code.length_ = static_cast<uint8_t>(length);
        if (length > static_cast<int32_t>(sizeof bytes_)) code.long_ = std::make_unique<uint8_t[]>(length);
        std::memcpy(code.long_ ? code.long_.get() : code.bytes_, bytes, length);
    }
    Swap(code);
}

void GCharCode::Assign(const GBuffer& bytes) {
    Assign(bytes.GetData(), bytes.GetLength());
}

void GCharCode::AssignSwapped(const GBuffer& units) {
    GBuffer swapped(units.GetData(), units.GetLength());
    GStringSwapBytes(swapped);
    Assign(swapped);
}

void GCharCode::SetValue(uint32_t value, int32_t length) {
    if (length < 0 || length > 4) return;
    uint8_t bytes[4];
    for (int32_t i = length - 1; i >= 0; --i, value >>= 8) bytes[i] = static_cast<uint8_t>(value);
    Assign(bytes, length);
}

void GCharCode::ToBuffer(GBuffer& out) const {
    out.AssignBytes(GetBytes(), length_);
}

void GCharCode::ToUnicodeBuffer(GBuffer& out) const {
    ToBuffer(out);
    GStringSwapBytes(out);
}
