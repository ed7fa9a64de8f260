#include "fonts/formats/cff/GFCFFObject.h"

#include "fonts/formats/cff/GFCFFNumbers.h"
#include "foundation/GGuards.h"

int32_t GFCFFData::Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF&) {
    buffer_ = copy ? GBuffer(bytes, length) : GBuffer::Borrow(bytes, length);
    return length;
}

bool GFCFFGetReal(const GFCFFObject* object, double& value) {
    const auto* data = GFCFFCast<GFCFFData>(object);
    if (!data) return false;
    const GBuffer& bytes = data->GetBuffer();
    double number = 0;
    if (GFCFFDecodeNumber(bytes.GetBytes(), bytes.GetBytes() + bytes.GetLength(), number) != bytes.GetLength())
        return false;
    value = number;
    return true;
}

bool GFCFFGetInteger(const GFCFFObject* object, int32_t& value) {
    double number = 0;
    if (!GFCFFGetReal(object, number)) return false;
    value = GToInt32(number);
    return true;
}

GArray<double> GFCFFGetNumbers(const GFCFFObject* object) {
    GArray<double> numbers;
    const auto* data = GFCFFCast<GFCFFData>(object);
    if (!data) return numbers;
    const uint8_t* at = data->GetBuffer().GetBytes();
    const uint8_t* end = at + data->GetBuffer().GetLength();
    double number = 0;
    for (int32_t used = 0; (used = GFCFFDecodeNumber(at, end, number)) > 0; at += used) numbers.Append(number);
    return numbers;
}
