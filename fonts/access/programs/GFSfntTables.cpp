#include "fonts/access/programs/GFSfntTables.h"

#include <freetype/freetype.h>
#include <freetype/ftsnames.h>
#include <freetype/tttables.h>

#include <algorithm>
#include <cctype>
#include <string>

#include "fonts/access/programs/GFUnicodeMaps.h"
#include "foundation/containers/GArray.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/text/GString.h"

namespace {

enum NameID { kNotice = 0, kFullName = 4, kPostScriptName = 6, kManufacturer = 8, kDesigner = 9, kCIDName = 20 };

void DecodeUnicode(const FT_SfntName& record, GString& text) {
    GBuffer units(record.string, static_cast<int32_t>(record.string_len & ~1u));
    GStringSwapBytes(units);
    text.AssignBuffer(units, GUnicodeEncoding::GetGlobal(), true);
}

void DecodeMacRoman(const FT_SfntName& record, GString& text) {
    GBuffer units;
    for (FT_UInt i = 0; i < record.string_len; ++i) {
        const int32_t unicode = GFGetMacRomanUnicode(record.string[i]);
        units.AppendUnit16(static_cast<uint16_t>(unicode ? unicode : GEncoding::GetSubstitutionCharacter()));
    }
    text.AssignBuffer(units, GUnicodeEncoding::GetGlobal(), true);
}

bool GFDecodeSfntName(const FT_SfntName& record, GString& text) {
    const uint32_t kind = uint32_t{record.platform_id} << 16 | record.encoding_id;
    switch (kind) {
        case 0x00003:  // Unicode
        case 0x00004:
        case 0x30001:  // Windows, Unicode
            DecodeUnicode(record, text);
            return true;
        case 0x10000:  // Macintosh, Roman
            DecodeMacRoman(record, text);
            return true;
        case 0x30002:  // Windows, Japanese
            text.AssignBytes(record.string, static_cast<int32_t>(record.string_len), GPlatformEncoding::GetShiftJIS(),
                             true);
            return true;
        default:
            return false;
    }
}

// Calls visit(id, text) for every name that can be read, until it answers false.
template <class Visit>
void ForEachName(FT_Face face, std::initializer_list<int32_t> wanted, Visit visit) {
    const FT_UInt count = FT_Get_Sfnt_Name_Count(face);
    for (FT_UInt i = 0; i < count; ++i) {
        FT_SfntName record = {};
        GString text;
        if (FT_Get_Sfnt_Name(face, i, &record)) continue;
        if (std::find(wanted.begin(), wanted.end(), record.name_id) == wanted.end()) continue;
        if (GFDecodeSfntName(record, text) && !visit(text)) return;
    }
}

bool FindName(FT_Face face, int32_t id, GString& name) {
    bool found = false;
    ForEachName(face, {id}, [&](const GString& text) {
        name = text;
        found = true;
        return false;
    });
    return found;
}

// The digits of a typeface's classification. The first says of what family the others speak.
enum Family : uint8_t { kText = 2, kHandwritten = 3, kDecorative = 4 };

const uint8_t* GetPanose(FT_Face face) {
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    return os2 ? os2->panose : nullptr;
}

const TT_PCLT* GetPCLT(FT_Face face) {
    return static_cast<const TT_PCLT*>(FT_Get_Sfnt_Table(face, FT_SFNT_PCLT));
}

bool IsWithin(int32_t value, int32_t first, int32_t last) {
    return value >= first && value <= last;
}

bool GetSerifByPanose(const uint8_t* panose, bool& isSerif) {
    const int32_t style = panose[0] == kDecorative ? panose[5] : panose[0] == kText ? panose[1] : 0;
    const int32_t last = panose[0] == kDecorative ? 16 : 15;
    if (!IsWithin(style, 2, last)) return false;
    isSerif = style <= 10;
    return true;
}

struct Vendor {
    std::string_view id;
    const char* name;
};
constexpr Vendor GFVendorNames[] = {
    {"2REB", "2Rebels"},
    {"ADBE", "Adobe"},
    {"ALTS", "Altsys"},
    {"APPL", "Apple"},
    {"BERT", "Berthold"},
    {"BITS", "Bitstream"},
    {"DAMA", "Dalton Maag"},
    {"DYNA", "DynaComware"},
    {"ELSE", "Elsner+Flake"},
    {"FONT", "Font Source"},
    {"FF  ", "FontFont"},
    {"GOOG", "Google"},
    {"HP  ", "Hewlett-Packard"},
    {"IBM ", "IBM"},
    {"ITC ", "ITC"},
    {"LINO", "Linotype"},
    {"MONO", "Monotype"},
    {"MS  ", "Microsoft"},
    {"PARA", "ParaType"},
    {"PFED", "FontForge"},
    {"RICO", "Ricoh"},
    {"SIL ", "SIL International"},
    {"TPTQ", "Typotheque"},
    {"URW ", "URW Type Foundry"},
    {"UKWN", "Unknown"},
    {"YOFI", "YOFI"},
};

}  // namespace

void GFAppendSfntNames(FT_Face face, GArray<GString>& names) {
    ForEachName(face, {kFullName, kPostScriptName, kCIDName}, [&](const GString& text) {
        names.AppendIfAbsent(text);
        return true;
    });
}

bool GFGetSfntNotice(FT_Face face, GString& notice) {
    return FindName(face, kNotice, notice);
}

bool GFGetSfntManufacturer(FT_Face face, GString& manufacturer) {
    return FindName(face, kManufacturer, manufacturer);
}

bool GFGetSfntDesigner(FT_Face face, GString& designer) {
    return FindName(face, kDesigner, designer);
}

bool GFGetSfntVendorName(FT_Face face, GString& vendor) {
    const auto* os2 = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (!os2) return false;
    std::string id(reinterpret_cast<const char*>(os2->achVendID), sizeof(os2->achVendID));
    for (char& c : id) c = c ? static_cast<char>(std::toupper(static_cast<unsigned char>(c))) : ' ';
    for (const Vendor& known : GFVendorNames) {
        if (known.id != id) continue;
        vendor.AssignCString(known.name, GWinAnsiEncoding::GetGlobal(), true);
        return true;
    }
    return false;
}

bool GFGetSfntSerif(FT_Face face, bool& isSerif) {
    const uint8_t* panose = GetPanose(face);
    if (panose && GetSerifByPanose(panose, isSerif)) return true;
    const TT_PCLT* pclt = GetPCLT(face);
    if (!pclt) return false;
    // The top bits overrule the finer style below them.
    const int32_t style = pclt->SerifStyle & 0xF;
    const int32_t kind = pclt->SerifStyle >> 6;
    const bool isDecided = kind == 1 || kind == 2;
    if (!isDecided && style > 12) return false;
    isSerif = isDecided ? kind == 2 : IsWithin(style, 2, 8);
    return true;
}

bool GFGetSfntScript(FT_Face face, bool& isScript) {
    const uint8_t* panose = GetPanose(face);
    if (panose && panose[0] == kHandwritten) {
        isScript = true;
        return true;
    }
    const TT_PCLT* pclt = GetPCLT(face);
    const int32_t style = pclt ? pclt->SerifStyle & 0xF : 0xF;
    if (style > 12) return false;
    isScript = style >= 9;
    return true;
}

bool GFGetSfntSmallCap(FT_Face face, bool& isSmallCap) {
    constexpr uint8_t kSmallCaps = 5;
    const uint8_t* panose = GetPanose(face);
    if (!panose || panose[0] != kDecorative || panose[9] != kSmallCaps) return false;
    isSmallCap = true;
    return true;
}

bool GFGetSfntItalicAngle(FT_Face face, double& degrees) {
    const auto* post = static_cast<const TT_Postscript*>(FT_Get_Sfnt_Table(face, FT_SFNT_POST));
    if (post) degrees = static_cast<double>(post->italicAngle) / 65536;
    return post != nullptr;
}
