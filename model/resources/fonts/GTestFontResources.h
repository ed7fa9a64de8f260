#pragma once

#include <memory>
#include <string>

#include "fonts/access/GFTestFonts.h"
#include "fonts/access/finding/GFFileManager.h"
#include "fonts/access/programs/GFGlyph.h"
#include "foundation/encodings/GCharCode.h"
#include "model/document/GTestDocument.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOFontManager.h"
#include "model/resources/fonts/GOFontResource.h"

// What the tests of font resources share.

inline constexpr char kStandardFontsFolder[] = "/usr/share/fonts/type1/urw-base35";

inline void InstallFonts(const GPathName& folder) {
    auto files = std::make_unique<GFFileManager>();
    files->AddFolder(folder);
    GOFontManager::Get()->PushFileManager(std::move(files), false);
}

// Quicker than the whole folder. Helvetica comes as OpenType.
inline void InstallHelveticaAndSigns() {
    InstallFonts(GPathName("/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf"));
    for (const char* file : {"StandardSymbolsPS.t1", "D050000L.t1"}) {
        InstallFonts(GPathName(kStandardFontsFolder).Combine(file));
    }
}

// Three squares for "A" to "C", with that PostScript name.
inline GFTestFont MakeNamedFont(const std::string& name) {
    GFTestFont font;
    font.charmaps = {{3, 1, GFTestFont::MapFrom('A', {1, 2, 3})}};
    font.tables["name"] = Words({0, 1, 18, 1, 0, 0, 6, static_cast<int32_t>(name.size()), 0}) + name;
    return font;
}

inline std::string MakeStream(int number, const std::string& bytes, const std::string& entries = "") {
    std::string hex;
    for (unsigned char byte : bytes) {
        for (int digit : {byte >> 4, byte & 15}) hex += "0123456789ABCDEF"[digit];
    }
    return std::to_string(number) + " 0 obj << " + entries + " /Filter /ASCIIHexDecode /Length @ >> stream\n" + hex +
           ">\nendstream endobj\n";
}

// A font file of three squares, of 100, 200 and 300 units, for three characters.
inline std::string MakeFontFile(int number, int32_t firstCharacter = 'A', const std::string& entries = "") {
    GFTestFont font;
    font.charmaps = {{3, 1, GFTestFont::MapFrom(firstCharacter, {1, 2, 3})}};
    return MakeStream(number, font.Build(), entries);
}

// A page whose font F has these entries.
inline std::string MakePageWithFont(const std::string& entries, const std::string& objects = "") {
    return GMakePageText("", "/Font << /F 10 0 R >>", "10 0 obj << " + entries + " >> endobj\n" + objects);
}

inline GOFontResource& GetFont(GTestDocument& document, const char* name = "F") {
    return *document->GetPage(0)->GetResourceManager()->GetFont(name);
}

// The side of the square that a code shows; -1 for no glyph.
inline double SideOf(GOFontResource& font, const GCharCode& code) {
    GFGlyph glyph;
    return font.FillGlyph(code, glyph) ? glyph.GetBBox().x1 : -1;
}
inline double SideOf(GOFontResource& font, char code) {
    return SideOf(font, GCharCode(static_cast<uint8_t>(code)));
}
