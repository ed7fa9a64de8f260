#include "fonts/access/programs/GFFontCFF.h"
#include "fonts/access/programs/GFFontTrueType.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "model/document/GOObjectFactory.h"
#include "model/resources/fonts/GOSimpleFontResourceImp.h"
#include "model/resources/fonts/GOType0FontResourceImp.h"
#include "model/resources/fonts/GOType3FontResource.h"

// The object factory's way to the font resource of a dictionary.

static GSharedObject<GOResource> MakeFontResource(const GADict& dict) {
    const GOFontKind kind = GOObjectFactory::Get()->GetFontKind(dict);
    switch (kind) {
        case GOFontKind::MultipleMaster:
            return GSharedObject<GOResource>(new GOMMFontResource(dict));
        case GOFontKind::Type3:
            return GSharedObject<GOResource>(new GOType3FontResource(dict));
        case GOFontKind::TrueType:
            return GSharedObject<GOResource>(new GOTrueTypeFontResource(dict));
        case GOFontKind::Type0CFF:
        case GOFontKind::Type0TrueType:
            return GSharedObject<GOResource>(new GOType0FontResourceImp(dict, kind));
        default:
            return GSharedObject<GOResource>(new GOType1FontResource(dict));
    }
}

GOFontResource* GOObjectFactory::GetFontResource(const GADict& dict) {
    return static_cast<GOFontResource*>(
        GetOrMakeResource(dict, GOType::FontResource, [&] { return MakeFontResource(dict); }));
}

GOResource* GOObjectFactory::GetFontAsResource(const GADict& dict) {
    return GetFontResource(dict);
}

bool GOFontResource::NeedsCompositeFont(const GFFont& font, bool allGlyphs, const GString& text, bool force) {
    constexpr int32_t kSimpleCodes = 256;
    if (force) return true;
    if (GFFontTrueType::IsCompatible(font)) {
        GBuffer bytes;
        return !text.IsEmpty() &&
               !text.EncodeFirstLossless(bytes, {GWinAnsiEncoding::GetGlobal(), GMacRomanEncoding::GetGlobal()});
    }
    return GFIsCIDFont(font) || (allGlyphs && GFFontCFF::IsCompatible(font) && font.GetGlyphCount() > kSimpleCodes);
}
