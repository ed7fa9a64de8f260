#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "renderer/inks/GprSpotFolder.h"

class GprRenderedImage;

// A rendered image as bytes, pixel after pixel. Reading is what makes the page be painted. The image outlives the
// stream.
class GprRenderedImageByteStream : public GInStream {
  public:
    // A request is filled completely until the image ends; -1 then.
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  protected:
    explicit GprRenderedImageByteStream(GprRenderedImage& image);
    GprRenderedImageByteStream(const GprRenderedImageByteStream&) = default;

    virtual int32_t GetBytesPerPixel() const = 0;
    // Fetches the samples of pixels first to end.
    virtual void FillSamples(int64_t first, int64_t end);
    // Appends the bytes of the pixels that were fetched.
    virtual void AppendBytes(GBuffer& out) = 0;

    GprRenderedImage& image_;
    int32_t processCount_;
    std::vector<double> samples_;

  private:
    int64_t position_ = 0;  // index of the next pixel
    GBuffer pending_;       // bytes of a pixel that a request cut in two
};

// One byte for each component of the image's colour space. Spot colours are folded into the process colour.
class GprRenderedImageOutputPreviewStream : public GprRenderedImageByteStream {
  public:
    explicit GprRenderedImageOutputPreviewStream(GprRenderedImage& image);
    std::unique_ptr<GInStream> Clone() override;

  protected:
    int32_t GetBytesPerPixel() const override { return processCount_; }
    void AppendBytes(GBuffer& out) override;

  private:
    GprSpotFolder folder_;
};
