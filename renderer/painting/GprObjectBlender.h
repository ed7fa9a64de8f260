#pragma once

#include <memory>
#include <optional>

#include "colour/spaces/GOColor.h"
#include "model/content/processing/GOProcessingStrategyDefault.h"
#include "renderer/coverage/GprClipManager.h"
#include "renderer/painting/GprObjectBlenderExHandler.h"
#include "renderer/painting/GprPaintSettings.h"
#include "renderer/painting/GprPaintTools.h"
#include "renderer/pixels/GprRaster.h"
#include "visitors/GOVDefault.h"

class GDepthGuard;
class GOElement;
class GOImageInterface;
class GOImageResource;
class GOPaintedElement;
class GOShadingColorSpace;
class GprImageSampler;
class GOShadingResource;
class GOSoftMaskDict;
class GOTextBase;
class GOTextIterator;
class GOType3GlyphContent;
class GOTilingColorSpace;
class GprTilingCellIterator;
struct GprTiling;

// A colour that replaces every plain colour, with the settings of the object that it belongs to.
struct GprOverrideColor {
    GOColor color;
    GprPaintSettings settings;
};

// Paints page content into a raster over one rectangle of device pixels.
//
// The walk over a page hands it every element in order. An element becomes a coverage mask, the mask is clipped, and
// the element's colour is composited through it. Transparency groups, soft masks and pattern cells are painted by
// blenders of their own into rasters of their own, which then take an element's place here.
//
// At page level only selected elements are painted; inside patterns, soft masks and glyphs all are. A form whose
// content was never looked at is selected as a whole or not at all. The first failure ends the page, unless it is
// damage of the file: see GprDamage.h.
class GprObjectBlender : public GOVDefault {
  public:
    // The tools outlive the blender.
    GprObjectBlender(const GMatrix& pageMatrix, const GprPixelRect& area, const GprColorContext& context,
                     GprPaintTools& tools);
    ~GprObjectBlender() override;

    // What was painted; null when no content was entered.
    std::unique_ptr<GprRaster> TakeRaster() { return std::move(target_); }

    GOProcessingStrategy& GetProcessingStrategy() override { return strategy_; }
    GOExceptionHandler& GetExceptionHandler() override { return handler_; }

    void BeginPageContent(GOContent& content) override;
    void EndPageContent(GOContent& content) override;
    void BeginFormContent(GOContent& content) override;
    void EndFormContent(GOContent& content) override;
    void BeginTilingPatternContent(GOContent& content) override;
    void EndTilingPatternContent(GOContent& content) override;
    void BeginType3GlyphContent(GOContent& content) override;
    void EndType3GlyphContent(GOContent& content) override;

    void VisitPath(GOPath& path) override;
    void VisitText(GOText& text) override;
    void VisitImage(GOImage& image) override;
    void VisitInlineImage(GOInlineImage& image) override;
    void VisitShading(GOShading& shading) override;
    void BeginForm(GOForm& form) override;

  private:
    // Resources are looked at where they are painted with, and where their damage can be answered for.
    struct Strategy : GOProcessingStrategyDefault {
        void ProcessResourceOnce(GOResource*, GOVisitor&) override {}
    };

    // How an element, or a part of it, meets the raster.
    struct Composition {
        GprCompositeParams params;
        GprBlendMode mode = GprBlendMode::Normal;
        bool overprint = false;
        int32_t overprintMode = 0;
        double smoothness = -1;

        // Whether the colours that it paints take the place of what was there.
        bool Replaces() const;
        // Whether nothing shows through the colour when it is painted so.
        bool Hides(const GOColor& color) const;
    };

    // Colours that come from outside of the content at hand.
    struct Heritage {
        const GprOverrideColor* ink = nullptr;  // of an uncoloured pattern
        // The text that shows a glyph with colours of its own, and the blender that paints that text.
        const GOText* text = nullptr;
        GprObjectBlender* textBlender = nullptr;
        // As that text does, and so all that its glyph paints.
        bool overprints = false;
        int32_t overprintMode = 0;
    };

    // Frame (GprObjectBlender.cpp)
    GMatrix GetContextMatrix() const;
    GMatrix GetDeviceMatrix(const GOElement& element) const;
    bool IsPainted(const GOElement& element) const;
    void BeginTarget(const GprPixelRect& area);
    void EndTarget() { clips_.reset(); }
    GprPixelRect GetDeviceBox(const GRect& box) const;
    // Whether a content may be painted inside those that are open. Reports the first one that may not.
    bool MayNest(const GDepthGuard& guard);
    // Everything is clipped to the edges.
    std::unique_ptr<GprRaster> PaintWithChildBlender(GOContent& content, const GRect& edges, bool paintUnselected,
                                                     const GprColorContext& context, const Heritage& heritage);

    // Elements and colours (GprElementPainting.cpp)
    // Widens rules that are too thin to show.
    void FillOutline(const GOElement& element, const GprPathStorage& outline, const GMatrix& matrix, bool evenOdd,
                     GprScanlines& out);
    // leastPixels: as in GprStrokeStyle. Reports the first line that loses its dashes.
    void StrokeOutline(const GOPaintedElement& element, const GprPathStorage& outline, const GMatrix& matrix,
                       double leastPixels, GprScanlines& out);
    Composition CompositionOf(const GOElement& element, double alpha, bool overprint);
    void CompositeElement(GOPaintedElement& element, const GprMask& fill, const GprMask& stroke);
    void FillCoverage(const GprScanlines& mask, const GOColor& color, const GprPaintSettings& settings,
                      const Composition& how, GprRaster& target);
    void PaintUniformColor(const GprScanlines& mask, const GOColor& color, const GprPaintSettings& settings,
                           const Composition& how, const GprOverprintSelection& selection, GprRaster& target);

    // Patterns (GprPatternPainting.cpp)
    void PaintPattern(const GprScanlines& mask, const GOColor& color, const GprPaintSettings& settings,
                      const Composition& how, GprRaster& target);
    void PaintTiling(const GprScanlines& mask, GOTilingColorSpace& pattern, const GprOverrideColor* ink,
                     const Composition& how, GprRaster& target);
    void PaintCellsInPlace(GprTilingCellIterator& cells, GOTilingColorSpace& pattern, const GprOverrideColor* ink,
                           GprRaster& out);
    const GprPatternCell& GetPatternCell(const GprTiling& tiling, const GMatrix& toDevice, GOTilingColorSpace& pattern,
                                         const GprOverrideColor* ink, const GprColorContext& colors);

    // Shadings (GprShadingPainting.cpp)
    void PaintShadingPattern(const GprScanlines& mask, const GOShadingColorSpace& pattern,
                             const GprPaintSettings& settings, const Composition& how, GprRaster& target);
    void PaintShading(const GprScanlines& mask, GOShadingResource& shading, bool hasBackground, const GMatrix& matrix,
                      const GprPaintSettings& settings, const Composition& how, GprRaster& target);

    // Text (GprTextPainting.cpp)
    // Whether it would show if a text painted a place twice.
    bool ShowsOverlaps(const GOText& text) const;
    void PaintGlyphsAtOnce(GOText& text);
    void PaintGatheredGlyphs(GOText& text);
    void PaintGlyphByGlyph(GOText& text);
    const GprScanlines* GetGlyphMask(const GOTextBase& text, GOTextIterator& glyph, const GMatrix& matrix, int32_t& dx,
                                     int32_t& dy);

    // Text whose glyphs are page content (GprType3Painting.cpp)
    struct PlacedMask {
        GprMask mask;  // null for a glyph that paints nothing
        int32_t dx = 0, dy = 0;
    };
    void PaintType3Text(GOText& text);
    // Nothing for a glyph with colours of its own.
    std::optional<PlacedMask> GetType3Mask(GOFontResource& font, uint32_t code, GOType3GlyphContent& glyph,
                                           const GMatrix& toDevice);
    // Empties the list.
    void PaintType3Masks(GOText& text, std::vector<PlacedMask>& masks, std::unique_ptr<GprRaster>& target);
    std::unique_ptr<GprRaster> BeginKnockout(const GOText& text);
    void PaintColoredGlyph(GOText& text, GOType3GlyphContent& glyph, const GMatrix& toDevice, GprRaster& target);
    std::unique_ptr<GprRaster> PaintType3Glyph(GOType3GlyphContent& glyph, const GMatrix& toDevice,
                                               const GprPixelRect& box, const GprColorContext& colors,
                                               const Heritage& heritage);

    // Images (GprImagePainting.cpp)
    void ReportLostImage(const GException& failure);
    GprMask GetImageMask(const GOElement& image);
    std::unique_ptr<GprRaster> SampleImage(const GOImageInterface& image, const GprPixelRect& area,
                                           const GArray<int32_t>& colorKey);
    std::unique_ptr<GprRaster> SampleMaskedImage(GOImage& image, const GprPixelRect& area,
                                                 const GArray<int32_t>& colorKey);
    std::unique_ptr<GprRaster> GetImageRaster(GOImage& image, const GprPixelRect& area);
    std::unique_ptr<GprImageSampler> OpenMask(GOImageResource* mask, const GMatrix& matrix);
    void PaintStencil(GOElement& element, const GOImageInterface& image, const GOColor& color, const GprRaster& stencil,
                      const GprScanlines& mask);
    // A soft mask of its own keeps every other away from an image. A stencil or a colour key takes the place of the
    // mask in the image's graphics state, but not of that of the form around it.
    enum class Masking { Full, ByForm, None };
    void PaintRaster(GOElement& element, const GprRaster& raster, const GprScanlines& mask, Masking masking);

    // Groups and soft masks (GprGroupPainting.cpp)
    GprMask ClipToForm(GOForm& form, GOContent& content);
    void PaintGroup(GOForm& form, GOContent& content, const GprMask& clip);
    void ApplyFormMask(GOElement& element, GprCompositeParams& params) const;
    // The part of the area that is to be composited through the mask.
    void ApplySoftMask(GOElement& element, const GprPixelRect& part, GprCompositeParams& params);
    void BuildSoftMask(GOSoftMaskDict& mask, GprSoftMask& result);

    GMatrix pageMatrix_;
    GprPixelRect area_;
    GRect edges_;  // within the area
    GprColorContext context_;
    GprPaintTools& tools_;
    Strategy strategy_;
    GprObjectBlenderExHandler handler_;
    std::unique_ptr<GprRaster> target_;
    std::unique_ptr<GprClipManager> clips_;  // while a content is open
    Heritage heritage_;
    GprFineness fineness_;
    bool paintUnselected_ = false;
    bool isInSelectedForm_ = false;  // one that is selected as a whole
    GprCompositeParams formMask_;    // the soft mask of the plain form at hand, for objects that say nothing of one
    GprScanlines scratch_;           // the mask of the glyph at hand when it isn't kept
    // Those of the element at hand. Whatever it needs painted meanwhile has a blender of its own.
    GprMask fill_ = GMakeShared<GprScanlines>(), stroke_ = GMakeShared<GprScanlines>();
};

// The first of the names that is a blend mode; Normal when none is.
GprBlendMode GprBlendModeFromNames(const GArray<GBuffer>& names);
