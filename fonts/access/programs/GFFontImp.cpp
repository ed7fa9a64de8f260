#include "fonts/access/programs/GFFontImp.h"

#include <freetype/freetype.h>
#include <freetype/ftcid.h>
#include <freetype/t1tables.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <utility>

#include "fonts/access/programs/GFCharmapWalk.h"
#include "fonts/access/programs/GFFontPrograms.h"
#include "foundation/GGuards.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/geometry/GGeometry.h"
#include "foundation/streams/GInStream.h"

namespace {

constexpr int32_t kAnyCharmap = 2;  // for callers that don't choose

// Some damaged or foreign fonts have no units, which means the usual 1000.
double GetScale(FT_Face face) {
    constexpr double kGlyphSpace = 1000;
    return face->units_per_EM > 0 ? kGlyphSpace / face->units_per_EM : 1;
}

// The distance of the two longest upright edges; negative when there are less.
double MeasureStem(const GPathData& outline) {
    constexpr double kUpright = 0.001;
    struct Edge {
        double x = 0;
        double length = 0;
    };
    Edge longest;
    Edge second;
    GPoint current;
    outline.GetFirstPoint(current);
    for (GPathDataIterator i(outline); i.Next();) {
        const GPoint previous = current;
        switch (i.GetOpcode()) {
            case GPathOpcode::MoveTo:
            case GPathOpcode::LineTo:
                current = i.GetPoint();
                break;
            case GPathOpcode::CurveTo:
                current = i.GetPoint3();
                break;
            case GPathOpcode::CurveTo5:
            case GPathOpcode::CurveTo6:
                current = i.GetPoint2();
                break;
            default:
                break;
        }
        if (i.GetOpcode() != GPathOpcode::LineTo) continue;
        if (!GIsClose(current.x, previous.x, kUpright, GDefaultToleranceIsRelative)) continue;
        const Edge edge = {current.x, std::fabs(current.y - previous.y)};
        if (edge.length >= longest.length) {
            second = std::exchange(longest, edge);
        } else if (edge.length > second.length) {
            second = edge;
        }
    }
    return second.length > 0 ? std::fabs(longest.x - second.x) : -1;
}

}  // namespace

GFFontImp::GFFontImp(GFFace face) : face_(std::move(face)), scale_(GetScale(face_.Get())) {
    constexpr FT_UInt kLargestSize = 1000;
    if (!FT_IS_TRICKY(face_)) return;
    const FT_UInt size = std::clamp<FT_UInt>(face_->units_per_EM, 1, kLargestSize);
    isSized_ = FT_Set_Pixel_Sizes(face_.Get(), size, size) == 0;
}

int32_t GFFontImp::GetGlyphCount() const {
    return static_cast<int32_t>(face_->num_glyphs);
}

GFGlyph GFFontImp::GetGlyph(int32_t gid) {
    if (isRestricted_ && unlocks_ == 0) throw GFException(kGFGlyphAccessNotAllowed);
    if (const GFGlyph* glyph = glyphs_.Find(gid)) return *glyph;
    if (gid < 0 || gid >= GetGlyphCount()) throw GFException(kGFGlyphNotFound);

    GFGlyph glyph;
    if (GSharedObject<GFGlyphImp> loaded = LoadGlyph(gid)) {
        glyph = GFGlyph(loaded.Get());
    } else {
        glyph = gid == 0 ? GFGlyph(new GFGlyphImp) : GetGlyph(0);
    }
    glyphs_.Put(gid, glyph);
    return glyph;
}

// Null when FreeType can't. A glyph takes some microseconds, but a small program of thousands of steps can keep
// FreeType busy for a tenth of a second, and a font has room for thousands of such glyphs.
GSharedObject<GFGlyphImp> GFFontImp::LoadGlyph(int32_t gid) {
    using Clock = std::chrono::steady_clock;
    constexpr std::chrono::milliseconds kSlow(5);
    constexpr int64_t kOperationsPerMicrosecond = 10;
    const Clock::time_point start = Clock::now();
    const bool isLoaded = LoadSlot(gid);
    const Clock::duration taken = Clock::now() - start;
    if (taken > kSlow) {
        const auto microseconds = std::chrono::duration_cast<std::chrono::microseconds>(taken).count();
        GWorkBudget::SpendOperations(microseconds * kOperationsPerMicrosecond);
    }
    return isLoaded ? GMakeShared<GFGlyphImp>(face_.Get(), isSized_, scale_) : GSharedObject<GFGlyphImp>();
}

bool GFFontImp::LoadSlot(int32_t gid) {
    const FT_Int32 flags = isSized_ ? FT_LOAD_NO_BITMAP : FT_LOAD_NO_BITMAP | FT_LOAD_NO_SCALE;
    return FT_Load_Glyph(face_.Get(), static_cast<FT_UInt>(gid), flags) == 0 && face_->glyph;
}

bool GFFontImp::GetGlyphByName(const std::string& name, int32_t charmapKind, GFGlyph& glyph) {
    const int32_t gid = GetGIDForGlyphName(name, charmapKind);
    if (gid >= 0) glyph = GetGlyph(gid);
    return gid >= 0;
}

int32_t GFFontImp::GetGIDForUnicode(const GCharCode& code, int32_t charmapKind) {
    const int32_t gid = GetGIDByUnicodeMap(code, charmapKind);
    GBuffer name;
    if (gid >= 0 || !GUnicodeEncoding::GetGlobal()->GlyphNameOfCode(code, name)) return gid;
    return GetGIDByNameIndex(name.GetCString());
}

int32_t GFFontImp::GetGIDForGlyphName(const std::string& name, int32_t charmapKind) {
    const int32_t gid = GetGIDByNameIndex(name);
    if (gid >= 0) return gid;
    const uint16_t unicode = GFGetUnicodeOfGlyphName(name);
    return unicode ? GetGIDByUnicodeMap(GCharCode(unicode), charmapKind) : gid;
}

bool GFFontImp::GetUnicode(int32_t gid, int32_t charmapKind, GCharCode& code) {
    if (GetUnicodeByMap(gid, charmapKind, code)) return true;
    std::string name;
    const uint16_t unicode = GetFreeTypeGlyphName(gid, name) ? GFGetUnicodeOfGlyphName(name) : 0;
    if (unicode) code.SetUnicode(unicode);
    return unicode != 0;
}

bool GFFontImp::GetGlyphName(int32_t gid, int32_t charmapKind, std::string& name) {
    if (GetFreeTypeGlyphName(gid, name)) return true;
    GCharCode code;
    GBuffer found;
    if (!GetUnicodeByMap(gid, charmapKind, code)) return false;
    if (!GUnicodeEncoding::GetGlobal()->GlyphNameOfCode(code, found) || found.IsEmpty()) return false;
    name = found.GetView();
    return true;
}

bool GFFontImp::GetBuiltInEncoding(GArray<int32_t>& gids) {
    for (const FT_Encoding encoding :
         {FT_ENCODING_ADOBE_CUSTOM, FT_ENCODING_ADOBE_STANDARD, FT_ENCODING_ADOBE_LATIN_1, FT_ENCODING_ADOBE_EXPERT}) {
        if (FT_Select_Charmap(face_.Get(), encoding)) continue;
        GFFillCodeTableFromCharmap(face_.Get(), gids);
        return true;
    }
    return false;
}

bool GFFontImp::HasGlyphName(const std::string& name) {
    return GetGIDByNameIndex(name) >= 0;
}

// FreeType numbers the glyphs of most fonts for CIDs by their CIDs.
bool GFFontImp::GetGIDForCID(int32_t cid, int32_t& gid) {
    gid = cid;
    return cid >= 0 && cid < GetGlyphCount();
}

bool GFFontImp::GetCIDForGID(int32_t gid, int32_t& cid) {
    return GetGIDForCID(gid, cid);
}

// The first Unicode map that has the character decides.
int32_t GFFontImp::GetGIDByUnicodeMap(const GCharCode& code, int32_t) {
    if (code.GetLength() != 2 && code.GetLength() != 4) return -1;
    for (FT_Int i = 0; i < face_->num_charmaps; ++i) {
        const FT_CharMap map = face_->charmaps[i];
        if (map->encoding != FT_ENCODING_UNICODE || !GFSetCharmap(face_.Get(), map)) continue;
        const int64_t gid = FT_Get_Char_Index(face_.Get(), code.GetValue());
        if (gid > 0 && gid < face_->num_glyphs) return static_cast<int32_t>(gid);
    }
    return -1;
}

bool GFFontImp::GetUnicodeByMap(int32_t gid, int32_t, GCharCode& code) {
    if (!maps_) {
        maps_ = std::make_unique<GFUnicodeMaps>();
        for (FT_Int i = 0; i < face_->num_charmaps; ++i) {
            const FT_CharMap map = face_->charmaps[i];
            if (map->encoding == FT_ENCODING_UNICODE && GFSetCharmap(face_.Get(), map)) {
                maps_->AddCharmap(face_.Get());
            }
        }
    }
    return maps_->GetUnicode(gid, code);
}

int32_t GFFontImp::GetGIDByNameIndex(const std::string& name) {
    if (const FT_UInt gid = FT_Get_Name_Index(face_.Get(), const_cast<char*>(name.c_str())))
        return static_cast<int32_t>(gid);
    // 0 is the answer for every unknown name.
    std::string first;
    return GetGlyphCount() > 0 && GetFreeTypeGlyphName(0, first) && first == name ? 0 : -1;
}

bool GFFontImp::GetFreeTypeGlyphName(int32_t gid, std::string& name) const {
    if (gid < 0 || gid >= GetGlyphCount()) throw GFException(kGFGlyphNotFound);
    return GFGetFreeTypeGlyphName(face_.Get(), gid, name);
}

void GFFontImp::GetNames(GArray<GString>& names) {
    names.RemoveAll();
    std::string name;
    GetPostScriptName(name);
    if (!name.empty()) names.Append(GString(name.c_str()));
}

void GFFontImp::GetPostScriptName(std::string& name) const {
    const char* text = FT_Get_Postscript_Name(face_.Get());
    name = text ? text : "";
}

bool GFFontImp::GetFamilyName(std::string& name) const {
    if (face_->family_name) name = face_->family_name;
    return face_->family_name && *face_->family_name;
}

bool GFFontImp::GetStyleName(std::string& name) const {
    if (face_->style_name) name = face_->style_name;
    return face_->style_name && *face_->style_name;
}

bool GFFontImp::GetNotice(GString& notice) const {
    PS_FontInfoRec info = {};
    if (FT_Get_PS_Font_Info(face_.Get(), &info) || !info.notice || !*info.notice) return false;
    notice.AssignCString(info.notice, GWinAnsiEncoding::GetGlobal(), true);
    return true;
}

double GFFontImp::GetAscent() const {
    return face_->ascender * scale_;
}

double GFFontImp::GetDescent() const {
    return face_->descender * scale_;
}

double GFFontImp::GetLineHeight() const {
    return face_->height * scale_;
}

double GFFontImp::GetMaxWidth() {
    if (face_->max_advance_width != 0) return face_->max_advance_width * scale_;
    // The restriction is about handing glyphs out.
    struct Unlock {
        GFFontImp& font;
        ~Unlock() { font.RemoveGlyphAccessUnlock(); }
    } unlock{*this};
    AddGlyphAccessUnlock();
    double widest = 0;
    for (int32_t gid = 0; gid < GetGlyphCount(); ++gid) widest = std::max(widest, GetGlyph(gid).GetAdvanceWidth());
    return widest;
}

void GFFontImp::GetBBox(GRect& box) const {
    const FT_BBox& bounds = face_->bbox;
    box = {static_cast<double>(bounds.xMin) * scale_, static_cast<double>(bounds.yMin) * scale_,
           static_cast<double>(bounds.xMax) * scale_, static_cast<double>(bounds.yMax) * scale_};
}

double GFFontImp::GetStemV() {
    constexpr double kUsualStem = 100;
    GFGlyph letter;
    if (!GetGlyphByName("I", kAnyCharmap, letter) || letter.GetOutline().IsEmpty()) return kUsualStem;
    const double stem = MeasureStem(letter.GetOutline());
    return stem >= 0 ? stem : letter.GetBBox().GetWidth();
}

bool GFFontImp::IsItalic() const {
    return face_->style_flags & FT_STYLE_FLAG_ITALIC;
}

bool GFFontImp::IsFixedPitch() const {
    return FT_IS_FIXED_WIDTH(face_);
}

bool GFFontImp::GetFSType(int32_t& flags) const {
    flags = FT_Get_FSType_Flags(face_.Get());
    return flags != 0;
}

bool GFFontImp::IsEmbeddingAllowed(int32_t use) const {
    int32_t flags = 0;
    return !GetFSType(flags) || GFIsEmbeddingAllowed(flags, static_cast<uint32_t>(use));
}

void GFFontImp::GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) {
    stream = GFOpenBytes(GFReadFaceData(*this));
    kind = GetKindId();
}

bool GFFontImp::GetFreeTypeCollection(std::string& registry, std::string& ordering, int32_t& supplement) const {
    const char* registryText = nullptr;
    const char* orderingText = nullptr;
    FT_Int number = 0;
    if (FT_Get_CID_Registry_Ordering_Supplement(face_.Get(), &registryText, &orderingText, &number)) return false;
    registry = registryText ? registryText : "";
    ordering = orderingText ? orderingText : "";
    supplement = number;
    return true;
}

bool GFIsEmbeddingAllowed(int32_t fsType, uint32_t use) {
    constexpr int32_t kRestricted = 0x2;
    constexpr int32_t kPreviewAndPrint = 0x4;
    constexpr int32_t kEditable = 0x8;
    constexpr int32_t kNoSubsetting = 0x100;
    constexpr int32_t kBitmapOnly = 0x200;
    constexpr int32_t kRefused[] = {
        0,
        kRestricted | kBitmapOnly,
        kRestricted | kBitmapOnly | kPreviewAndPrint,
        kRestricted | kBitmapOnly | kNoSubsetting,
        kRestricted | kBitmapOnly | kPreviewAndPrint | kNoSubsetting,
    };
    if (use >= std::size(kRefused)) return true;
    // Of several permissions the widest holds; "restricted" counts only alone.
    if (fsType != kRestricted) fsType &= ~kRestricted;
    if (fsType & kEditable) fsType &= ~kPreviewAndPrint;
    return !(fsType & kRefused[use]);
}
