#include "model/resources/fonts/GOFontNames.h"

#include <initializer_list>
#include <string>

#include "fonts/access/finding/GFParsedStreamManager.h"

// Each line begins with a standard font. The others are those that documents name in its place without embedding them,
// and those that free systems have for it.
static constexpr std::initializer_list<std::initializer_list<const char*>> families = {
    {"Helvetica", "Arial", "ArialMT", "NimbusSans-Regular", "NimbusSanL-Regu", "LiberationSans"},
    {"Helvetica-Bold", "Arial-Bold", "Arial-BoldMT", "Arial,Bold", "NimbusSans-Bold", "NimbusSanL-Bold",
     "LiberationSans-Bold"},
    {"Helvetica-Oblique", "Arial-Italic", "Arial-ItalicMT", "Arial,Italic", "NimbusSans-Italic", "NimbusSanL-ReguItal",
     "LiberationSans-Italic"},
    {"Helvetica-BoldOblique", "Arial-BoldItalic", "Arial-BoldItalicMT", "Arial,BoldItalic", "NimbusSans-BoldItalic",
     "NimbusSanL-BoldItal", "LiberationSans-BoldItalic"},
    {"Times-Roman", "TimesNewRoman", "TimesNewRomanPS", "TimesNewRomanPSMT", "NimbusRoman-Regular",
     "NimbusRomNo9L-Regu", "LiberationSerif"},
    {"Times-Bold", "TimesNewRoman-Bold", "TimesNewRomanPS-Bold", "TimesNewRomanPS-BoldMT", "TimesNewRoman,Bold",
     "NimbusRoman-Bold", "NimbusRomNo9L-Medi", "LiberationSerif-Bold"},
    {"Times-Italic", "TimesNewRoman-Italic", "TimesNewRomanPS-Italic", "TimesNewRomanPS-ItalicMT",
     "TimesNewRoman,Italic", "NimbusRoman-Italic", "NimbusRomNo9L-ReguItal", "LiberationSerif-Italic"},
    {"Times-BoldItalic", "TimesNewRoman-BoldItalic", "TimesNewRomanPS-BoldItalic", "TimesNewRomanPS-BoldItalicMT",
     "TimesNewRoman,BoldItalic", "NimbusRoman-BoldItalic", "NimbusRomNo9L-MediItal", "LiberationSerif-BoldItalic"},
    {"Courier", "CourierNew", "CourierNewPSMT", "CourierStd", "NimbusMonoPS-Regular", "NimbusMonL-Regu",
     "LiberationMono"},
    {"Courier-Bold", "CourierNew-Bold", "CourierNewPS-BoldMT", "CourierNew,Bold", "CourierStd-Bold",
     "NimbusMonoPS-Bold", "NimbusMonL-Bold", "LiberationMono-Bold"},
    {"Courier-Oblique", "CourierNew-Italic", "CourierNewPS-ItalicMT", "CourierNew,Italic", "CourierStd-Oblique",
     "NimbusMonoPS-Italic", "NimbusMonL-ReguObli", "LiberationMono-Italic"},
    {"Courier-BoldOblique", "CourierNew-BoldItalic", "CourierNewPS-BoldItalicMT", "CourierNew,BoldItalic",
     "CourierStd-BoldOblique", "NimbusMonoPS-BoldItalic", "NimbusMonL-BoldObli", "LiberationMono-BoldItalic"},
    {"Symbol", "SymbolMT", "StandardSymbolsPS", "StandardSymL"},
    {"ZapfDingbats", "D050000L", "Dingbats"},
};

GString GODecodeFontName(const GBuffer& bytes) {
    GString name;
    GString::DecodeDetect(bytes, name);
    return name;
}

void GOStripSubsetPrefix(GBuffer& name) {
    constexpr int32_t kTagLength = 6;
    for (;;) {
        if (name.GetLength() <= kTagLength || name[kTagLength] != '+') return;
        for (int32_t i = 0; i < kTagLength; ++i) {
            if (name[i] < 'A' || name[i] > 'Z') return;
        }
        name.Erase(0, kTagLength + 1);
    }
}

bool GOIsStandardFont(const GString& name) {
    for (const auto& family : families) {
        if (name == GString(*family.begin())) return true;
    }
    return false;
}

static GString Normalize(GString name) {
    GFNormalizeFontName(name);
    return name;
}

std::vector<GString> GOGetFontAliases(const GString& name) {
    const GString wanted = Normalize(name);
    std::vector<GString> aliases;
    for (const auto& family : families) {
        bool isMember = false;
        for (const char* member : family) {
            if (Normalize(GString(member)) == wanted) {
                isMember = true;
            } else {
                aliases.push_back(GString(member));
            }
        }
        if (isMember) return aliases;
        aliases.clear();
    }
    return aliases;
}
