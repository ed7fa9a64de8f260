#include "model/resources/fonts/GOFontNames.h"

#include <algorithm>
#include <cctype>
#include <charconv>
#include <initializer_list>
#include <string_view>

#include "fonts/access/finding/GFParsedStreamManager.h"
#include "foundation/containers/GArray.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/messages/GStringTables.h"
#include "model/resources/fonts/GOFontResource.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAName.h"

using Family = std::initializer_list<const char*>;

static constexpr Family kSymbolFonts = {"Symbol", "SymbolMT", "StandardSymbolsPS", "StandardSymL"};
static constexpr Family kDingbatsFonts = {"ZapfDingbats", "D050000L", "Dingbats"};

// Each line begins with a standard font. The others are those that documents name in its place without embedding them,
// and those that free systems have for it.
static constexpr std::initializer_list<Family> families = {
    {"Helvetica", "Arial", "ArialMT", "NimbusSans-Regular", "NimbusSanL-Regu", "LiberationSans"},
    {"Helvetica-Bold", "Arial-Bold", "Arial-BoldMT", "Arial,Bold", "NimbusSans-Bold", "NimbusSanL-Bold",
     "LiberationSans-Bold"},
    {"Helvetica-Oblique", "Arial-Italic", "Arial-ItalicMT", "Arial,Italic", "NimbusSans-Italic", "NimbusSanL-ReguItal",
     "LiberationSans-Italic"},
    {"Helvetica-BoldOblique", "Arial-BoldItalic", "Arial-BoldItalicMT", "Arial,BoldItalic", "NimbusSans-BoldItalic",
     "NimbusSanL-BoldItal", "LiberationSans-BoldItalic"},
    {"Times-Roman", "TimesNewRoman", "TimesNewRomanPS", "TimesNewRomanPSMT", "NimbusRoman-Regular",
     "NimbusRomNo9L-Regu", "LiberationSerif", "Times"},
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
    kSymbolFonts,
    kDingbatsFonts,
};

void GOFontResource::DecodeFontName(const GBuffer& bytes, GString& name) {
    GArray<GEncoding*> first = {GASCIIEncoding::GetGlobal()};
    GString language;
    GGetCurrentLanguage(language);
    if (language == "jaJA") first.Append(GPlatformEncoding::GetShiftJIS());
    first.Append(GPlatformEncoding::GetSystem());
    if (!GString::DecodeDetect(bytes, name, first)) GString::DecodeDetect(bytes, name);
}

void GOFontResource::StripSubsetPrefix(GBuffer& name) {
    constexpr int32_t kTagLength = 6;
    for (;;) {
        if (name.GetLength() <= kTagLength || name[kTagLength] != '+') return;
        for (int32_t i = 0; i < kTagLength; ++i) {
            if (name[i] < 'A' || name[i] > 'Z') return;
        }
        name.Erase(0, kTagLength + 1);
    }
}

bool GOFontResource::IsStandardFont(const GString& name) {
    for (const auto& family : families) {
        if (name == GString(*family.begin())) return true;
    }
    return false;
}

// As installed fonts are found.
static bool IsSameName(std::string_view a, std::string_view b) {
    const auto next = [](std::string_view& name) {
        while (!name.empty() && kIgnoredInFontNames.find(name[0]) != name.npos) name.remove_prefix(1);
        if (name.empty()) return -1;
        const int letter = std::tolower(static_cast<unsigned char>(name[0]));
        name.remove_prefix(1);
        return letter;
    };
    for (int letter; (letter = next(a)) == next(b);) {
        if (letter < 0) return true;
    }
    return false;
}

static bool IsIn(Family family, std::string_view name) {
    return std::ranges::any_of(family, [&](const char* member) { return IsSameName(member, name); });
}

std::vector<GString> GOFontResource::GetStandardFontAliasList(const GString& name) {
    const GBuffer wanted = name.EncodeToBuffer(GASCIIEncoding::GetGlobal());
    std::vector<GString> aliases;
    for (const Family family : families) {
        if (!IsIn(family, wanted.GetView())) continue;
        for (const char* member : family) {
            if (!IsSameName(member, wanted.GetView())) aliases.emplace_back(member);
        }
        break;
    }
    return aliases;
}

GBuffer GOGetFontName(const GADict& dict, bool withoutSubsetTag) {
    const GAObject value = dict.Get(GNameKey("BaseFont"));
    GBuffer name = value.GetType() == GAType::Name ? value.ToName().GetName() : GBuffer();
    if (withoutSubsetTag) GOFontResource::StripSubsetPrefix(name);
    return name;
}

GString GOGetFontNameText(const GADict& dict, bool withoutSubsetTag) {
    GString name;
    GOFontResource::DecodeFontName(GOGetFontName(dict, withoutSubsetTag), name);
    return name;
}

static std::string_view WithoutStyle(std::string_view name) {
    const size_t mark = name.find_last_of(",-");
    const bool hasStyle = mark != name.npos && IsIn({"Bold", "Italic", "BoldItalic", "Regular"}, name.substr(mark));
    return hasStyle ? name.substr(0, mark) : name;
}

bool GOIsSymbolFont(const GBuffer& name) {
    return IsIn(kSymbolFonts, WithoutStyle(name.GetView()));
}

bool GOIsDingbatsFont(const GBuffer& name) {
    return IsIn(kDingbatsFonts, WithoutStyle(name.GetView()));
}

// A value may have the letters of its style behind it: "Name_400RG_600NO".
std::vector<int32_t> GOTakeDesignValues(GBuffer& name) {
    std::vector<int32_t> values;
    std::string_view rest = name.GetView();
    if (rest.ends_with('_')) rest.remove_suffix(1);
    for (size_t mark; (mark = rest.rfind('_')) != rest.npos; rest = rest.substr(0, mark)) {
        int32_t value = 0;
        if (std::from_chars(rest.data() + mark + 1, rest.data() + rest.size(), value).ec != std::errc()) break;
        values.push_back(value);
    }
    std::ranges::reverse(values);
    name.SetLength(static_cast<int32_t>(rest.size()));
    return values;
}
