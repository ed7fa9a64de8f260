#pragma once

#include <cstdint>
#include <optional>

#include "foundation/containers/GPair.h"
#include "foundation/geometry/GFunction.h"

// A function given by samples on a regular grid, with linear (order 1) or cubic (order 3) interpolation between them: a
// PDF function of type 0, or any other function sampled for speed.
//
// Samples lie grid point by grid point, n values each, the first input varying fastest. All numbers may come from a
// file: intervals without width count as their low end, and samples that are missing as the low end of their range.
class GSampledFunction : public GFunction {
  public:
    GSampledFunction() = default;
    // Samples another function at the given number of points for each input.
    GSampledFunction(GFunction& function, int32_t samplesPerInput);

    void Evaluate(const GArray<double>& in, GArray<double>& out) override;
    int32_t GetInputCount() override { return domain_.GetCount() / 2; }
    int32_t GetOutputCount() override { return range_.GetCount() / 2; }
    int32_t GetDomainSize() override { return domain_.GetCount(); }
    int32_t GetRangeSize() override { return range_.GetCount(); }
    const GArray<double>* GetDomain() override { return &domain_; }
    const GArray<double>* GetRange() override { return &range_; }

    virtual const GArray<int32_t>& GetSize() { return size_; }
    virtual void SetRange(const GArray<double>& range);
    virtual void SetDomain(const GArray<double>& domain);
    virtual void SetEncode(const GArray<double>& encode);
    virtual void SetDecode(const GArray<double>& decode);
    virtual void SetOrder(int32_t order);
    virtual int32_t GetOrder() { return order_; }
    // sampleRange: for each output the low and high value that the samples span.
    virtual void SetSamples(const GArray<double>& samples, const GArray<int32_t>& size,
                            const GArray<double>& sampleRange);
    virtual void SetSize(const GArray<int32_t>& size);

    const GArray<double>& GetSamples() const { return samples_; }
    const GArray<double>& GetSampleRange() const { return sampleRange_; }
    // Made on first use when none was set: the whole grid, and the range.
    const GArray<double>& GetEncode();
    const GArray<double>& GetDecode();
    // The n output values of one grid point.
    void GetSample(const GArray<double>& coordinates, GArray<double>& out);

  private:
    // Where an input stands in its dimension of the grid: between a sample and the next one.
    struct Place {
        int64_t stride;  // from one sample to the next, in grid points
        int32_t size;
        int32_t sample;
        double fraction;
    };

    void Prepare();
    void Locate(int32_t input, double value);
    void Interpolate(int32_t input, int64_t point, double* out);
    void InterpolateCubic(int32_t input, int64_t point, double* out);
    void ReadSample(int64_t point, double* out) const;
    void DecodeOutputs(GArray<double>& out);

    int32_t order_ = 1;
    GArray<double> domain_;
    GArray<double> range_;
    std::optional<GArray<double>> encode_;
    std::optional<GArray<double>> decode_;
    GArray<double> samples_;
    GArray<int32_t> size_;
    GArray<double> sampleRange_;

    // Scratch of Evaluate, so that it allocates nothing.
    bool prepared_ = false;
    int64_t cost_ = 0;  // of one evaluation, in operations
    GArray<Place> places_;
    GArray<double> neighbours_;  // for each input, the values between which it interpolates
};

// The points of a regular grid over a domain, the first dimension varying fastest.
class GSampleGrid {
  public:
    GSampleGrid(const GArray<double>& domain, int32_t pointsPerDimension);
    // The next point, or false after the last.
    bool Next(GArray<double>& coordinates);

  private:
    GArray<double> domain_;
    int32_t points_;
    GArray<int32_t> position_;  // empty before the first point
};
