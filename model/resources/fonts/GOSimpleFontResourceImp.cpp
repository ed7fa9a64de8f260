#include "model/resources/fonts/GOSimpleFontResourceImp.h"

#include "model/resources/fonts/GOFontEncoding.h"

GSharedObject<GOResource> GOType1FontResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOType1FontResource>(*this, strategy);
}
GSharedObject<GOResource> GOTrueTypeFontResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOTrueTypeFontResource>(*this, strategy);
}
GSharedObject<GOResource> GOMMFontResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOMMFontResource>(*this, strategy);
}

GOFontType GOSimpleFontResourceImp::GetFontType() const {
    if (kind_ == GOFontKind::MultipleMaster) return GOFontType::MultipleMaster;
    return kind_ == GOFontKind::TrueType ? GOFontType::TrueType : GOFontType::Type1;
}

GOLoadedFont GOSimpleFontResourceImp::FindFont() {
    GOLoadedFont loaded = GOLoadFont(GetDict(), kind_);
    encoding_ = new GFEncodingSimple;
    GOBuildEncoding(GetDict(), kind_ == GOFontKind::TrueType, loaded, *encoding_);
    return loaded;
}

bool GOSimpleFontResourceImp::Embed(const GOLoadedFont& loaded) {
    return GOEmbedSimpleFont(GetDict(), kind_, loaded, *encoding_);
}

void GOSimpleFontResourceImp::ResetFont() {
    GOFontResourceBase::ResetFont();
    encoding_.Reset();
    metrics_.reset();
}

GFEncoding* GOSimpleFontResourceImp::GetEncoding() {
    Load();
    if (!encoding_) {
        const GOPushFontResourceContext context(*this);
        throw GOSimpleException(kGONoEncoding);
    }
    encoding_->ReadDeferred();
    return encoding_.Get();
}

const GOSimpleFontResourceImp::Metrics& GOSimpleFontResourceImp::GetMetrics() {
    if (!metrics_) {
        const GOFontDescriptor descriptor(GetDict());
        metrics_.emplace(Metrics{descriptor, GOCodeWidths(GetDict(), descriptor.missingWidth)});
    }
    return *metrics_;
}

// Where the PDF has no widths, as with the standard fonts, those of the font count.
void GOSimpleFontResourceImp::GetCodeMetrics(uint8_t code, double& width, GRect& box) {
    const Metrics& metrics = GetMetrics();
    width = metrics.widths.Get(code);
    if (GFGlyph glyph; !metrics.widths.AreKnown() && FillGlyph(GCharCode(code), glyph)) width = glyph.GetAdvanceWidth();
    box = GetMetrics().descriptor.GetGlyphBox(width);
}

double GOSimpleFontResourceImp::GetMHeight() {
    if (HasFont()) {
        const GFGlyphAccessUnlock unlock(GetFont());
        if (GFGlyph glyph; encoding_->GetGlyphByName("M", glyph)) return glyph.GetBBox().y1;
    }
    return GetMetrics().descriptor.capHeight;
}

int32_t GOSimpleFontResourceImp::GetGlyphID(const GCharCode& code) {
    int32_t gid = -1;
    return HasFont() && encoding_->GetGID(code, gid) ? gid : -1;
}

bool GOSimpleFontResourceImp::FillGlyph(const GCharCode& code, GFGlyph& glyph) {
    const GOLoadedFont& loaded = Load();
    if (loaded.font.IsEmpty()) return false;
    const GFGlyphAccessUnlock unlock(loaded.font);
    const uint8_t byte = static_cast<uint8_t>(code.GetValue());
    if (!encoding_->GetCachedGlyph(byte, glyph)) return false;
    if (loaded.isStandIn && GetMetrics().widths.AreKnown()) glyph = GOFitGlyph(glyph, GetMetrics().widths.Get(byte));
    return true;
}

int32_t GOSimpleFontResourceImp::GetGlyphStatus(const GCharCode& code) {
    return HasFont() ? encoding_->CheckGlyph(code) : 1;
}

bool GOSimpleFontResourceImp::LacksGlyphs(const GBuffer& codes) {
    for (int32_t i = 0; i < codes.GetLength(); ++i) {
        const GCharCode code(codes[i]);
        double width = 0;
        GRect box;
        GetCodeMetrics(codes[i], width, box);
        if (GetGlyphStatus(code) != 0 || LacksWidth(code, width)) return true;
    }
    return false;
}
