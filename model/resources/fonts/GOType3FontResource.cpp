#include "model/resources/fonts/GOType3FontResource.h"

#include "colour/spaces/GOColor.h"
#include "fonts/formats/encodings/GFEncodingSimple.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/messages/GDataDamage.h"
#include "model/content/elements/GOBounds.h"
#include "model/content/elements/GOElement.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/paths/GOPath.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/text/GOText.h"
#include "model/document/pages/GOPage.h"
#include "model/resources/fonts/GOFontEncoding.h"
#include "model/resources/images/GOImageInterface.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GAStream.h"

static bool HasNoArea(const GRect& box) {
    return !(box.x0 < box.x1 && box.y0 < box.y1);
}

// Forms count as coloured: they aren't read for this.
static bool HasOwnColor(const GOContentObject& object) {
    const auto paintsOwn = [](const GOPaintedElement& element, bool fills, bool strokes) {
        return (fills && !element.GetFillColor().IsInherited()) || (strokes && !element.GetStrokeColor().IsInherited());
    };
    if (const auto* path = dynamic_cast<const GOPath*>(&object)) {
        return paintsOwn(*path, path->IsFilled(), path->IsStroked());
    }
    if (const auto* image = dynamic_cast<const GOImageInterface*>(&object)) {
        return !image->IsImageMask() || !image->GetMaskColor().IsInherited();
    }
    if (const auto* text = dynamic_cast<const GOText*>(&object)) {
        const bool showsGlyphContent = text->GetFont() && text->GetFont()->IsKindOf(GOType::Type3FontResource);
        return showsGlyphContent || paintsOwn(*text, text->IsTextFilled(), text->IsTextStroked());
    }
    return object.IsKindOf(GOType::Element);
}

bool GOType3GlyphContent::HasOwnColors() const {
    for (int32_t i = 0; IsColored() && i < GetCount(); ++i) {
        if (HasOwnColor(*GetAt(i))) return true;
    }
    return false;
}

GOClone GOType3GlyphContent::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOType3GlyphContent>(*this, strategy);
}

void GOType3GlyphContent::Accept(GOVisitor& visitor) {
    GOProcessingScope scope(static_cast<GOContent&>(*this));
    GOGuardVisit(visitor, [&] { visitor.BeginType3GlyphContent(*this); });
    AcceptChildren(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndType3GlyphContent(*this); });
}

GOType3FontResource::GOType3FontResource(const GADict& dict) : GOFontResourceBase(dict) {
    matrix_ = {0.001, 0, 0, 0.001, 0, 0};
    const GAObject matrix = dict.Get(GNameKey("FontMatrix")), box = dict.Get(GNameKey("FontBBox"));
    if (matrix.GetType() == GAType::Array) matrix.ToArray().GetMatrix(matrix_);
    if (box.GetType() == GAType::Array) box.ToArray().GetRect(box_);
    UpdateDefaultColorSpaces();
}

GOType3FontResource::GOType3FontResource(const GOType3FontResource& other, GOCloneStrategy& strategy)
    : GOFontResourceBase(other, strategy), GOContainer(other, strategy), matrix_(other.matrix_), box_(other.box_) {}

GOType3FontResource::~GOType3FontResource() = default;

GSharedObject<GOResource> GOType3FontResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOType3FontResource>(*this, strategy);
}

// Glyphs stay: somebody may be drawing one.
void GOType3FontResource::ResetFont() {
    GOFontResourceBase::ResetFont();
    widths_.reset();
    encoding_.Reset();
}

// A glyph with text may hold this very font, and the font holds its glyphs.
void GOType3FontResource::ResetState() {
    ResetFont();
    const auto glyphs = std::move(glyphs_);
}

GFEncodingSimple& GOType3FontResource::GetSimpleEncoding() {
    if (!encoding_) {
        encoding_ = new GFEncodingSimple;
        GOBuildEncoding(GetDict(), false, GOLoadedFont(), *encoding_);
    }
    return *encoding_;
}

GFEncoding* GOType3FontResource::GetEncoding() {
    GetSimpleEncoding().ReadDeferred();
    return encoding_.Get();
}

GAObject GOType3FontResource::FindGlyphProcedure(uint8_t code) {
    GBuffer name;
    const GAObject procedures = GetDict().Get(GNameKey("CharProcs"));
    if (procedures.GetType() != GAType::Dict || !GetSimpleEncoding().CodeToGlyphName(GCharCode(code), name)) {
        return GAObject();
    }
    return procedures.ToDict().Get(GNameKey(name));
}

GOType3GlyphContent* GOType3FontResource::GetGlyphContent(uint8_t code) {
    std::unique_ptr<GOType3GlyphContent>& glyph = glyphs_[code];
    if (!glyph) {
        const GAObject procedure = FindGlyphProcedure(code);
        if (!procedure.IsSet() || procedure.GetType() != GAType::Stream) return nullptr;
        glyph = std::make_unique<GOType3GlyphContent>(this);
        GOParseToKeep(glyph, [&](GOType3GlyphContent& content) { ParseGlyph(content, procedure.ToStream()); });
    }
    return glyph->isInUse_ ? nullptr : glyph.get();
}

void GOType3FontResource::ParseGlyph(GOType3GlyphContent& glyph, const GAStream& procedure) {
    const GOType3GlyphUse parsing(glyph);
    try {
        GOContentParser().Parse({procedure}, *GetResourceManager(), glyph);
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        // What was read before the damage is drawn all the same.
    }
}

// Boxes of glyphs and fonts are often missing, and sometimes empty.
void GOType3FontResource::GetGlyphBox(uint8_t code, GRect& box) {
    GOType3GlyphContent* glyph = GetGlyphContent(code);
    box = GRect();
    if (glyph) glyph->GetBBox(box);
    if (HasNoArea(box)) box = box_;
    if (!glyph || !HasNoArea(box)) return;
    const GOType3GlyphUse measuring(*glyph);
    box = glyph->GetContentBounds();
}

void GOType3FontResource::GetCodeMetrics(uint8_t code, double& width, GRect& box) {
    if (!widths_) widths_.emplace(GetDict(), 0);
    width = widths_->Get(code);
    if (!widths_->AreKnown()) {
        const GOType3GlyphContent* glyph = GetGlyphContent(code);
        width = glyph ? glyph->GetWidth() : 0;
    }
    GetGlyphBox(code, box);
}

double GOType3FontResource::GetMHeight() {
    GRect box;
    GetGlyphBox('M', box);
    return box.y1;
}

int32_t GOType3FontResource::GetGlyphStatus(const GCharCode& code) {
    const GOType3GlyphContent* glyph = GetGlyphContent(static_cast<uint8_t>(code.GetValue()));
    if (glyph && glyph->GetCount() > 0) return 0;
    GBuffer utf16;
    const bool isKnown = GetSimpleEncoding().CodeToUnicodeOrReplacement(code, utf16);
    return (isKnown ? GUnicodeEncoding::IsBlank(utf16) : glyph != nullptr) ? 0 : 2;
}

bool GOType3FontResource::LacksGlyphs(const GBuffer& codes) {
    for (int32_t i = 0; i < codes.GetLength(); ++i) {
        double width = 0;
        GRect box;
        GetCodeMetrics(codes[i], width, box);
        if (GetGlyphStatus(GCharCode(codes[i])) != 0) return true;
        const GOType3GlyphContent* glyph = GetGlyphContent(codes[i]);
        if (width == 0 && (!glyph || glyph->GetWidth() > 0)) return true;
    }
    return false;
}

// Each glyph may use those of the page on which it is first needed.
GOResourceManager* GOType3FontResource::GetResourceManager() {
    if (!resources_) {
        resources_ = GOResourceManager::Create(GetDict().Get(GNameKey("Resources")), GetDict().GetDoc(), nullptr);
    }
    if (GOPage* const lender = GOProcessingContext::GetLendingPage()) {
        resources_->SetParent(lender->GetResourceManager());
    }
    return resources_.get();
}

void GOType3FontResource::GetInitialGraphicsState(GOGraphicsState& state) {
    state = *GOGraphicsState::GetDefault();
    GOColor inherited = state.GetFillColor();
    inherited.MarkInherited();
    state.SetFillColor(inherited);
    state.SetStrokeColor(inherited);
}
