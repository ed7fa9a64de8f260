// A CFF font begins with a header, a list of names and a list of font dictionaries, one after the other. The stems
// stand in a Private dictionary: the font's own, or that of the first font of its array. All that is read here borrows
// the font's bytes.

#include "fonts/access/programs/GFFontCFF.h"
#include "fonts/formats/cff/GFCFFDict.h"
#include "fonts/formats/cff/GFCFFIndex.h"
#include "fonts/formats/cff/GFReportCFF.h"
#include "foundation/GGuards.h"

namespace {

// 0 when it is missing.
double GetNumber(const GFCFFDict& dict, uint16_t code, int32_t index = 0) {
    const GArray<double> numbers = GFCFFGetNumbers(dict.FindOperand(code));
    return index < numbers.GetCount() ? numbers[index] : 0;
}

bool Contains(const GBuffer& cff, int32_t at, int32_t size = 1) {
    return at > 0 && size > 0 && size <= cff.GetLength() - at;
}

// The first of a list; empty when it can't be read.
GFCFFDict ReadFirstDict(const GBuffer& cff, int32_t at) {
    GFReportCFF unheard;
    GFCFFDictIndex list;
    if (Contains(cff, at)) list.Parse(cff.GetBytes() + at, cff.GetLength() - at, false, unheard, 0);
    return list.GetCount() > 0 ? list.GetDict(0) : GFCFFDict();
}

GFCFFDict ReadTopDict(const GBuffer& cff) {
    constexpr int32_t kHeaderSizeAt = 2;
    const int32_t namesAt = Contains(cff, kHeaderSizeAt) ? cff[kHeaderSizeAt] : 0;
    if (!Contains(cff, namesAt)) return {};
    GFReportCFF unheard;
    const int32_t size = GFCFFIndex().Read(cff.GetBytes() + namesAt, cff.GetLength() - namesAt, false, unheard);
    return size < 0 ? GFCFFDict() : ReadFirstDict(cff, namesAt + size);
}

GFCFFDict ReadPrivate(const GBuffer& cff, const GFCFFDict& font) {
    const int32_t size = GToInt32(GetNumber(font, GFCFFKey::kPrivate, 0));
    const int32_t at = GToInt32(GetNumber(font, GFCFFKey::kPrivate, 1));
    GFReportCFF unheard;
    GFCFFDict dict;
    if (Contains(cff, at, size)) dict.Read(cff.GetBytes() + at, size, false, unheard);
    return dict;
}

}  // namespace

GFCFFStems GFReadCFFStems(const GBuffer& cff) {
    const GFCFFDict font = ReadTopDict(cff);
    const GFCFFDict own = ReadPrivate(cff, font);
    const GFCFFDict part = ReadPrivate(cff, ReadFirstDict(cff, GToInt32(GetNumber(font, GFCFFKey::kFDArray))));
    const auto getStem = [&](uint16_t code) { return GetNumber(GetNumber(own, code) != 0 ? own : part, code); };
    return {getStem(GFCFFKey::kStdHW), getStem(GFCFFKey::kStdVW), GetNumber(own, GFCFFKey::kForceBold) != 0};
}
