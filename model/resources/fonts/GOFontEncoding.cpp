#include "model/resources/fonts/GOFontEncoding.h"

#include "foundation/messages/GDataDamage.h"
#include "foundation/streams/GInStream.h"
#include "model/resources/fonts/GOFontManager.h"
#include "model/resources/fonts/GOFontNames.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// The name, or that of the dictionary's base; empty when there is none.
GBuffer GetBaseEncoding(const GADict& font) {
    GAObject encoding = font.Get(GNameKey("Encoding"));
    if (encoding.GetType() == GAType::Dict) encoding = encoding.ToDict().Get(GNameKey("BaseEncoding"));
    return encoding.GetType() == GAType::Name ? encoding.ToName().GetName() : GBuffer();
}

}  // namespace

// A number says to which code the first of the following names belongs.
GFDifferences GOReadDifferences(const GADict& font) {
    GFDifferences differences;
    const GAObject encoding = font.Get(GNameKey("Encoding"));
    if (encoding.GetType() != GAType::Dict) return differences;
    const GAObject list = encoding.ToDict().Get(GNameKey("Differences"));
    if (list.GetType() != GAType::Array) return differences;
    int32_t code = 0;
    GAObject element;
    for (GAArrayIterator i(list.ToArray()); i.Next(element);) {
        if (element.GetType() == GAType::Number) {
            code = element.ToNumber().GetInt();
        } else if (element.GetType() == GAType::Name) {
            if (code >= 0 && code < 256) differences.Put(static_cast<uint8_t>(code), element.ToName().GetName());
            if (code < 256) ++code;
        }
    }
    return differences;
}

bool GOIsSignFontMisencoded(const GADict& font) {
    const GBuffer name = GOGetFontName(font, true);
    return (GOIsSymbolFont(name) || GOIsDingbatsFont(name)) && GOIsNamedEncoding(GetBaseEncoding(font));
}

bool GOIsNamedEncoding(const GBuffer& name) {
    return name == "WinAnsiEncoding" || name == "MacRomanEncoding" || name == "MacExpertEncoding";
}

void GOBuildEncoding(const GADict& font, bool isTrueType, const GOLoadedFont& loaded, GFEncodingSimple& encoding) {
    const GOFontDescriptor descriptor(font);
    const GBuffer name = GOGetFontName(font, true);
    const bool hasOwnEncoding = GOIsSymbolFont(name) || GOIsDingbatsFont(name);
    GFSimpleFontDescription description;
    description.fontName = name;
    description.baseEncoding = GetBaseEncoding(font);
    description.differences = GOReadDifferences(font);
    description.isTrueType = isTrueType;
    description.isSymbolic = descriptor.dict.IsSet() ? descriptor.Has(GOFontDescriptor::kSymbolic) : hasOwnEncoding;
    description.isNonsymbolic = descriptor.Has(GOFontDescriptor::kNonsymbolic);
    description.isEmbedded = loaded.isEmbedded;
    if (loaded.font.IsEmpty()) {
        encoding.BuildFromBaseEncoding(description);
    } else {
        encoding.BuildFromFont(loaded.font, description);
    }
    if (hasOwnEncoding && !loaded.isEmbedded) {
        encoding.SetBaseEncoding(GOIsSymbolFont(name) ? "SymbolEncoding" : "ZapfDingbatsEncoding");
    }
    encoding.HideMissingGlyphs(!loaded.isEmbedded);
    encoding.SetToUnicode(GOGetToUnicode(font));
}

static void AddParent(GFCMapUnicode cmap) {
    std::string name;
    GFCMapUnicode parent;
    if (!cmap.GetUseCMapName(name)) return;
    if (GOFontManager::Get()->GetParsedStreamManager().FindUnicodeCMap(name.c_str(), parent)) cmap.UseCMap(parent);
}

// In place of a CMap some writers name "Identity-H": the codes are characters.
static GFCMapUnicode MakeIdentity() {
    const auto cmap = GMakeShared<GFCMapUnicodeImp>();
    cmap->AddRange(GCharCode(0, 2), GCharCode(0xFFFF, 2), GBuffer("\0\0", 2));
    return GFCMapUnicode(cmap.Get());
}

static GFCMapUnicode ReadToUnicode(const GADict& font) {
    try {
        const GAObject object = font.Get(GNameKey("ToUnicode"));
        if (object.GetType() == GAType::Name) return MakeIdentity();
        if (object.GetType() != GAType::Stream) return GFCMapUnicode();
        const GFCMapUnicode cmap(*object.ToStream().GetStream(true));
        AddParent(cmap);
        return cmap;
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
    }
    return GFCMapUnicode();
}

GFDeferred<GFCMapUnicode> GOGetToUnicode(const GADict& font) {
    return GFDeferred<GFCMapUnicode>([font] { return ReadToUnicode(font); });
}
