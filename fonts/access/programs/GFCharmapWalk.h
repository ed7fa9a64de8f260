#pragma once

#include <freetype/freetype.h>
#include <freetype/tttables.h>

#include <cstdint>

// Calls visit(code, gid) for the characters of the current character map, in ascending order, until it answers false.
// Maps may claim all 32-bit codes; Unicode ends before.
template <class Visit>
void GFForEachMappedCode(FT_Face face, Visit visit) {
    constexpr FT_ULong kLastCode = 0x10FFFF;
    FT_UInt gid = 0;
    for (FT_ULong code = FT_Get_First_Char(face, &gid); gid != 0 && code <= kLastCode;) {
        if (!visit(static_cast<uint32_t>(code), static_cast<int32_t>(gid))) return;
        const FT_ULong next = FT_Get_Next_Char(face, code, &gid);
        if (next <= code) return;
        code = next;
    }
}

// FreeType takes its time even when nothing changes.
inline bool GFSetCharmap(FT_Face face, FT_CharMap map) {
    return face->charmap == map || FT_Set_Charmap(face, map) == 0;
}
// For TrueType. Where a font has no Unicode map, FreeType makes one of the glyphs' names, and that has no format.
inline bool GFIsInFont(FT_CharMap map) {
    return FT_Get_CMap_Format(map) >= 0;
}
// Makes the first character map in a TrueType font the current one that has these ids and that FreeType accepts; false
// without one.
inline bool GFSelectCharmap(FT_Face face, int32_t platform, int32_t encoding) {
    for (FT_Int i = 0; i < face->num_charmaps; ++i) {
        const FT_CharMap map = face->charmaps[i];
        if (map->platform_id != platform || map->encoding_id != encoding || !GFIsInFont(map)) continue;
        if (GFSetCharmap(face, map)) return true;
    }
    return false;
}
