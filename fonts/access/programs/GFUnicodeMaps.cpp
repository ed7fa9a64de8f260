#include "fonts/access/programs/GFUnicodeMaps.h"

#include "fonts/access/programs/GFCharmapWalk.h"
#include "fonts/formats/encodings/GFEncodingBase.h"
#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GEncodingTables.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/memory/GBuffer.h"

namespace {

constexpr int32_t kOhm = 0x2126;
constexpr int32_t kOmega = 0x03A9;

bool IsPrivate(int32_t unicode) {
    return (unicode >= 0xE000 && unicode <= 0xF8FF) || (unicode >= 0xF0000 && unicode <= 0xFFFFD) ||
           (unicode >= 0x100000 && unicode <= 0x10FFFD);
}

// Which of two characters one glyph stands for.
bool IsPreferred(int32_t unicode, int32_t other) {
    if (unicode == kOhm && other == kOmega) return true;
    if (unicode == kOmega && other == kOhm) return false;
    if (IsPrivate(unicode) != IsPrivate(other)) return IsPrivate(other);
    return unicode < other;
}

}  // namespace

int32_t GFGetMacRomanUnicode(uint32_t code) {
    return code < 256 ? kMacRomanTTTable.unicodes[code] : 0;
}

uint16_t GFGetUnicodeOfGlyphName(const std::string& name) {
    return GUnicodeEncoding::FindUnicode(GBuffer::Borrow(name.data(), static_cast<int32_t>(name.size())));
}

GFUnicodeMaps::Mapped& GFUnicodeMaps::Map::operator[](int32_t key) {
    const size_t page = static_cast<size_t>(key) / kPageSize;
    if (page >= pages_.size()) pages_.resize(page + 1);
    if (!pages_[page]) pages_[page] = std::make_unique<std::array<Mapped, kPageSize>>();
    return (*pages_[page])[static_cast<size_t>(key) % kPageSize];
}

void GFUnicodeMaps::Add(int32_t unicode, int32_t gid) {
    if (static_cast<uint32_t>(gid) >= kMaxMappedCodes) return;
    Mapped& glyph = toGID_[unicode];
    if (glyph.value < 0 || (glyph.source == source_ && gid < glyph.value && gid > 0)) glyph = {gid, source_};
    Mapped& character = toUnicode_[gid];
    if (character.value < 0 || (character.source == source_ && IsPreferred(unicode, character.value))) {
        character = {unicode, source_};
    }
}

void GFUnicodeMaps::AddCharmap(FT_Face face) {
    if (!face->charmap) return;
    const bool isMacRoman = face->charmap->encoding == FT_ENCODING_APPLE_ROMAN;
    if (!isMacRoman && face->charmap->encoding != FT_ENCODING_UNICODE) return;
    ++source_;
    GFForEachMappedCode(face, [&](uint32_t code, int32_t gid) {
        const int32_t unicode = isMacRoman ? GFGetMacRomanUnicode(code) : static_cast<int32_t>(code);
        if (gid < face->num_glyphs && (unicode != 0 || !isMacRoman)) Add(unicode, gid);
        return ++codesRead_ < kMaxMappedCodes && (!isMacRoman || code < 255);
    });
}

void GFUnicodeMaps::AddCharmap(FT_Face face, int32_t platform, int32_t encoding) {
    if (GFSelectCharmap(face, platform, encoding)) AddCharmap(face);
}

void GFUnicodeMaps::AddGlyphNames(FT_Face face) {
    if (!FT_HAS_GLYPH_NAMES(face)) return;
    ++source_;
    std::string name;
    for (int32_t gid = static_cast<int32_t>(face->num_glyphs) - 1; gid >= 0; --gid) {
        if (GetUnicode(gid) >= 0 || !GFGetFreeTypeGlyphName(face, gid, name)) continue;
        if (const uint16_t unicode = GFGetUnicodeOfGlyphName(name)) Add(unicode, gid);
    }
}

bool GFUnicodeMaps::GetUnicode(int32_t gid, GCharCode& code) const {
    const int32_t unicode = GetUnicode(gid);
    if (unicode >= 0) code.SetValue(static_cast<uint32_t>(unicode), unicode < 0x10000 ? 2 : 4);
    return unicode >= 0;
}

void GFUnicodeMaps::CopyUnicode(int32_t gid, int32_t toGID) {
    if (GetUnicode(gid) >= 0 && GetUnicode(toGID) < 0) toUnicode_[toGID] = Mapped(toUnicode_[gid]);
}

bool GFGetFreeTypeGlyphName(FT_Face face, int32_t gid, std::string& name) {
    constexpr size_t kUsualSize = 100;
    if (!FT_HAS_GLYPH_NAMES(face)) return false;
    // FreeType cuts a name that is too long.
    for (size_t size = kUsualSize;; size *= 2) {
        std::string text(size, '\0');
        if (FT_Get_Glyph_Name(face, static_cast<FT_UInt>(gid), text.data(), static_cast<FT_UInt>(size))) return false;
        text.resize(std::strlen(text.c_str()));
        if (text.size() + 1 == size) continue;
        name = std::move(text);
        return true;
    }
}

void GFFillCodeTableFromCharmap(FT_Face face, GArray<int32_t>& gids) {
    constexpr int32_t kCodes = 256;
    gids.RemoveAll();
    gids.SetCount(kCodes);
    for (int32_t& gid : gids) gid = -1;
    int64_t page = -1;
    GFForEachMappedCode(face, [&](uint32_t code, int32_t gid) {
        if (page < 0) page = code / kCodes;
        if (code / kCodes != page) return false;
        if (gid < face->num_glyphs) gids[static_cast<int32_t>(code % kCodes)] = gid;
        return true;
    });
}
