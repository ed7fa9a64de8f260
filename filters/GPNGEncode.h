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

    Filter _filter;
    GStreamSource _source;
    int32_t _rowSize;
    int32_t _pixelSize;
    GBuffer _current;
    GBuffer _previous;
    GBuffer _encoded;
    int32_t _delivered = 0;
    bool _ended = false;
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
