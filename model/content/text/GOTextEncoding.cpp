#include <algorithm>

#include "fonts/formats/encodings/GFEncodingComposite.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/geometry/GGeometry.h"
#include "foundation/text/GString.h"
#include "model/content/text/GOTextBase.h"
#include "model/resources/fonts/GOFontResource.h"

// What texts do with the encodings of fonts: their characters, and the way from one font to another.
namespace {

// Null for a font without one. Counted, since using one font may make another let go of its encoding.
GSharedObject<GFEncoding> FindEncoding(GOFontResource* font) {
    try {
        return GSharedObject<GFEncoding>(font ? font->GetEncoding() : nullptr);
    } catch (const GException&) {
        return nullptr;
    }
}

bool ToUnicode(GFEncoding& encoding, const GBuffer& bytes, GBuffer& utf16) {
    return encoding.ToUnicode(bytes, utf16) == GEncoding::kExact;
}

// Whether other programs can read all of the text.
bool IsTold(GFEncoding& encoding, const GBuffer& bytes) {
    GArray<GCharCode> codes;
    encoding.SplitCodes(bytes, codes);
    return std::ranges::all_of(codes, [&](const GCharCode& code) { return encoding.IsCharacterTold(code); });
}

GSharedObject<GFEncoding> AllowMissingGlyphs(const GFEncoding& encoding) {
    GSharedObject<GFEncoding> lenient = encoding.Clone();
    lenient->AllowMissingGlyphs();
    return lenient;
}

// Why a run can't be written in another font.
GOTextBase::FontChange FindObstacle(GFEncoding& from, const GFEncoding& to, const GBuffer& run) {
    GBuffer utf16, codes;
    if (!ToUnicode(from, run, utf16)) return GOTextBase::kNotToUnicode;
    const GSharedObject<GFEncoding> lenient = AllowMissingGlyphs(to);
    const bool hasCodes = lenient->ConvertFrom(utf16, GUnicodeEncoding::GetGlobal(), codes) == GEncoding::kExact;
    return hasCodes ? GOTextBase::kMissingGlyphs : GOTextBase::kNotFromUnicode;
}

// What other programs can read in the old font, they must find in the new one. Where neither the PDF nor a program in
// it tells the characters, they are a guess.
GOTextBase::FontChange FindLoss(GOFontResource& font, GFEncoding& from, const GBuffer& run, GFEncoding& to,
                                const GBuffer& codes) {
    if (&from == &to) return GOTextBase::kFontChanged;
    if (!IsTold(from, run)) return font.IsEmbedded() ? GOTextBase::kFontChanged : GOTextBase::kNotToUnicode;
    return IsTold(to, codes) ? GOTextBase::kFontChanged : GOTextBase::kNotFromUnicode;
}

}  // namespace

void GOTextBase::GetText(GString& text) const {
    const GSharedObject<GFEncoding> encoding = FindEncoding(GetFont());
    const GBuffer bytes = GetAllBytes();
    GBuffer utf16;
    if (encoding && ToUnicode(*encoding, bytes, utf16)) text.AssignBuffer(bytes, encoding.Get(), true);
}

bool GOTextBase::CheckCompositeText() const {
    GOFontResource* font = GetFont();
    if (!font || font->GetFontType() != GOFontType::Type0) return false;
    const GSharedObject<GFEncoding> held = FindEncoding(font);
    auto* encoding = static_cast<GFEncodingComposite*>(held.Get());
    if (!encoding || !encoding->HasToUnicode()) return false;
    const std::string& cmap = encoding->GetCMapRef().GetName();
    if (cmap != "Identity-H" && cmap != "Identity-V") return false;
    if (encoding->IsIdentityCollection()) return false;

    const GSharedObject<GFEncoding> byCollection = encoding->Clone();
    byCollection->ClearToUnicode();
    const GBuffer bytes = GetAllBytes();
    GBuffer said, meant;
    encoding->ToUnicode(bytes, said);
    byCollection->ToUnicode(bytes, meant);
    return !(said == meant);
}

// The text stays as it is unless every run can be written in the new font, and with strictWidth, unless it stays as
// wide.
bool GOTextBase::ChangeFontEx(GOFontResource* font, bool allowMissing, bool strictWidth, int32_t& status) {
    constexpr double kWidthTolerance = 5;
    status = kFontChanged;
    const GSharedObject<GFEncoding> from = FindEncoding(GetFont());
    GSharedObject<GFEncoding> to = FindEncoding(font);
    if (!from || !to) {
        status = from ? kNotFromUnicode : kNotToUnicode;
        return false;
    }
    if (allowMissing && from != to) to = AllowMissingGlyphs(*to);
    GArray<GBuffer> newRuns;
    for (int32_t i = 0; i < GetRunCount(); ++i) {
        GBuffer codes;
        if (to->ConvertFrom(GetRun(i), from.Get(), codes) != GEncoding::kExact) {
            status = FindObstacle(*from, *to, GetRun(i));
            return false;
        }
        status = FindLoss(*GetFont(), *from, GetRun(i), *to, codes);
        if (status == kFontChanged && !allowMissing && font->LacksGlyphs(codes)) status = kMissingGlyphs;
        if (status != kFontChanged) return false;
        newRuns.Append(std::move(codes));
    }

    const auto getWidth = [this] {
        GRect bounds;
        GOTextBase::GetBounds(bounds, kContentSpace);
        return bounds.GetWidth();
    };
    const auto replace = [this](GOFontResource* newFont, const GArray<GBuffer>& runs) {
        SetFont(newFont);
        for (int32_t i = 0; i < runs.GetCount(); ++i) SetRun(i, runs[i]);
    };
    const double width = getWidth();
    const GSharedObject<GOFontResource> oldFont(GetFont());
    GArray<GBuffer> oldRuns;
    for (int32_t i = 0; i < GetRunCount(); ++i) oldRuns.Append(GetRun(i));
    replace(font, newRuns);
    if (GIsClose(width, getWidth(), kWidthTolerance, GDefaultToleranceIsRelative)) return true;
    status = kWidthChanged;
    if (strictWidth) replace(oldFont.Get(), oldRuns);
    return !strictWidth;
}
