#pragma once

#include <array>
#include <optional>

#include "foundation/geometry/GMatrix.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/fonts/GOCodeWidths.h"
#include "model/resources/fonts/GOFontResourceBase.h"
#include "model/resources/fonts/GOSimpleFontResource.h"

class GFEncodingSimple;

// The page content that draws one glyph. Its first operator says how wide the glyph is, and whether it has colours of
// its own or takes that of the text.
class GOType3GlyphContent : public GOContent {
  public:
    explicit GOType3GlyphContent(GOContainer* font) : GOContent(font) {}
    GOType3GlyphContent(const GOType3GlyphContent& other, GOCloneStrategy& strategy)
        : GOContent(other, strategy), width_(other.width_), box_(other.box_) {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Type3GlyphContent); }
    GOClone Clone(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override;

    void SetWidth(double width) { width_ = width; }
    // A glyph with a box has no colours of its own.
    void SetBBox(const GRect& box) { box_ = box; }
    double GetWidth() const { return width_; }
    bool IsColored() const { return !box_; }
    // Some glyphs that may have colours set none and so get that of the text. Looks at all that the glyph paints.
    bool HasOwnColors() const;
    // All zeros for a glyph with colours.
    void GetBBox(GRect& box) const { box = box_.value_or(GRect()); }

  private:
    friend class GOType3FontResource;
    friend class GOType3GlyphUse;

    double width_ = 0;
    std::optional<GRect> box_;
    bool isInUse_ = false;
};

// Held while a glyph is drawn, so that one which shows itself ends there.
class GOType3GlyphUse : GNonCopyable {
  public:
    explicit GOType3GlyphUse(GOType3GlyphContent& glyph) : glyph_(glyph) { glyph.isInUse_ = true; }
    ~GOType3GlyphUse() { glyph_.isInUse_ = false; }

  private:
    GOType3GlyphContent& glyph_;
};

// A font whose glyphs are page content. It has no font program.
class GOType3FontResource : public GOFontResourceBase<GOSimpleFontResource>, public GOContainer {
  public:
    explicit GOType3FontResource(const GADict& dict);
    GOType3FontResource(const GOType3FontResource& other, GOCloneStrategy& strategy);
    ~GOType3FontResource() override;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Type3FontResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
    void Accept(GOVisitor& visitor) override { GOFontResourceBase::Accept(visitor); }

    // Parsed on first use. Null when the code has none, and while it is in use.
    GOType3GlyphContent* GetGlyphContent(uint8_t code);
    // Of the glyph, or else of the whole font.
    void GetGlyphBox(uint8_t code, GRect& box);

    GOFontType GetFontType() const override { return GOFontType::Type3; }
    GFEncoding* GetEncoding() override;
    void ResetFont() override;
    void ResetState() override;
    void GetFontMatrix(GMatrix& matrix) override { matrix = matrix_; }
    double GetMHeight() override;
    int32_t GetGlyphID(const GCharCode&) override { return -1; }
    bool FillGlyph(const GCharCode&, GFGlyph&) override { return false; }
    int32_t GetGlyphStatus(const GCharCode& code) override;
    bool LacksGlyphs(const GBuffer& codes) override;
    bool IsEmbedded() override { return true; }
    bool EmbedFont() override { return false; }
    void GetCodeMetrics(uint8_t code, double& width, GRect& box) override;

    // Glyphs have no common content.
    GOContent* GetContent() override { return nullptr; }
    GOResourceManager* GetResourceManager() override;
    void GetInitialGraphicsState(GOGraphicsState& state) override;

  protected:
    GOLoadedFont FindFont() override { return {}; }

  private:
    void ParseGlyph(GOType3GlyphContent& glyph, const GAStream& procedure);
    GAObject FindGlyphProcedure(uint8_t code);
    GFEncodingSimple& GetSimpleEncoding();

    GMatrix matrix_;
    GRect box_;  // of all glyphs; all zeros when the PDF doesn't know
    std::optional<GOCodeWidths> widths_;
    std::unique_ptr<GOResourceManager> resources_;
    GSharedObject<GFEncodingSimple> encoding_;
    std::array<std::unique_ptr<GOType3GlyphContent>, 256> glyphs_;
};
