#include "fonts/access/programs/GFFontType1.h"

#include <freetype/freetype.h>
#include <freetype/ftmm.h>
#include <freetype/t1tables.h>

#include <algorithm>
#include <optional>
#include <string_view>

#include "fonts/access/programs/GFFontPrograms.h"
#include "fonts/formats/cff/GFCFFFromType1.h"
#include "fonts/formats/cff/GFCFFToCFF.h"
#include "foundation/streams/GInStream.h"

namespace {

// The dictionaries of a font for CIDs; none for another.
GArray<GFCIDHeader::Dict> ReadCIDDicts(const GFFace& face) {
    if (face.GetFormat() != GFFaceFormat::CIDType1) return {};
    return GFReadCIDHeader(GFBorrowFaceData(face.Get()).GetView()).dicts;
}

std::optional<PS_PrivateRec> GetPrivate(const GFFace& face) {
    PS_PrivateRec values = {};
    if (FT_Get_PS_Font_Private(face.Get(), &values)) return {};
    return values;
}

bool IsMultipleMaster(const GFFace& face) {
    FT_Multi_Master axes = {};
    return FT_HAS_MULTIPLE_MASTERS(face) && FT_Get_Multi_Master(face.Get(), &axes) == 0;
}

// Families of the PostScript printers, whose makers let documents carry them to be shown and printed.
struct GFType1FamilyList {
    static constexpr std::string_view kNames[] = {
        "AvantGarde",       "Bookman",  "Courier", "Garamond", "Helvetica", "Helvetica-Narrow", "Optima",
        "NewCenturySchlbk", "Palatino", "Symbol",  "Times",    "Univers",   "ZapfChancery",     "ZapfDingbats",
    };
    static bool Contains(std::string_view name) { return std::ranges::find(kNames, name) != std::end(kNames); }
};

}  // namespace

double GFFontType1Imp::GetItalicAngle() const {
    PS_FontInfoRec info = {};
    return FT_Get_PS_Font_Info(face_.Get(), &info) ? GFFontImp::GetItalicAngle()
                                                   : static_cast<double>(info.italic_angle);
}

// FreeType calls the horizontal stem a width and the vertical one a height.
double GFFontType1Imp::GetStemH() {
    if (const auto values = GetPrivate(face_)) return values->standard_width[0] * scale_;
    const GArray<GFCIDHeader::Dict> dicts = ReadCIDDicts(face_);
    return dicts.IsEmpty() ? GFFontImp::GetStemH() : dicts[0].hints.stdHW * scale_;
}

double GFFontType1Imp::GetStemV() {
    if (const auto values = GetPrivate(face_)) return values->standard_height[0] * scale_;
    const GArray<GFCIDHeader::Dict> dicts = ReadCIDDicts(face_);
    return dicts.IsEmpty() ? GFFontImp::GetStemV() : dicts[0].hints.stdVW * scale_;
}

bool GFFontType1Imp::IsForceBold() {
    if (const auto values = GetPrivate(face_)) return values->force_bold;
    const GArray<GFCIDHeader::Dict> dicts = ReadCIDDicts(face_);
    return !dicts.IsEmpty() && dicts[0].hints.forceBold;
}

bool GFFontType1Imp::GetFSType(int32_t& flags) const {
    constexpr int32_t kPreviewAndPrint = 4;
    if (GFFontImp::GetFSType(flags)) return true;
    std::string name;
    GetPostScriptName(name);
    if (!GFType1FamilyList::Contains(name)) return false;
    flags = kPreviewAndPrint;
    return true;
}

void GFFontType1Imp::GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) {
    if (face_.GetFormat() != GFFaceFormat::CIDType1 && !IsMultipleMaster(face_)) {
        stream = GFOpenBytes(GFCleanType1(GFReadFaceData(*this)));
        kind = GetKindId();
        return;
    }
    GFReportException report;
    const std::unique_ptr<GFCFFFont> font =
        GFCFFFromType1(face_.Get()).Convert(report, /*toType2=*/true, /*check=*/false);
    if (!font || !GFCFFToCFF(*font).CreateStream(stream, &report)) throw GFException(kGFFormatNotSupported);
    kind = GFKinds::Get().fontCFF;
}

bool GFFontType1::IsCIDFont() const {
    std::string registry;
    std::string ordering;
    int32_t supplement = 0;
    return GetImp().GetCIDSystemInfo(registry, ordering, supplement);
}

bool GFFontType1::GetSegmentLengths(GInStream& program, int32_t& length1, int32_t& length2, int32_t& length3) {
    const GFFontSource source = GFFontSource::FromStream(program);
    return GFGetType1Lengths(*source.data, length1, length2, length3);
}

bool GFHasUsualRunInt(const GFFace& face) {
    return std::ranges::all_of(ReadCIDDicts(face), [](const GFCIDHeader::Dict& dict) {
        return dict.runInt.empty() || dict.runInt == "CCRun";
    });
}
