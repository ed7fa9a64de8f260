#include "foundation/encodings/GCharCodeRange.h"

#include "foundation/memory/GBuffer.h"

namespace {

GCharCode MakeCode(const void* bytes, int32_t length) {
    GCharCode code;
    code.Assign(bytes, length);
    return code;
}

GCharCode MakeCode(const GBuffer& bytes) {
    return MakeCode(bytes.GetData(), bytes.GetLength());
}

}  // namespace

GCharCodeRange::GCharCodeRange(const GBuffer& low, const GBuffer& high) {
    if (low.GetLength() != high.GetLength()) return;
    low_.Assign(low);
    high_.Assign(high);
}

void GCharCodeRange::Set(const void* low, const void* high, int32_t length) {
    low_.Assign(low, length);
    high_.Assign(high, length);
}

void GCharCodeRange::SetLow(const void* bytes, int32_t length) {
    SetLow(MakeCode(bytes, length));
}
void GCharCodeRange::SetHigh(const void* bytes, int32_t length) {
    SetHigh(MakeCode(bytes, length));
}
void GCharCodeRange::SetLow(const GBuffer& low) {
    SetLow(MakeCode(low));
}
void GCharCodeRange::SetHigh(const GBuffer& high) {
    SetHigh(MakeCode(high));
}

void GCharCodeRange::SetBound(GCharCode& bound, GCharCode& other, const GCharCode& code) {
    if (other.IsEmpty()) {
        const uint8_t zeros[255] = {};
        other.Assign(zeros, code.GetLength());
    }
    if (other.GetLength() == code.GetLength()) {
        bound = code;
    } else {
        *this = GCharCodeRange();
    }
}

int32_t GCharCodeRange::GetSize() const {
    int32_t length = GetLength();
    return length >= 1 && length <= 4 ? static_cast<int32_t>(high_.GetValue() - low_.GetValue() + 1) : 0;
}
