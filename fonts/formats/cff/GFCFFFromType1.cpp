#include "fonts/formats/cff/GFCFFFromType1.h"

#include <freetype/freetype.h>
#include <freetype/ftcid.h>
#include <freetype/ftfntfmt.h>
#include <freetype/ftmm.h>
#include <freetype/t1tables.h>

#include <algorithm>
#include <cmath>
#include <optional>

#include "fonts/access/programs/GFFontPrograms.h"
#include "fonts/formats/cff/GFCFFCharset.h"
#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/cff/GFCFFPredefined.h"
#include "fonts/formats/charstrings/GFCFFCharStringToType2.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"

namespace {

using enum GFCFFKey::Code;

constexpr double kFixedOne = 65536;

// T is the type that FreeType has for the key; 0 where the font has no such value.
template <class T>
T GetValue(FT_Face face, PS_Dict_Keys key, FT_UInt index = 0) {
    T value = {};
    FT_Get_PS_Font_Value(face, key, index, &value, sizeof(value));
    return value;
}

// A name, or a decrypted charstring. FreeType appends a zero byte to both.
std::optional<GBuffer> FindBytes(FT_Face face, PS_Dict_Keys key, int32_t index) {
    const FT_Long size = FT_Get_PS_Font_Value(face, key, static_cast<FT_UInt>(index), nullptr, 0);
    if (size <= 0) return {};
    GBuffer bytes;
    bytes.SetLength(GToInt32(int64_t{size}));
    FT_Get_PS_Font_Value(face, key, static_cast<FT_UInt>(index), bytes.GetWritableData(), bytes.GetLength());
    bytes.SetLength(bytes.GetLength() - 1);
    return bytes;
}

GBuffer GetGlyphName(FT_Face face, int32_t gid) {
    return FindBytes(face, PS_DICT_CHAR_STRING_KEY, gid).value_or(GBuffer());
}

// Of an array with wide gaps FreeType tells only how many subroutines it has room for, not their numbers. One more than
// an INDEX holds is taken, so that too many are noticed.
GArray<GBuffer> ReadSubrs(FT_Face face) {
    const int32_t room = GetValue<FT_Int>(face, PS_DICT_NUM_SUBRS);
    GArray<GBuffer> subrs;
    for (int32_t number = 0, found = 0; found < room && number <= kGFCFFMaxItems; ++number) {
        std::optional<GBuffer> program = FindBytes(face, PS_DICT_SUBR, number);
        if (!program) continue;
        while (subrs.GetCount() < number) subrs.Append({});
        subrs.Append(std::move(*program));
        ++found;
    }
    return subrs;
}

template <size_t kRoom>
GArray<double> ToArray(const FT_Short (&values)[kRoom], size_t count, size_t most = kRoom) {
    GArray<double> array;
    for (size_t i = 0; i < std::min(count, most); ++i) array.Append(values[i]);
    return array;
}

// FreeType calls the horizontal stems widths and the vertical ones heights.
GFType1Hints ReadHints(FT_Face face) {
    constexpr size_t kMostSnaps = 12;
    PS_PrivateRec values = {};
    if (FT_Get_PS_Font_Private(face, &values)) return {};
    return {.blueValues = ToArray(values.blue_values, values.num_blue_values),
            .otherBlues = ToArray(values.other_blues, values.num_other_blues),
            .familyBlues = ToArray(values.family_blues, values.num_family_blues),
            .familyOtherBlues = ToArray(values.family_other_blues, values.num_family_other_blues),
            .stemSnapH = ToArray(values.snap_widths, values.num_snap_widths, kMostSnaps),
            .stemSnapV = ToArray(values.snap_heights, values.num_snap_heights, kMostSnaps),
            .blueScale = static_cast<double>(values.blue_scale / 1000) / kFixedOne,
            .expansionFactor = static_cast<double>(values.expansion_factor) / kFixedOne,
            .blueShift = values.blue_shift,
            .blueFuzz = values.blue_fuzz,
            .stdHW = values.standard_width[0],
            .stdVW = values.standard_height[0],
            .languageGroup = GToInt32(int64_t{values.language_group}),
            .forceBold = values.force_bold != 0};
}

// FreeType's matrix is scaled so that the em is 1; the offsets, which it doesn't tell, come from the text.
GMatrix ReadMatrix(FT_Face face, const GMatrix& inText) {
    const auto get = [&](FT_UInt index) {
        return static_cast<double>(GetValue<FT_Fixed>(face, PS_DICT_FONT_MATRIX, index)) / kFixedOne /
               face->units_per_EM;
    };
    return {get(0), get(2), get(1), get(3), inText.e, inText.f};
}

// Empty for a font with one master.
GArray<double> ReadWeights(FT_Face face) {
    FT_Fixed fixed[T1_MAX_MM_DESIGNS] = {};
    FT_UInt count = T1_MAX_MM_DESIGNS;
    GArray<double> weights;
    if (!FT_HAS_MULTIPLE_MASTERS(face) || FT_Get_MM_WeightVector(face, &count, fixed)) return weights;
    for (FT_UInt i = 0; i < count; ++i) weights.Append(static_cast<double>(fixed[i]) / kFixedOne);
    return weights;
}

// The GID of each code of one byte; empty when the face has no such map.
GArray<int32_t> ReadCharmap(FT_Face face, uint32_t tag) {
    GArray<int32_t> gids;
    const FT_CharMap selected = face->charmap;
    for (FT_Int i = face->num_charmaps - 1; i >= 0 && gids.IsEmpty(); --i) {
        if (face->charmaps[i]->encoding != tag || FT_Set_Charmap(face, face->charmaps[i])) continue;
        for (FT_ULong code = 0; code <= UINT8_MAX; ++code)
            gids.Append(static_cast<int32_t>(FT_Get_Char_Index(face, code)));
    }
    face->charmap = selected;  // which may be none
    return gids;
}

void AddInteger(GFCFFDict& dict, uint16_t code, int32_t value, int32_t usual = 0) {
    if (value == usual) return;
    GBuffer bytes;
    GFCFFAppendInteger(bytes, value);
    dict.AddOperator(code, GMakeShared<GFCFFData>(std::move(bytes)), GFCFFOperandKind::Inline);
}

// A charset or an encoding: a single byte is the number of a predefined one.
void AddTable(GFCFFDict& dict, uint16_t code, GBuffer bytes) {
    const GFCFFOperandKind kind = bytes.GetLength() == 1 ? GFCFFOperandKind::Inline : GFCFFOperandKind::Offset;
    dict.AddOperator(code, GMakeShared<GFCFFData>(std::move(bytes)), kind);
}

void AddCharset(GFCFFDict& top, const GArray<int32_t>& sids) {
    GBuffer bytes;
    GFCFFWriteCharset(sids, bytes);
    AddTable(top, kCharset, std::move(bytes));
}

GFCFFDict& AddPrivate(GFCFFDict& font) {
    const GSharedObject<GFCFFDict> values = GMakeShared<GFCFFDict>();
    font.AddOperator(kPrivate, values, GFCFFOperandKind::SizeAndOffset);
    return *values;
}

GFCFFDict& AddDict(GFCFFDictIndex& list) {
    list.AddDict(GMakeShared<GFCFFDict>());
    return list.GetDict(list.GetCount() - 1);
}

}  // namespace

// The data of a font for CIDs, in which no offset is trusted.
class GFCFFFromType1::CIDData {
  public:
    explicit CIDData(const GFCIDHeader& header)
        : decoded_(header.isHex ? GFDecodeType1Hex(header.data.substr(0, header.data.find('>'))) : GBuffer()),
          bytes_(header.isHex ? decoded_.GetView() : header.data) {}

    // Whether a map of count entries and its closing one lies inside. Each entry ends with an offset.
    bool HasMap(int32_t at, int32_t count, int32_t sizeBefore, int32_t offsetSize) const {
        return at >= 0 && count >= 0 && sizeBefore >= 0 && sizeBefore <= 4 && offsetSize >= 1 && offsetSize <= 4 &&
               at + (count + int64_t{1}) * (sizeBefore + offsetSize) <= std::ssize(bytes_);
    }
    // Within such a map.
    uint32_t Read(int32_t at, int32_t size) const {
        return GFCFFReadBigEndian(reinterpret_cast<const uint8_t*>(bytes_.data()) + at, size);
    }

    // Offsets may name the same bytes again and again, so all charstrings together have a limit.
    bool ReadCharString(uint32_t start, uint32_t end, int32_t lenIV, GBuffer& out) {
        if (start == end) return true;
        if (start > end || end > bytes_.size() || int64_t{end - start} < lenIV) return false;
        taken_ += end - start;
        if (taken_ > kMaxFontBytes) return false;
        out = GFDecryptCharString(bytes_.substr(start, end - start), lenIV);
        return true;
    }

  private:
    GBuffer decoded_;
    std::string_view bytes_;
    int64_t taken_ = 0;
};

GFCFFFromType1::GFCFFFromType1(FT_FaceRec_* face)
    : face_(face), isCID_(std::string_view(FT_Get_Font_Format(face)) != "Type 1") {}

std::unique_ptr<GFCFFFont> GFCFFFromType1::Convert(GFReport& report, bool toType2, bool check) {
    auto font = std::make_unique<GFCFFFont>();
    const GFReportTargetScope scope(report_, &report);
    report_.SetFont(font.get());
    const char* name = FT_Get_Postscript_Name(face_);
    font->GetNames().SetItems({GBuffer(name && *name ? name : "Unnamed")});
    if (!BuildTopDict(*font) || (toType2 && !ConvertCharStrings(*font, check))) return nullptr;
    return font;
}

int32_t GFCFFFromType1::GetSID(std::string_view text) {
    if (sids_.IsEmpty()) {
        for (int32_t sid = 0; sid < kGFCFFStandardStringCount; ++sid)
            sids_.Put(GBuffer::Borrow(GFCFFStandardStrings[sid]), sid);
    }
    const GBuffer key(text);
    if (const int32_t* known = sids_.Find(key)) return *known;
    const int32_t sid = kGFCFFStandardStringCount + strings_.GetCount();
    strings_.Append(key);
    sids_.Put(key, sid);
    return sid;
}

bool GFCFFFromType1::BuildTopDict(GFCFFFont& font) {
    GFCFFDict& top = AddDict(font.GetTopDicts());
    if (!(isCID_ ? FillCIDTopDict(top) : FillType1TopDict(top))) return false;
    AddFSType(top);
    if (kGFCFFStandardStringCount + strings_.GetCount() - 1 > kGFCFFMaxSID) return Refuse(top, kCharset);
    font.GetStrings().SetItems(strings_);
    return true;
}

bool GFCFFFromType1::ConvertCharStrings(GFCFFFont& font, bool check) {
    GFCFFCharStringToType2 converter(font);
    converter.SetWeightVector(ReadWeights(face_));
    return converter.Convert(report_, check);
}

bool GFCFFFromType1::FillType1TopDict(GFCFFDict& top) {
    const GFType1ClearText text = GFReadType1ClearText(GFBorrowFaceData(face_).GetView());
    GArray<double> box;
    for (FT_UInt i = 0; i < 4; ++i)
        box.Append(static_cast<double>(GetValue<FT_Fixed>(face_, PS_DICT_FONT_BBOX, i)) / kFixedOne);

    AddFontInfo(top);
    AddInteger(top, kPaintType, GetValue<FT_Byte>(face_, PS_DICT_PAINT_TYPE));
    // Printers keep glyphs by this number, and would show one instance for another.
    if (!FT_HAS_MULTIPLE_MASTERS(face_)) AddInteger(top, kUniqueID, GetValue<FT_Int>(face_, PS_DICT_UNIQUE_ID));
    AddInteger(top, kStrokeWidth, GToInt32(text.strokeWidth));
    return AddFontMatrix(top, ReadMatrix(face_, text.matrix)) && AddFontBBox(top, box) && AddEncoding(top) &&
           AddType1Glyphs(top) && AddType1Private(top);
}

bool GFCFFFromType1::AddEncoding(GFCFFDict& top) {
    switch (GetValue<T1_EncodingType>(face_, PS_DICT_ENCODING_TYPE)) {
        case T1_ENCODING_TYPE_NONE:
        case T1_ENCODING_TYPE_STANDARD:
            return true;
        case T1_ENCODING_TYPE_EXPERT:
            AddInteger(top, kEncoding, kGFCFFExpertEncoding);
            return true;
        case T1_ENCODING_TYPE_ARRAY:
            return BuildEncoding(top, FT_ENCODING_ADOBE_CUSTOM);
        case T1_ENCODING_TYPE_ISOLATIN1:
            return BuildEncoding(top, FT_ENCODING_ADOBE_LATIN_1);
    }
    return Refuse(top, kEncoding);
}

// Of the codes of one glyph, the lowest is kept.
bool GFCFFFromType1::BuildEncoding(GFCFFDict& top, uint32_t tag) {
    const GArray<int32_t> gids = ReadCharmap(face_, tag);
    if (gids.IsEmpty()) {
        report_.Error(kGFCFFEncodingMissing);
        return Refuse(top, kEncoding);
    }
    GHashMap<int32_t, GFCFFEncodedGlyph> glyphs;
    for (int32_t code = UINT8_MAX; code >= 0; --code) {
        if (gids[code] != 0) glyphs.Put(gids[code], {code, GetSID(GetGlyphName(face_, gids[code]).GetView())});
    }
    GBuffer bytes;
    if (!GFCFFWriteEncoding(glyphs, bytes)) report_.Warning(&top, kGFCFFEncodingCut);
    AddTable(top, kEncoding, std::move(bytes));
    return true;
}

bool GFCFFFromType1::AddType1Glyphs(GFCFFDict& top) {
    if (face_->num_glyphs > kGFCFFMaxItems) return Refuse(top, kCharStrings);
    GArray<GBuffer> programs;
    GArray<int32_t> sids;
    for (int32_t gid = 0; gid < face_->num_glyphs; ++gid) {
        programs.Append(FindBytes(face_, PS_DICT_CHAR_STRING, gid).value_or(GBuffer()));
        sids.Append(GetSID(GetGlyphName(face_, gid).GetView()));
    }
    if (!AddIndex(top, kCharStrings, programs)) return false;
    AddCharset(top, sids);
    return true;
}

bool GFCFFFromType1::AddType1Private(GFCFFDict& top) {
    GFCFFDict& values = AddPrivate(top);
    const GArray<GBuffer> subrs = ReadSubrs(face_);
    return AddPrivateValues(values, ReadHints(face_)) && (subrs.IsEmpty() || AddIndex(values, kSubrs, subrs));
}

bool GFCFFFromType1::FillCIDTopDict(GFCFFDict& top) {
    const GBuffer program = GFBorrowFaceData(face_);
    const GFCIDHeader header = GFReadCIDHeader(program.GetView());
    CIDData data(header);
    GArray<double> box;
    for (const FT_Pos side : {face_->bbox.xMin, face_->bbox.yMin, face_->bbox.xMax, face_->bbox.yMax})
        box.Append(static_cast<double>(side));

    if (!AddROS(top)) return false;
    AddFontInfo(top);
    AddString(top, kCIDFontName, header.fontName.c_str());
    if (!AddReal(top, kCIDFontVersion, header.fontVersion)) return false;
    AddInteger(top, kCIDFontType, header.fontType);
    return AddFontBBox(top, box) && AddNumbers(top, kXUID, header.xuid) && AddFDArray(top, header, data) &&
           AddCIDGlyphs(top, header, data);
}

bool GFCFFFromType1::AddROS(GFCFFDict& top) {
    const char* registry = nullptr;
    const char* ordering = nullptr;
    FT_Int supplement = 0;
    if (FT_Get_CID_Registry_Ordering_Supplement(face_, &registry, &ordering, &supplement)) return Refuse(top, kROS);
    const auto sid = [&](const char* text) -> double { return GetSID(text ? text : ""); };
    return AddNumbers(top, kROS, {sid(registry), sid(ordering), static_cast<double>(supplement)});
}

bool GFCFFFromType1::AddFDArray(GFCFFDict& top, const GFCIDHeader& header, CIDData& data) {
    if (header.dictCount < 1 || header.dictCount > kMaxCIDFontDicts) return Refuse(top, kFDArray);
    const GSharedObject<GFCFFDictIndex> fdArray = GMakeShared<GFCFFDictIndex>();
    top.AddOperator(kFDArray, fdArray, GFCFFOperandKind::Offset);
    for (const GFCIDHeader::Dict& source : header.dicts) {
        GFCFFDict& dict = AddDict(*fdArray);
        AddInteger(dict, kPaintType, source.paintType);
        if (!AddFontMatrix(dict, source.matrix)) return false;
        GFCFFDict& values = AddPrivate(dict);
        if (!AddPrivateValues(values, source.hints) || !AddCIDSubrs(values, source, data)) return false;
    }
    return true;
}

bool GFCFFFromType1::AddCIDSubrs(GFCFFDict& values, const GFCIDHeader::Dict& source, CIDData& data) {
    if (source.subrCount == 0) return true;
    if (source.subrCount > kGFCFFMaxItems) return Refuse(values, kSubrs);
    const int32_t size = source.sdBytes;
    if (!data.HasMap(source.subrMapOffset, source.subrCount, 0, size))
        return report_.Fail(&values, kGFCFFUnreadableCIDData);
    GArray<GBuffer> subrs;
    subrs.SetCount(source.subrCount);
    for (int32_t i = 0, at = source.subrMapOffset; i < source.subrCount; ++i, at += size) {
        if (!data.ReadCharString(data.Read(at, size), data.Read(at + size, size), source.lenIV, subrs[i])) {
            return report_.Fail(&values, kGFCFFUnreadableCIDData);
        }
    }
    return AddIndex(values, kSubrs, subrs);
}

// A CID without data becomes an empty glyph. One without a dictionary is left out, but for CID 0: the charset doesn't
// list the first glyph, so the next would take its place.
bool GFCFFFromType1::AddCIDGlyphs(GFCFFDict& top, const GFCIDHeader& header, CIDData& data) {
    if (header.cidCount < 1 || !data.HasMap(header.cidMapOffset, header.cidCount, header.fdBytes, header.gdBytes)) {
        return report_.Fail(&top, kGFCFFUnreadableCIDData);
    }
    const int32_t entrySize = header.fdBytes + header.gdBytes;
    GArray<int32_t> cids;
    GArray<GBuffer> programs;
    GBuffer fdSelect;
    fdSelect.AppendByte(0);  // the format with a byte for each glyph
    for (int32_t cid = 0, at = header.cidMapOffset; cid < header.cidCount; ++cid, at += entrySize) {
        const uint32_t fd = data.Read(at, header.fdBytes);
        const bool hasDict = fd < static_cast<uint32_t>(header.dicts.GetCount());
        if (!hasDict && cid > 0) continue;
        if (cid > UINT16_MAX) return Refuse(top, kCharset);
        const uint32_t start = data.Read(at + header.fdBytes, header.gdBytes);
        const uint32_t end = data.Read(at + entrySize + header.fdBytes, header.gdBytes);
        GBuffer program;
        if (hasDict && !data.ReadCharString(start, end, header.dicts[static_cast<int32_t>(fd)].lenIV, program)) {
            return report_.Fail(&top, kGFCFFUnreadableCIDData);
        }
        cids.Append(cid);
        fdSelect.AppendByte(program.IsEmpty() ? 0 : static_cast<uint8_t>(fd));
        if (program.IsEmpty()) program.AppendByte(GFCFFOp::kEndChar);
        programs.Append(std::move(program));
    }
    AddCharset(top, cids);
    if (!AddIndex(top, kCharStrings, programs)) return false;
    top.AddOperator(kFDSelect, GMakeShared<GFCFFData>(std::move(fdSelect)), GFCFFOperandKind::Offset);
    return true;
}

void GFCFFFromType1::AddFontInfo(GFCFFDict& top) {
    PS_FontInfoRec info = {};
    FT_Get_PS_Font_Info(face_, &info);
    AddString(top, kVersion, info.version);
    AddString(top, kNotice, info.notice);
    AddString(top, kFullName, info.full_name);
    AddString(top, kFamilyName, info.family_name);
    AddString(top, kWeight, info.weight);
    AddInteger(top, kIsFixedPitch, info.is_fixed_pitch);
    AddInteger(top, kItalicAngle, GToInt32(int64_t{info.italic_angle}));
    AddInteger(top, kUnderlinePosition, info.underline_position, -100);
    AddInteger(top, kUnderlineThickness, info.underline_thickness, 50);
    AddInteger(top, kCharstringType, 1, 2);
}

void GFCFFFromType1::AddFSType(GFCFFDict& top) {
    if (const int32_t flags = FT_Get_FSType_Flags(face_))
        AddString(top, kPostScript, ("/FSType " + GBuffer(flags) + " def").GetCString());
}

void GFCFFFromType1::AddString(GFCFFDict& dict, uint16_t code, const char* text) {
    if (text && *text) AddInteger(dict, code, GetSID(text), -1);
}

bool GFCFFFromType1::AddFontMatrix(GFCFFDict& dict, const GMatrix& m) {
    return m == kGFUsualFontMatrix || AddNumbers(dict, kFontMatrix, {m.a, m.b, m.c, m.d, m.e, m.f});
}

bool GFCFFFromType1::AddFontBBox(GFCFFDict& top, const GArray<double>& box) {
    return std::ranges::count(box, 0.0) == box.GetCount() || AddNumbers(top, kFontBBox, box);
}

bool GFCFFFromType1::AddPrivateValues(GFCFFDict& values, const GFType1Hints& hints) {
    const GFType1Hints usual;
    if (!AddDeltaArray(values, kBlueValues, hints.blueValues) ||
        !AddDeltaArray(values, kOtherBlues, hints.otherBlues) ||
        !AddDeltaArray(values, kFamilyBlues, hints.familyBlues) ||
        !AddDeltaArray(values, kFamilyOtherBlues, hints.familyOtherBlues) ||
        !AddReal(values, kBlueScale, hints.blueScale, usual.blueScale)) {
        return false;
    }
    AddInteger(values, kBlueShift, hints.blueShift, usual.blueShift);
    AddInteger(values, kBlueFuzz, hints.blueFuzz, usual.blueFuzz);
    AddInteger(values, kStdHW, hints.stdHW);
    AddInteger(values, kStdVW, hints.stdVW);
    if (!AddDeltaArray(values, kStemSnapH, hints.stemSnapH) || !AddDeltaArray(values, kStemSnapV, hints.stemSnapV))
        return false;
    AddInteger(values, kForceBold, hints.forceBold);
    AddInteger(values, kLanguageGroup, hints.languageGroup);
    return AddReal(values, kExpansionFactor, hints.expansionFactor, usual.expansionFactor);
}

// Whole numbers, each as the way from the one before.
bool GFCFFFromType1::AddDeltaArray(GFCFFDict& dict, uint16_t code, const GArray<double>& values) {
    GArray<double> deltas;
    double before = 0;
    for (const double value : values) {
        deltas.Append(std::trunc(value) - before);
        before = std::trunc(value);
    }
    return AddNumbers(dict, code, deltas);
}

// Compares as precisely as FreeType keeps such values.
bool GFCFFFromType1::AddReal(GFCFFDict& dict, uint16_t code, double value, double usual) {
    return std::trunc(value * kFixedOne) == std::trunc(usual * kFixedOne) || AddNumbers(dict, code, {value});
}

bool GFCFFFromType1::AddNumbers(GFCFFDict& dict, uint16_t code, const GArray<double>& numbers) {
    GBuffer bytes;
    for (const double number : numbers) {
        if (!GFCFFAppendReal(bytes, number)) return Refuse(dict, code);
    }
    if (!numbers.IsEmpty()) dict.AddOperator(code, GMakeShared<GFCFFData>(std::move(bytes)), GFCFFOperandKind::Inline);
    return true;
}

bool GFCFFFromType1::AddIndex(GFCFFDict& dict, uint16_t code, const GArray<GBuffer>& items) {
    if (items.GetCount() > kGFCFFMaxItems) return Refuse(dict, code);
    dict.AddOperator(code, GMakeShared<GFCFFIndex>(items),
                     code == kSubrs ? GFCFFOperandKind::LocalOffset : GFCFFOperandKind::Offset);
    return true;
}

bool GFCFFFromType1::Refuse(const GFCFFDict& dict, uint16_t code) {
    report_.Error(dict, code, kGFCFFNotConverted);
    return false;
}
