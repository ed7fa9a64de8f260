#pragma once

#include "filters/general/GPNGFilter.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Applies one PNG filter to every row and puts the filter's byte before it. An impossible row size throws
// GSimpleException 2452. Can't be cloned or reset.
class GPNGEncode : public GInStream {
  public:
    GPNGEncode(GPNGFilter filter, GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    bool EncodeRow(GBuffer& out);

    GPNGFilter filter_;
    GStreamSource source_;
    int32_t rowSize_;
    int32_t pixelSize_;
    GBuffer row_;
    GBuffer above_;
    GFilterOutput output_;
    bool ended_ = false;
};

template <GPNGFilter Filter>
class GPNGFilterEncode : public GPNGEncode {
  public:
    GPNGFilterEncode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GPNGEncode(Filter, std::move(source), columns, colors, bitsPerComponent) {}
};
using GPNGNoneEncode = GPNGFilterEncode<GPNGFilter::None>;
using GPNGSubEncode = GPNGFilterEncode<GPNGFilter::Sub>;
using GPNGUpEncode = GPNGFilterEncode<GPNGFilter::Up>;
using GPNGAvgEncode = GPNGFilterEncode<GPNGFilter::Average>;
using GPNGPaethEncode = GPNGFilterEncode<GPNGFilter::Paeth>;
