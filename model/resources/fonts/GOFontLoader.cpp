#include "model/resources/fonts/GOFontLoader.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "fonts/access/programs/GFFontMMType1.h"
#include "fonts/access/programs/GFGlyph.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/text/GString.h"
#include "model/resources/fonts/GOFontManager.h"
#include "model/resources/fonts/GOFontNames.h"
#include "model/resources/fonts/GOFontResource.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GAStream.h"
#include "pdf/objects/values/GAString.h"

namespace {

bool LoadEmbedded(const GADict& dict, const GString& name, GFFont& font) {
    const GADict descriptor = GOFontDescriptor(dict).dict;
    if (!descriptor.IsSet()) return false;
    for (const char* key : GOFontDescriptor::kProgramKeys) {
        try {
            const GAObject program = descriptor.Get(GNameKey(key));
            if (program.GetType() != GAType::Stream) continue;
            GOObjectFactory::Get()->LoadEmbeddedFontProgram(program.ToStream(), font, name);
            if (!font.IsEmpty()) return true;
        } catch (const GException& failure) {
            GPassOnUnlessDamage(failure);
            // A damaged program is as good as none.
        }
    }
    return false;
}

// One of the wanted kind, or else of any other: drawing doesn't care for the format.
bool FindInAnyFormat(const GString& name, GOFontKind wanted, bool tryAliases, GFFont& font) {
    const auto find = [&](GOFontKind kind) {
        return GOObjectFactory::Get()->FindInstalledFont(name, kind, font, 0, nullptr, tryAliases);
    };
    if (wanted == GOFontKind::Type0TrueType) wanted = GOFontKind::TrueType;
    if (find(wanted)) return true;
    constexpr GOFontKind kFormats[] = {GOFontKind::Type1, GOFontKind::TrueType, GOFontKind::Type0CFF};
    return std::ranges::any_of(kFormats, [&](GOFontKind kind) { return kind != wanted && find(kind); });
}

// The name has values where the font wants the names of axes. Axes without a value stay at their defaults.
bool FindInstance(GBuffer bytes, GFFont& font) {
    const std::vector<int32_t> values = GOTakeDesignValues(bytes);
    GString name;
    GOFontResource::DecodeFontName(bytes, name);
    GFParsedStream masters;
    if (!GOFontManager::Get()->GetParsedStreamManager().FindMMFont(name, masters)) return false;
    const std::vector<std::string> axes = GFFontMMType1(masters).GetAxisNames();
    GFDesignCoordinates coordinates;
    for (size_t i = 0; i < std::min(axes.size(), values.size()); ++i) coordinates[axes[i]] = values[i];
    return GOObjectFactory::Get()->FindInstalledFont(name, GOFontKind::MultipleMaster, font, 0, &coordinates);
}

bool Mentions(const std::string& name, std::initializer_list<const char*> words) {
    return std::any_of(words.begin(), words.end(),
                       [&](const char* word) { return name.find(word) != std::string::npos; });
}

// By the collection of characters that a composite font draws on.
bool IsEastAsian(const GADict& dict) {
    const GAObject info = dict.Get(GNameKey("CIDSystemInfo"));
    if (info.GetType() != GAType::Dict) return false;
    const GAObject ordering = info.ToDict().Get(GNameKey("Ordering"));
    if (ordering.GetType() != GAType::String) return false;
    const std::string name(ordering.ToString().GetBytes().GetView());
    return Mentions(name, {"Japan", "GB1", "CNS1", "Korea", "KR"});
}

// Many writers set the same flags for every font, so a name that everybody knows counts as well. Mere words don't:
// "Roman" often means upright, and "Monotype" is who made the font.
const char* ChooseStandardFont(const GADict& dict) {
    if (IsEastAsian(dict)) return "WenQuanYiMicroHei";
    const GBuffer given = GOGetFontName(dict, true);
    if (GOIsSymbolFont(given)) return "Symbol";
    if (GOIsDingbatsFont(given)) return "ZapfDingbats";
    std::string name(given.GetView());
    std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return std::tolower(c); });
    const GOFontDescriptor descriptor(dict);
    const bool isBold = descriptor.IsBold() || Mentions(name, {"bold", "black", "heavy"});
    const bool isItalic = descriptor.Has(GOFontDescriptor::kItalic) || Mentions(name, {"italic", "oblique"});
    const int32_t style = isBold + 2 * isItalic;
    const bool soundsFixed = Mentions(name, {"courier", "mono"}) && !Mentions(name, {"monotype"});
    if (descriptor.Has(GOFontDescriptor::kFixedPitch) || soundsFixed) {
        static constexpr const char* kFonts[] = {"Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique"};
        return kFonts[style];
    }
    if (descriptor.Has(GOFontDescriptor::kSerif) || Mentions(name, {"times", "garamond", "georgia"})) {
        static constexpr const char* kFonts[] = {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"};
        return kFonts[style];
    }
    static constexpr const char* kFonts[] = {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique",
                                             "Helvetica-BoldOblique"};
    return kFonts[style];
}

}  // namespace

GFGlyph GOFitGlyph(const GFGlyph& glyph, double width) {
    constexpr double kUnnoticed = 0.02, kNarrowest = 0.5, kWidest = 1.5;
    const double own = glyph.IsValid() ? glyph.GetAdvanceWidth() : 0;
    if (!(own > 0 && width > 0) || std::abs(width / own - 1) < kUnnoticed) return glyph;
    const double stretch = std::clamp(width / own, kNarrowest, kWidest);
    auto* const fitted = new GFGlyphImp;
    GFGlyph result(fitted);
    fitted->outline = glyph.GetOutline();
    fitted->outline.Transform({stretch, 0, 0, 1, 0, 0});
    fitted->box = glyph.GetBBox();
    fitted->box.x0 *= stretch;
    fitted->box.x1 *= stretch;
    fitted->advanceWidth = width;
    return result;
}

GOLoadedFont GOLoadFont(const GADict& dict, GOFontKind kind) {
    GOLoadedFont loaded;
    const GString name = GOGetFontNameText(dict, true);
    loaded.isEmbedded = LoadEmbedded(dict, name, loaded.font);
    if (loaded.isEmbedded) return loaded;
    if (kind == GOFontKind::MultipleMaster && FindInstance(GOGetFontName(dict, true), loaded.font)) return loaded;
    if (FindInAnyFormat(name, kind, false, loaded.font)) return loaded;
    loaded.isAlias =
        !GOFontResource::GetStandardFontAliasList(name).empty() && FindInAnyFormat(name, kind, true, loaded.font);
    if (!loaded.isAlias)
        loaded.isStandIn = FindInAnyFormat(ChooseStandardFont(dict), GOFontKind::Type1, true, loaded.font);
    return loaded;
}
