#pragma once

#include "model/resources/images/GOImageFilter.h"
#include "model/resources/images/GOImageSamples.h"

// The pixels of an image with their colours decoded: palettes looked up, components in the ranges of their space. Where
// the data end early, so do the pixels.
class GOImageFilterSource : public GOImageFilter {
  public:
    // The image outlives the source. Without decode, components run from 0 to 1 as they are stored.
    explicit GOImageFilterSource(const GOImageInterface& image, bool decode = true);

    // Adds a component behind the colours: 0 where all samples lie in their ranges, two numbers for each component, and
    // 1 elsewhere. Starts again at the first pixel.
    void SetColorKeyMask(const GArray<int32_t>& ranges);

    int32_t GetSize(int32_t& width, int32_t& height) const override;
    int32_t GetComponentCount() const override { return samples_->GetComponentCount(); }
    int32_t GetBitsPerComponent() const override { return samples_->GetRows().GetBitsPerComponent(); }
    GOColorSpaceResource* GetColorSpace() const override { return samples_->GetColorSpace().Get(); }
    bool IsImageMask() const override;
    bool ReadPixels(GArray<double>& out, int32_t count) override;
    void Reset() override;
    bool KeepsSampleValues() const override { return true; }

  private:
    double GetComponent(int32_t pixel, int32_t component) const;

    const GOImageInterface& image_;
    bool decode_;
    std::unique_ptr<GOImageSamples> samples_;
    const uint8_t* row_ = nullptr;
    int32_t position_ = 0;
    int32_t length_ = 0;  // pixels in the row
};
