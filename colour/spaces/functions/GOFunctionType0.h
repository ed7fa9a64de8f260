#pragma once

#include "colour/spaces/functions/GOFunction.h"
#include "foundation/geometry/GSampledFunction.h"

class GADoc;

// A function given by a table of samples in a stream, packed most significant bit first, without gaps. Samples that the
// data doesn't hold are 0.
class GOFunctionType0 : public GOFunction {
  public:
    explicit GOFunctionType0(const GAObject& object) : GOFunction(object) {}
    // Writes the samples into the document, at 8 bits each.
    GOFunctionType0(const GADoc& doc, const GSampledFunction& samples);

    GOFunctionKind GetKind() const override { return GOFunctionKind::Sampled; }
    void Evaluate(const GArray<double>& in, GArray<double>& out) override;

    // As they stand in the stream.
    const GArray<double>& GetSampleValues();
    // Samples for each input.
    const GArray<int32_t>& GetSize();
    // Whether the first input runs from the first sample to the last, with straight lines between them.
    bool SpreadsSamplesOverDomain();
    // The outputs at one point of the grid.
    void GetSample(const GArray<double>& coordinates, GArray<double>& out);

  protected:
    void Load() override;

  private:
    void ReadSamples(const GArray<int32_t>& size, int32_t outputs);
    void StoreSampledFunction(const GADoc& doc);

    GSampledFunction samples_;
};
