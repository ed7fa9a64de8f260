#include "model/resources/fonts/GOFontLoader.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "fonts/access/programs/GFGlyph.h"
#include "foundation/GGuards.h"
#include "foundation/text/GString.h"
#include "model/resources/fonts/GOFontManager.h"
#include "model/resources/fonts/GOFontNames.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GAStream.h"
#include "pdf/objects/values/GAString.h"

namespace {

bool LoadEmbedded(const GADict& dict, const GString& name, GFFont& font) {
    const GADict descriptor = GOFontDescriptor(dict).dict;
    if (!descriptor.IsSet()) return false;
    for (const char* key : {"FontFile", "FontFile2", "FontFile3"}) {
        try {
            const GAObject program = descriptor.Get(GNameKey(key));
            if (program.GetType() != GAType::Stream) continue;
            GOObjectFactory::Get()->LoadEmbeddedFontProgram(program.ToStream(), font, name);
            if (!font.IsEmpty()) return true;
        } catch (const GException&) {
            // A damaged program is as good as none, unless the work of the whole run is used up.
            if (GWorkBudget::IsSpent()) throw;
        }
    }
    return false;
}

bool FindByName(const GString& name, GFFont& font) {
    GFParsedStream found;
    if (!GOFontManager::Get()->GetParsedStreamManager().Find(name, GFKinds::Get().font, found, true)) return false;
    if (GFFont::IsCompatible(found)) font = GFFont(found);
    return !font.IsEmpty();
}

// In whatever format.
bool FindInstalled(const GString& name, GFFont& font) {
    if (FindByName(name, font)) return true;
    const std::vector<GString> aliases = GOGetFontAliases(name);
    return std::any_of(aliases.begin(), aliases.end(), [&](const GString& alias) { return FindByName(alias, font); });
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

const char* ChooseStandardFont(const GADict& dict) {
    if (IsEastAsian(dict)) return "WenQuanYiMicroHei";
    std::string name(GOGetFontName(dict, true).GetView());
    std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) { return std::tolower(c); });
    const GOFontDescriptor descriptor(dict);
    const bool isBold = descriptor.IsBold() || Mentions(name, {"bold", "black", "heavy"});
    const bool isItalic = descriptor.Has(GOFontDescriptor::kItalic) || Mentions(name, {"italic", "oblique"});
    const int32_t style = isBold + 2 * isItalic;
    if (descriptor.Has(GOFontDescriptor::kFixedPitch) || Mentions(name, {"courier", "mono"})) {
        static constexpr const char* kFonts[] = {"Courier", "Courier-Bold", "Courier-Oblique", "Courier-BoldOblique"};
        return kFonts[style];
    }
    if (descriptor.Has(GOFontDescriptor::kSerif) || Mentions(name, {"times", "roman", "garamond", "georgia"})) {
        static constexpr const char* kFonts[] = {"Times-Roman", "Times-Bold", "Times-Italic", "Times-BoldItalic"};
        return kFonts[style];
    }
    static constexpr const char* kFonts[] = {"Helvetica", "Helvetica-Bold", "Helvetica-Oblique",
                                             "Helvetica-BoldOblique"};
    return kFonts[style];
}

}  // namespace

GBuffer GOGetFontName(const GADict& dict, bool withoutSubsetTag) {
    const GAObject value = dict.Get(GNameKey("BaseFont"));
    GBuffer name = value.GetType() == GAType::Name ? value.ToName().GetName() : GBuffer();
    if (withoutSubsetTag) GOStripSubsetPrefix(name);
    return name;
}

bool GOIsSymbolFont(const GBuffer& name) {
    return name == "Symbol";
}
bool GOIsDingbatsFont(const GBuffer& name) {
    return name == "ZapfDingbats";
}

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
    const GString name = GODecodeFontName(GOGetFontName(dict, true));
    loaded.isEmbedded = LoadEmbedded(dict, name, loaded.font);
    if (loaded.isEmbedded || (!name.IsEmpty() && FindInstalled(name, loaded.font))) return loaded;
    if (kind == GOFontKind::MultipleMaster && GOObjectFactory::Get()->FindInstalledFont(name, kind, loaded.font)) {
        return loaded;
    }
    loaded.isStandIn = FindInstalled(ChooseStandardFont(dict), loaded.font);
    return loaded;
}
