#pragma once

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Applies one PNG filter to every row and puts the filter's byte before it. An impossible row size throws
// GSimpleException 2452. Can't be cloned or reset.
class GPNGEncode : public GInStream {
  public:
    enum class Filter : uint8_t { None, Sub, Up, Average, Paeth };

    GPNGEncode(Filter filter, GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool EncodeRow();

    Filter filter_;
    GStreamSource source_;
    int32_t rowSize_;
    int32_t pixelSize_;
    GBuffer current_;
    GBuffer previous_;
    GBuffer encoded_;
    int32_t delivered_ = 0;
    bool ended_ = false;
};

class GPNGNoneEncode : public GPNGEncode {
  public:
    GPNGNoneEncode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GPNGEncode(Filter::None, std::move(source), columns, colors, bitsPerComponent) {}
};

class GPNGSubEncode : public GPNGEncode {
  public:
    GPNGSubEncode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GPNGEncode(Filter::Sub, std::move(source), columns, colors, bitsPerComponent) {}
};

class GPNGUpEncode : public GPNGEncode {
  public:
    GPNGUpEncode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GPNGEncode(Filter::Up, std::move(source), columns, colors, bitsPerComponent) {}
};

class GPNGAvgEncode : public GPNGEncode {
  public:
    GPNGAvgEncode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GPNGEncode(Filter::Average, std::move(source), columns, colors, bitsPerComponent) {}
};

class GPNGPaethEncode : public GPNGEncode {
  public:
    GPNGPaethEncode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GPNGEncode(Filter::Paeth, std::move(source), columns, colors, bitsPerComponent) {}
};
