#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "renderer/coverage/GprScanlines.h"
#include "renderer/inks/GprColorContext.h"
#include "renderer/pixels/GprBlendKernels.h"
#include "renderer/pixels/GprSplitPixels.h"

class GOColor;
class GOFunction;
struct GprPixelRow;

class GprRaster;

// The factors that come between a painted colour and the raster: the constant alpha, as shape or as opacity, and a soft
// mask with its value outside the mask's rectangle.
struct GprCompositeParams {
    double shape = 1;
    double opacity = 1;
    std::shared_ptr<const GprRaster> softMask;
    double outsideShape = 1;
    double outsideOpacity = 1;
};

// Whether a space holds ink, so that 0 is paper white: DeviceCMYK, ICC with 4 components, Separation and DeviceN.
bool GprIsSubtractiveSpace(const GOColorSpaceResource& space);

// The pixel store of the renderer: page bands, groups, images, pattern cells, soft masks and the background.
//
// A pixel has the components of the raster's colour space, then the page's spot channels, all from 0 to 1, and a shape
// and an opacity whose product is its alpha. Shape and opacity stay apart because a knockout group replaces where shape
// is, whatever the opacity. A group raster with a backdrop starts as a copy of it; the backdrop's share is taken out
// again when the finished group is composited.
class GprRaster {
  public:
    // Paper white, transparent. With a backdrop in the context the raster starts with its colours.
    GprRaster(const GprPixelRect& area, const GprColorContext& colors);
    // Opaque and of one colour.
    GprRaster(const GprPixelRect& area, const GprColorContext& colors, const std::vector<double>& process);
    GprRaster(const GprRaster&) = delete;
    ~GprRaster();

    const GprPixelRect& GetRect() const { return rect_; }
    const GprColorContext& GetColorContext() const { return context_; }
    int32_t GetProcessCount() const { return processCount_; }
    int32_t GetSpotCount() const { return spotCount_; }
    size_t GetChannelCount() const { return channels_; }
    size_t GetPixelCount() const { return shape_.size(); }

    // Pixels in reading order.
    double* Samples() { return samples_.data(); }
    const double* Samples() const { return samples_.data(); }
    double* Shape() { return shape_.data(); }
    const double* Shape() const { return shape_.data(); }
    double* Opacity() { return opacity_.data(); }
    const double* Opacity() const { return opacity_.data(); }
    size_t IndexOf(int32_t x, int32_t y) const {
        return static_cast<size_t>(y - rect_.y0) * static_cast<size_t>(rect_.Width()) +
               static_cast<size_t>(x - rect_.x0);
    }

    // Painting. Spans are clipped to the raster. Coverage bytes start at x0; without them one cover serves all pixels.
    void CompositeColorSpan(int32_t x0, int32_t x1, int32_t y, const GprPaintColor& color,
                            const GprCompositeParams& params, const uint8_t* covers, uint8_t cover, GprBlendMode mode,
                            const GprOverprintSelection& selection);
    void CompositeRasterSpan(int32_t x0, int32_t x1, int32_t y, const GprRaster& source,
                             const GprPaintSettings& settings, GCConverter* converter, const GprCompositeParams& params,
                             const uint8_t* covers, uint8_t cover, GprBlendMode mode,
                             const GprOverprintSelection& selection);
    void CompositeRaster(const GprRaster& source, const GprPaintSettings& settings, const GprCompositeParams& params,
                         GprBlendMode mode, const GprOverprintSelection& selection);
    // The same under a mask.
    void CompositeRasterOverCoverage(const GprScanlines& mask, const GprRaster& source,
                                     const GprPaintSettings& settings, const GprCompositeParams& params,
                                     GprBlendMode mode, const GprOverprintSelection& selection);
    // The same for a group whose content was clipped to the mask's edges already.
    void CompositeGroup(const GprScanlines& mask, const GprRaster& group, const GprPaintSettings& settings,
                        const GprCompositeParams& params, GprBlendMode mode);
    // A piece of a tiling whose edges are slanted, in the same channels. Where it shares a pixel with what is there, or
    // with the edge of the mask, the two are taken to abut: composited, they would leave a seam.
    void AddPiece(const GprScanlines& mask, const GprRaster& piece);
    void CompositeColorThroughMask(const GprScanlines& mask, const GprPaintColor& color,
                                   const GprCompositeParams& params, GprBlendMode mode,
                                   const GprOverprintSelection& selection);

    // Changes of the whole raster.
    // Puts an opaque colour beneath everything.
    void PutOver(const std::vector<double>& process);
    void EraseSpan(int32_t x0, int32_t x1, int32_t y, const uint8_t* covers, uint8_t cover);
    // An image mask or explicit mask of the same rectangle: paints where its first channel is 0.
    void ApplyStencil(const GprRaster& mask);
    // An image's soft mask of the same rectangle; a matte colour is taken out of the samples.
    void ApplySoftMaskImage(const GprRaster& mask, bool toShape, const std::vector<double>* matte);
    // The mean of every block of factor x factor pixels.
    void Downsample(int32_t factor);
    // Turns the raster of a soft mask's group into the mask, in the shape or the opacity plane.
    void MakeLuminosityMask(GOFunction* transfer, const std::vector<double>& backdropColor, bool toShape);
    void MakeAlphaMask(GOFunction* transfer, bool toShape);

    void CopyRowSpan(int32_t x0, int32_t x1, int32_t y, GprPixelRow& row) const;
    void AppendSamples(size_t firstPixel, size_t endPixel, std::vector<double>& out) const;

  private:
    friend class GprSpanCompositor;

    void FillPaperWhite();
    void CopyBackdrop(const GprRaster& backdrop);
    void StoreMask(size_t pixel, double value, bool toShape);

    GprPixelRect rect_;
    GprColorContext context_;
    int32_t processCount_;
    int32_t spotCount_;
    size_t channels_;
    std::vector<double> samples_;
    std::vector<double> shape_, opacity_;
    std::vector<double> backdropAlpha_;  // of all that lies behind a group with a backdrop
    GprInkMixer mixer_;
    GprSplitPixels splits_;
};

// The luminosity of a colour of 1, 3 or 4 components; 0 for any other count.
double GprLuminosity(const double* components, int32_t count);

// The value of a mask behind its transfer function, which may be null. One that can't be evaluated changes nothing.
double GprTransfer(GOFunction* transfer, double value);
