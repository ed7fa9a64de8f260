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

// Which spot colorants of a page get a channel.
enum class GprSpotChannels {
    All,
    // None, unless something on the page overprints. For a screen, which shows inks in their alternate colours anyway:
    // no raster has to carry their channels, and nothing is folded.
    ForOverprint,
};

struct GprPixelSize {
    int32_t width, height;
};

// A page as a picture of any size.
//
// Nothing is painted until somebody reads. Then the page is painted band by band, each as high as a fixed number of
// samples allows, so that a picture of any size takes the same memory; a thumbnail is one band. Pixels are named by
// their index in reading order.
class GprRenderedImage {
  public:
    // The box, in the space of the page as it is shown, fills the picture. The page is painted over the background; a
    // null background leaves it transparent, in the colour space of the page's own group if that can be blended in.
    GprRenderedImage(const GSharedObject<GOPage>& page, const GRect& box, int32_t width, int32_t height,
                     const GSharedObject<GOColorSpaceResource>& space, std::unique_ptr<GOColorValue> background,
                     bool tolerateMissingGlyphs, GprSpotChannels spotChannels = GprSpotChannels::All);
    ~GprRenderedImage();
    GprRenderedImage(const GprRenderedImage&) = delete;

    GprPixelSize GetSize() const { return {rect_.Width(), rect_.Height()}; }
    int64_t GetPixelCount() const { return int64_t{rect_.Width()} * rect_.Height(); }
    const GSharedObject<GOColorSpaceResource>& GetColorSpace() const { return space_; }
    // Made on first use from all colours of the page.
    const GSharedObject<GprColorantMap>& GetColorantMap();
    // In the order of their channels.
    std::vector<GprSpotColorant> GetSpotColorants() { return GetColorantMap()->GetSpots(); }

    // Replaces out by the samples of pixels first to end: process components, then spot channels.
    void ReadSamples(int64_t first, int64_t end, std::vector<double>& out);
    // Its two steps. The first paints the band that begins with the pixel's row, unless the band at hand holds the
    // pixel. The second appends samples as far as that band goes, and answers for how many pixels.
    void RenderBand(int64_t index);
    int32_t CopyBandSamples(int64_t first, int64_t end, std::vector<double>& out) const;

    // When the GWorkBudget is used up or forms are beyond their limits, the samples are those of what could be painted.
    // That is reported once.
    bool IsCutShort() const { return isCutShort_; }
    // For whoever works on the samples.
    void NoteSpentBudget();

  private:
    bool BandHolds(int64_t index) const;
    GprPixelRect GetBandRect(int64_t index, int64_t channels) const;

    GSharedObject<GOPage> page_;
    GMatrix matrix_;
    GprPixelRect rect_;
    GSharedObject<GOColorSpaceResource> space_;
    std::unique_ptr<GOColorValue> background_;
    GprSpotChannels spotChannels_;
    GSharedObject<GprColorantMap> colorants_;
    std::shared_ptr<GprProfileCache> profiles_;
    GprPaintTools tools_;
    std::unique_ptr<GprRaster> band_;
    bool isCutShort_ = false;
};
