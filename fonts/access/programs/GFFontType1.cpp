#include "fonts/access/programs/GFFontType1.h"

#include <freetype/freetype.h>
#include <freetype/ftmm.h>
#include <freetype/t1tables.h>

#include <algorithm>
#include <optional>
#include <string_view>

#include "fonts/access/programs/GFFontPrograms.h"
#include "foundation/streams/GInStream.h"

namespace {

// FreeType keeps the dictionaries of fonts for CIDs to itself. They stand as text before the keyword that starts the
// binary data.
std::string_view GetCIDHeader(const GFFace& face) {
    const FT_Stream stream = face->stream;
    if (stream->read) return {};
    const std::string_view all(reinterpret_cast<const char*>(stream->base), stream->size);
    return all.substr(0, all.find("StartData"));
}

// The word behind a key, brackets left out. text then starts behind it; empty when the key is missing.
std::string_view FindWord(std::string_view& text, std::string_view key) {
    const size_t at = text.find(key);
    if (at == text.npos) return text = {};
    text.remove_prefix(at + key.size());
    text.remove_prefix(std::min(text.find_first_not_of(" \t\r\n[{"), text.size()));
    return text.substr(0, text.find_first_of(" \t\r\n]}/", 1));
}

double FindNumber(const GFFace& face, std::string_view key) {
    std::string_view text = GetCIDHeader(face);
    return GBuffer(FindWord(text, key)).ToDouble();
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
    return FindNumber(face_, "/StdHW") * scale_;
}

double GFFontType1Imp::GetStemV() {
    if (const auto values = GetPrivate(face_)) return values->standard_height[0] * scale_;
    const double stem = FindNumber(face_, "/StdVW");
    return stem != 0 ? stem * scale_ : GFFontImp::GetStemV();
}

bool GFFontType1Imp::IsForceBold() {
    if (const auto values = GetPrivate(face_)) return values->force_bold;
    std::string_view header = GetCIDHeader(face_);
    return FindWord(header, "/ForceBold") == "true";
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
    if (face_.GetFormat() == GFFaceFormat::CIDType1 || IsMultipleMaster(face_))
        throw GFException(kGFFormatNotSupported);
    stream = GFOpenBytes(GFCleanType1(GFReadFaceData(*this)));
    kind = GetKindId();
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
    std::string_view header = GetCIDHeader(face);
    while (!header.empty()) {
        const std::string_view procedure = FindWord(header, "/RunInt");
        if (!procedure.empty() && procedure != "/CCRun") return false;
    }
    return true;
}
