#pragma once

#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprPaintTools.h"
#include "renderer/pixels/GprRaster.h"

class GOColorSpaceResource;
class GOColorValue;
class GOPage;

// A page as a picture of any size.
//
// Nothing is painted until somebody reads. Then the page is painted band by band, each as high as a fixed number of
// samples allows, so that a picture of any size takes the same memory; a thumbnail is one band. Pixels are named by
// their index in reading order.
class GprRenderedImage {
  public:
    // The box, in the space of the page as it is shown, fills the picture. The page is painted over the background; a
    // null background leaves it transparent, in the colour space of the page's own group if it has one.
    GprRenderedImage(const GSharedObject<GOPage>& page, const GRect& box, int32_t width, int32_t height,
                     const GSharedObject<GOColorSpaceResource>& space, std::unique_ptr<GOColorValue> background,
                     bool tolerateMissingGlyphs);
    ~GprRenderedImage();
    GprRenderedImage(const GprRenderedImage&) = delete;

    int32_t GetWidth() const { return rect_.Width(); }
    int32_t GetHeight() const { return rect_.Height(); }
    int64_t GetPixelCount() const { return int64_t{rect_.Width()} * rect_.Height(); }
    const GSharedObject<GOColorSpaceResource>& GetColorSpace() const { return space_; }
    // Made on first use from all colours of the page.
    const GSharedObject<GprColorantMap>& GetColorantMap();

    // Replaces out by the samples of pixels first to end: process components, then spot channels.
    void ReadSamples(int64_t first, int64_t end, std::vector<double>& out);

  private:
    bool BandHolds(int64_t index) const;
    void RenderBand(int64_t index);
    GprPixelRect GetBandRect(int64_t index, int64_t channels) const;

    GSharedObject<GOPage> page_;
    GMatrix matrix_;
    GprPixelRect rect_;
    GSharedObject<GOColorSpaceResource> space_;
    std::unique_ptr<GOColorValue> background_;
    GSharedObject<GprColorantMap> colorants_;
    std::shared_ptr<GprProfileCache> profiles_;
    GprPaintTools tools_;
    std::unique_ptr<GprRaster> band_;
};
