#include "fonts/access/programs/GFFontTrueType.h"

#include <algorithm>
#include <vector>

#include "fonts/access/programs/GFCharmapWalk.h"
#include "fonts/access/programs/GFFontPrograms.h"
#include "fonts/access/programs/GFVerticalSubstitutions.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/streams/GInStream.h"

namespace {

// The ids of character maps.
constexpr std::pair<int32_t, int32_t> kWindowsUnicode = {3, 1};
constexpr std::pair<int32_t, int32_t> kWindowsSymbol = {3, 0};
constexpr std::pair<int32_t, int32_t> kMacRoman = {1, 0};

bool HasEncoding(FT_Face face, FT_Encoding encoding) {
    for (FT_Int i = 0; i < face->num_charmaps; ++i) {
        if (face->charmaps[i]->encoding == encoding && GFIsInFont(face->charmaps[i])) return true;
    }
    return false;
}

// Calls visit() with each Unicode map as the current one, until it answers false.
template <class Visit>
void ForEachUnicodeMap(FT_Face face, Visit visit) {
    for (FT_Int i = 0; i < face->num_charmaps; ++i) {
        const FT_CharMap map = face->charmaps[i];
        if (map->encoding != FT_ENCODING_UNICODE || !GFIsInFont(map)) continue;
        if (GFSetCharmap(face, map) && !visit()) return;
    }
}

bool SelectLastCharmap(FT_Face face, std::pair<int32_t, int32_t> ids) {
    FT_CharMap last = nullptr;
    for (FT_Int i = 0; i < face->num_charmaps; ++i) {
        const FT_CharMap map = face->charmaps[i];
        if (map->platform_id == ids.first && map->encoding_id == ids.second) last = map;
    }
    return last && GFSetCharmap(face, last);
}

}  // namespace

// Glyphs may consist of others, which again consist of others: a font of 300 bytes can ask for years. The parts are
// therefore counted first. Most glyphs have none, and are loaded by that.
bool GFFontTrueTypeImp::LoadSlot(int32_t gid) {
    int32_t left = kMaxGlyphParts;
    if (!HasFewParts(gid, left)) return false;
    const bool isLoaded = left == kMaxGlyphParts && !FT_IS_TRICKY(face_);
    return isLoaded || GFFontImp::LoadSlot(gid);
}

bool GFFontTrueTypeImp::HasFewParts(int32_t gid, int32_t& left) {
    if (FT_Load_Glyph(face_.Get(), static_cast<FT_UInt>(gid), FT_LOAD_NO_RECURSE | FT_LOAD_NO_BITMAP)) return false;
    const FT_GlyphSlot slot = face_->glyph;
    if (slot->format != FT_GLYPH_FORMAT_COMPOSITE) return true;
    left -= static_cast<int32_t>(std::min<FT_UInt>(slot->num_subglyphs, kMaxGlyphParts + 1));
    if (left < 0) return false;
    std::vector<int32_t> parts;
    for (FT_UInt i = 0; i < slot->num_subglyphs; ++i) {
        FT_Int part = 0;
        FT_UInt flags = 0;
        FT_Int x = 0;
        FT_Int y = 0;
        FT_Matrix matrix;
        if (FT_Get_SubGlyph_Info(slot, i, &part, &flags, &x, &y, &matrix)) return false;
        parts.push_back(part);
    }
    return std::all_of(parts.begin(), parts.end(), [&](int32_t part) { return HasFewParts(part, left); });
}

// Counts the characters for which the Macintosh map has a glyph that no Unicode map has for them. Most fonts have none,
// which spares them the walk below.
int32_t GFFontTrueTypeImp::CountDisagreements() const {
    std::vector<std::pair<int32_t, int32_t>> open;
    if (!GFSelectCharmap(face_.Get(), kMacRoman.first, kMacRoman.second)) return 0;
    GFForEachMappedCode(face_.Get(), [&](uint32_t code, int32_t gid) {
        open.emplace_back(GFGetMacRomanUnicode(code), gid);
        return code < 255;
    });
    ForEachUnicodeMap(face_.Get(), [&] {
        std::erase_if(open, [&](const auto& pair) {
            return static_cast<int32_t>(FT_Get_Char_Index(face_.Get(), static_cast<FT_ULong>(pair.first))) ==
                   pair.second;
        });
        return !open.empty();
    });
    return static_cast<int32_t>(open.size());
}

// Counts, up to a limit, the glyphs for which the Macintosh map has a character that no Unicode map has for them,
// though these know the glyph.
int32_t GFFontTrueTypeImp::CountContradictions(const GFUnicodeMaps& macRoman, int32_t limit) {
    GHashMap<int32_t, int32_t> open;
    macRoman.ForEachGlyph([&](int32_t gid, int32_t unicode) {
        bool agrees = false;
        ForEachUnicodeMap(face_.Get(), [&] {
            agrees = static_cast<int32_t>(FT_Get_Char_Index(face_.Get(), static_cast<FT_ULong>(unicode))) == gid;
            return !agrees;
        });
        if (!agrees) open.Put(gid, unicode);
    });
    if (open.GetCount() <= limit) return 0;

    int32_t contradictions = 0;
    int32_t codesRead = 0;
    ForEachUnicodeMap(face_.Get(), [&] {
        GFForEachMappedCode(face_.Get(), [&](uint32_t, int32_t gid) {
            if (open.Remove(gid)) ++contradictions;
            return contradictions <= limit && ++codesRead < kMaxMappedCodes;
        });
        return contradictions <= limit && codesRead < kMaxMappedCodes;
    });
    return contradictions;
}

bool GFFontTrueTypeImp::IsMacRomanApart() {
    constexpr int32_t kToleratedContradictions = 25;
    if (isMacRomanApart_) return *isMacRomanApart_;
    bool hasUnicode = false;
    ForEachUnicodeMap(face_.Get(), [&] {
        FT_UInt gid = 0;
        FT_Get_First_Char(face_.Get(), &gid);
        hasUnicode = gid != 0;
        return !hasUnicode;
    });
    if (hasUnicode && CountDisagreements() <= kToleratedContradictions) {
        isMacRomanApart_ = false;
    } else if (hasUnicode) {
        GFUnicodeMaps macRoman;
        macRoman.AddCharmap(face_.Get(), kMacRoman.first, kMacRoman.second);
        isMacRomanApart_ = CountContradictions(macRoman, kToleratedContradictions) > kToleratedContradictions;
    } else {
        isMacRomanApart_ = HasEncoding(face_.Get(), FT_ENCODING_MS_SYMBOL);
    }
    return *isMacRomanApart_;
}

GFFontTrueTypeImp::Maps& GFFontTrueTypeImp::GetMaps() {
    if (maps_) return *maps_;
    FT_Face face = face_.Get();
    const bool isApart = IsMacRomanApart();
    maps_ = std::make_unique<Maps>();
    maps_->primary.AddCharmap(face, kWindowsUnicode.first, kWindowsUnicode.second);
    (isApart ? maps_->secondary : maps_->primary).AddCharmap(face, kMacRoman.first, kMacRoman.second);
    maps_->primary.AddGlyphNames(face);

    GVisitedSet<std::pair<int32_t, int32_t>> read;
    for (const auto& ids : {kWindowsUnicode, kWindowsSymbol, kMacRoman}) read.Add(ids);
    ForEachUnicodeMap(face, [&] {
        if (read.Add({face->charmap->platform_id, face->charmap->encoding_id})) maps_->primary.AddCharmap(face);
        return true;
    });
    // The one that FreeType made knows more names than AddGlyphNames, like "uni0411".
    if (!HasEncoding(face, FT_ENCODING_UNICODE) && FT_Select_Charmap(face, FT_ENCODING_UNICODE) == 0) {
        maps_->primary.AddCharmap(face);
    }
    return *maps_;
}

// A glyph for vertical writing that no map names stands for the character of the glyph that it replaces.
void GFFontTrueTypeImp::AddVerticalGlyphs(Maps& maps) {
    if (maps.knowVerticalGlyphs) return;
    maps.knowVerticalGlyphs = true;
    for (const auto& [gid, vertical] : GetVerticalGlyphs()) {
        maps.primary.CopyUnicode(gid, vertical);
        maps.secondary.CopyUnicode(gid, vertical);
    }
}

int32_t GFFontTrueTypeImp::GetGIDByUnicodeMap(const GCharCode& code, int32_t charmapKind) {
    if (code.GetLength() != 2 && code.GetLength() != 4) return -1;
    if (!maps_ && (charmapKind != 1 || !IsMacRomanApart()) &&
        GFSelectCharmap(face_.Get(), kWindowsUnicode.first, kWindowsUnicode.second)) {
        const int64_t gid = FT_Get_Char_Index(face_.Get(), code.GetValue());
        if (gid > 0 && gid < face_->num_glyphs) return static_cast<int32_t>(gid);
    }
    const Maps& maps = GetMaps();
    const GFUnicodeMaps& first = charmapKind == 1 ? maps.secondary : maps.primary;
    const GFUnicodeMaps& second = charmapKind == 1 ? maps.primary : maps.secondary;
    const int32_t gid = first.GetGID(code.GetValue());
    return gid >= 0 || charmapKind < 1 || charmapKind > 2 ? gid : second.GetGID(code.GetValue());
}

bool GFFontTrueTypeImp::GetUnicodeByMap(int32_t gid, int32_t charmapKind, GCharCode& code) {
    Maps& maps = GetMaps();
    AddVerticalGlyphs(maps);
    if (charmapKind == 1 && maps.secondary.GetUnicode(gid, code)) return true;
    return maps.primary.GetUnicode(gid, code) || (charmapKind == 2 && maps.secondary.GetUnicode(gid, code));
}

// In contrast to other fonts, what a name means comes before the names in the font: those are often wrong.
int32_t GFFontTrueTypeImp::GetGIDForGlyphName(const std::string& name, int32_t charmapKind) {
    const uint16_t unicode = GFGetUnicodeOfGlyphName(name);
    const int32_t gid = unicode ? GetGIDByUnicodeMap(GCharCode(unicode), charmapKind) : -1;
    return gid >= 0 ? gid : GetGIDByNameIndex(name);
}

bool GFFontTrueTypeImp::GetGlyphName(int32_t gid, int32_t charmapKind, std::string& name) {
    GCharCode code;
    GBuffer found;
    if (GetUnicodeByMap(gid, charmapKind, code) && GUnicodeEncoding::GetGlobal()->GlyphNameOfCode(code, found) &&
        !found.IsEmpty()) {
        name = found.GetView();
        return true;
    }
    return GetFreeTypeGlyphName(gid, name);
}

bool GFFontTrueTypeImp::GetBuiltInEncoding(GArray<int32_t>& gids) {
    if (!SelectLastCharmap(face_.Get(), kWindowsSymbol) && !SelectLastCharmap(face_.Get(), kMacRoman)) return false;
    GFFillCodeTableFromCharmap(face_.Get(), gids);
    return true;
}

int32_t GFFontTrueTypeImp::GetCharmapKind() const {
    FT_Face face = face_.Get();
    if (!HasEncoding(face, FT_ENCODING_APPLE_ROMAN) && !HasEncoding(face, FT_ENCODING_MS_SYMBOL)) return 0;
    return HasEncoding(face, FT_ENCODING_UNICODE) ? 1 : 2;
}

const GHashMap<int32_t, int32_t>& GFFontTrueTypeImp::GetVerticalGlyphs() {
    if (!verticalGlyphs_) {
        verticalGlyphs_.emplace();
        GFReadVerticalSubstitutions(GFReadSfntTable(*this, kGFTableGSUB), *verticalGlyphs_);
    }
    return *verticalGlyphs_;
}

int32_t GFFontTrueTypeImp::GetVerticalGID(int32_t gid) {
    const int32_t* vertical = GetVerticalGlyphs().Find(gid);
    return vertical && *vertical < GetGlyphCount() ? *vertical : gid;
}

void GFFontTrueTypeImp::GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) {
    stream = GFOpenBytes(GFReadStandaloneSfnt(*this));
    kind = GetKindId();
}

int32_t GFFontTrueType::GetVerticalGID(int32_t gid, int32_t writingMode) const {
    return writingMode == 1 ? GetImp().GetVerticalGID(gid) : gid;
}

bool GFFontTrueType::HasVerticalGlyphs(int32_t writingMode) const {
    return writingMode == 1 && GetImp().HasVerticalGlyphs();
}
