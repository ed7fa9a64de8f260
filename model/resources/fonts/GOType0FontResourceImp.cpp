#include "model/resources/fonts/GOType0FontResourceImp.h"

#include "fonts/access/programs/GFFontCFF.h"
#include "foundation/GGuards.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/streams/GInStream.h"
#include "model/resources/fonts/GOFontEncoding.h"
#include "model/resources/fonts/GOFontManager.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GAStream.h"
#include "pdf/objects/values/GAString.h"

namespace {

std::string GetText(const GADict& dict, const char* key) {
    const GAObject value = dict.Get(GNameKey(key));
    return value.GetType() == GAType::String ? std::string(value.ToString().GetBytes().GetView()) : std::string();
}

// Codes of two bytes that are the glyphs' numbers are by far the most common, and what a font without a CMap means.
GFCMapCID LoadCMap(const GADict& font) {
    GFCMapCID cmap;
    const GAObject encoding = font.Get(GNameKey("Encoding"));
    if (encoding.IsNull()) {
        GFCMapCID::FindBuiltIn("Identity-H", cmap);
        return cmap;
    }
    try {
        GOObjectFactory::Get()->LoadEmbeddedCMap(encoding, cmap);
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        cmap = GFCMapCID();
    }
    return cmap;
}

GFParsedStreamManager& GetInstalled() {
    return GOFontManager::Get()->GetParsedStreamManager();
}

void SetCollection(const GADict& descendant, GFEncodingComposite& encoding) {
    const GADict info = GAAsDict(descendant.Get(GNameKey("CIDSystemInfo")));
    if (!info.IsSet()) return encoding.SetCIDSystemInfo("Adobe", "Identity", 0);
    encoding.CreateDeferred(GetInstalled, GetText(info, "Registry"), GetText(info, "Ordering"),
                            GToInt32(GOGetNumber(info, "Supplement", 0)));
}

}  // namespace

GSharedObject<GOResource> GOType0FontResourceImp::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOType0FontResourceImp>(*this, strategy);
}

GFEncodingComposite& GOType0FontResourceImp::GetComposite() {
    if (encoding_) return *encoding_;
    const GOPushFontResourceContext context(*this);
    const auto encoding = GMakeShared<GFEncodingComposite>();
    if (const GFCMapCID cmap = LoadCMap(GetDict()); !cmap.IsEmpty()) encoding->SetCMap(cmap);
    SetCollection(GetDescendant(), *encoding);
    encoding->SetToUnicode(GOGetToUnicode(GetDict()));
    encoding_ = encoding;
    return *encoding_;
}

// The CIDs mean something to a font that has CIDs itself, and to the very TrueType font that the PDF was made with.
GOLoadedFont GOType0FontResourceImp::FindFont() {
    const GOLoadedFont loaded = GOLoadFont(GetDescendant(), kind_);
    if (loaded.font.IsEmpty()) return loaded;
    GetComposite().SetFont(loaded.font);
    if (loaded.isEmbedded) {
        SetGlyphMap(loaded);
    } else {
        const bool isOwnTrueType = kind_ == GOFontKind::Type0TrueType && !loaded.isAlias && !loaded.isStandIn &&
                                   loaded.font.CanBe(GFKinds::Get().fontTrueType);
        encoding_->SetGlyphsFromText(!isOwnTrueType && !GFIsCIDFont(loaded.font));
    }
    return loaded;
}

// Of embedded fonts, those by the glyphs' numbers need a map, and have one even if the PDF doesn't say so.
void GOType0FontResourceImp::SetGlyphMap(const GOLoadedFont& loaded) {
    const bool isTrueType = GFKinds::Get().fontTrueType == loaded.font.GetKind();
    const GAObject entry = GetDescendant().Get(GNameKey("CIDToGIDMap"));
    const bool isStream = entry.GetType() == GAType::Stream;
    if (!isStream && !isTrueType && kind_ != GOFontKind::Type0TrueType) return;
    auto map = std::make_unique<GFCIDToGIDMap>();
    if (isStream) map->Load(*entry.ToStream().GetStream(true));
    encoding_->SetCIDToGIDMap(std::move(map));
}

bool GOType0FontResourceImp::Embed(const GOLoadedFont& loaded) {
    return GOEmbedCompositeFont(GetDict(), kind_, loaded, *encoding_);
}

void GOType0FontResourceImp::ResetFont() {
    GOFontResourceBase::ResetFont();
    encoding_.Reset();
    metrics_.reset();
}

GFEncoding* GOType0FontResourceImp::GetEncoding() {
    Load();
    GetComposite().ReadDeferred();
    return encoding_.Get();
}

const GOType0FontResourceImp::Metrics& GOType0FontResourceImp::GetMetrics() {
    if (!metrics_) metrics_.emplace(Metrics{GOFontDescriptor(GetDescendant()), GOCIDMetrics(GetDescendant())});
    return *metrics_;
}

bool GOType0FontResourceImp::ReadCode(const GBuffer& bytes, int32_t position, GCharCode& code, int32_t& cid) {
    const GFEncodingComposite& encoding = GetComposite();
    const GFCMapCIDImp& cmap = encoding.GetCMapRef().GetImp();
    const int32_t available = bytes.GetLength() - position;
    int32_t length = cmap.GetCodeLength(bytes.GetBytes() + position, available);
    const bool isCode = length > 0;
    if (!isCode) length = std::min(available, std::max(cmap.GetMinCodeLength(), 1));
    code.Assign(bytes.GetBytes() + position, length);
    cid = 0;
    if (isCode) cmap.GetCID(code, cid);
    return isCode;
}

void GOType0FontResourceImp::GetCIDMetrics(int32_t cid, double& width, GRect& box) {
    width = GetMetrics().cids.GetWidth(cid);
    box = GetMetrics().descriptor.GetGlyphBox(width);
}

double GOType0FontResourceImp::GetMHeight() {
    GCharCode code;
    GFGlyph glyph;
    const bool hasM = HasFont() && encoding_->UnicodeToSingleCode('M', code) && GetGlyphID(code) > 0;
    return hasM && FillGlyph(code, glyph) ? glyph.GetBBox().y1 : GetMetrics().descriptor.capHeight;
}

int32_t GOType0FontResourceImp::GetGlyphID(const GCharCode& code) {
    int32_t gid = -1;
    return HasFont() && encoding_->GetGID(code, gid) ? gid : -1;
}

// A font that stands in for another one has no glyph to show that one is missing: the place counts as without a glyph.
// So does all text of a font whose CMap can't be had.
bool GOType0FontResourceImp::FillGlyph(const GCharCode& code, GFGlyph& glyph) {
    const GOLoadedFont& loaded = Load();
    if (loaded.font.IsEmpty()) return false;
    int32_t gid = 0;
    if (!encoding_->GetGID(code, gid)) {
        if (!loaded.isEmbedded || encoding_->IsEmptyFallback()) return false;
        gid = 0;
    }
    const GFGlyphAccessUnlock unlock(loaded.font);
    glyph = loaded.font.GetGlyph(gid);
    if (int32_t cid = 0; loaded.isStandIn && encoding_->GetCMapRef().GetImp().GetCID(code, cid)) {
        glyph = GOFitGlyph(glyph, GetMetrics().cids.GetWidth(cid));
    }
    return true;
}

int32_t GOType0FontResourceImp::GetGlyphStatus(const GCharCode& code) {
    return HasFont() ? encoding_->CheckGlyph(code) : 1;
}

bool GOType0FontResourceImp::LacksGlyphs(const GBuffer& text) {
    GArray<GCharCode> codes;
    if (!HasFont() || !encoding_->SplitCodes(text, codes)) return true;
    return std::ranges::any_of(codes, [&](const GCharCode& code) {
        int32_t cid = 0;
        encoding_->GetCID(code, cid);
        return GetGlyphStatus(code) != 0 || LacksWidth(code, GetMetrics().cids.GetWidth(cid));
    });
}
