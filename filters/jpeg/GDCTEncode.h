#pragma once

#include <memory>

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Encodes rows of interleaved 8-bit samples as a baseline JPEG file with an Adobe marker. colorTransform -1 stores
// three components as YCbCr and others as they are, 0 stores all as they are, 1 also turns four from CMYK into YCCK.
// quality is taken between 0 and 95. A source that ends early throws GSimpleException 2453, libjpeg's failures 2456.
// Can't be cloned or reset.
class GDCTEncode : public GInStream {
  public:
    GDCTEncode(GStreamSource source, int32_t width, int32_t height, int32_t components, int32_t colorTransform,
               int32_t quality);
    ~GDCTEncode() override;

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    struct Compressor;

    void Start();
    bool EncodeRow(GBuffer& out);

    GStreamSource source_;
    int32_t width_;
    int32_t height_;
    int32_t components_;
    int32_t colorTransform_;
    int32_t quality_;
    std::unique_ptr<Compressor> compressor_;
    GBuffer row_;
    GFilterOutput output_;
};
