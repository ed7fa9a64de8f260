#pragma once

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Predictor 2: every sample is stored as its difference from the same sample of the pixel to its left. Impossible row
// sizes and sample depths throw GSimpleException 2452. Neither class can be cloned.
class GTIFFPredictor : public GInStream {
  public:
    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;

  protected:
    GTIFFPredictor(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent);

    // Converts length bytes of a row where they lie.
    virtual void ConvertRow(uint8_t* row, int32_t length) const = 0;

    GStreamSource source_;
    int32_t colors_;
    int32_t bitsPerComponent_;
    GFilterOutput output_;

  private:
    bool ConvertRows(GBuffer& out, int32_t wanted);

    int32_t rowSize_;
    GBuffer rows_;
};

class GTIFFPred2Decode : public GTIFFPredictor {
  public:
    GTIFFPred2Decode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GTIFFPredictor(std::move(source), columns, colors, bitsPerComponent) {}
    void Reset() override;

  private:
    void ConvertRow(uint8_t* row, int32_t length) const override;
};

class GTIFFPred2Encode : public GTIFFPredictor {
  public:
    GTIFFPred2Encode(GStreamSource source, int32_t columns, int32_t colors, int32_t bitsPerComponent)
        : GTIFFPredictor(std::move(source), columns, colors, bitsPerComponent) {}
    // Can't restart.
    void Reset() override {}

  private:
    void ConvertRow(uint8_t* row, int32_t length) const override;
};
