#pragma once

#include <exception>
#include <memory>

#include "filters/jpx/GJPXHeader.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GStreamSource.h"

// The samples of a JPEG 2000 image in the layout of a PDF image: rows from the top, pixel by pixel, each component with
// as many bits as the first one has, rows padded to whole bytes.
class GAJPXDecodeStream : public GInStream {
  public:
    // What the file says of its image, in full size. Shared with the stream's clones.
    virtual const GSharedObject<GJPXHeader>& GetHeader() const = 0;
};

// Reads the file at construction and decodes it, whole, at the first Read. Both throw GSimpleException 2452 for what
// can't be decoded; data that are cut off give what there is.
//
// What encoders in the field write is taken too: bare code streams, signed samples, components of different depths, and
// chroma components in less than full size. They all come out alike.
class GANativeJPXDecodeStream : public GAJPXDecodeStream {
  public:
    explicit GANativeJPXDecodeStream(GStreamSource encoded);

    const GSharedObject<GJPXHeader>& GetHeader() const override { return header_; }

    // Where the file has a palette, delivers its colours in place of the indices, and the header counts their
    // components. Such an image can't be reduced. Only before the first Read.
    void ApplyPalette();

    // Decodes at 1/2, 1/4, ... of the size, as far as the image has been stored in that way, which saves nearly all of
    // the work. After this call, with 1 too, an image that is too large to be held is made as small as it must be.
    // Only before the first Read.
    void SetReduction(int32_t denominator);
    // Decodes if that hasn't happened yet. The size is the full one divided by the reduction, rounded up.
    int32_t GetReduction();
    int32_t GetDeliveredWidth();
    int32_t GetDeliveredHeight();

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    int64_t Skip(int64_t count) override;
    void Reset() override { position_ = 0; }

  private:
    struct Image {
        GBuffer samples;
        int32_t levels = 0;
        int32_t width = 0;
        int32_t height = 0;
    };

    GANativeJPXDecodeStream(const GANativeJPXDecodeStream&) = default;
    const Image& Decode();

    GSharedObject<GJPXHeader> header_;
    std::shared_ptr<GBuffer> codeStream_;  // until it is decoded
    std::shared_ptr<const Image> image_;
    bool appliesPalette_ = false;
    int32_t levels_ = 0;  // how often the size is halved
    bool mayShrink_ = false;
    int64_t position_ = 0;
    std::exception_ptr failure_;  // of the source
};
