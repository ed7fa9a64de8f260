#pragma once

#include "colour/spaces/GOIndexedSpace.h"
#include "model/resources/images/GOImageFilter.h"

// A palette as an image of one row, for the filters that convert images.
class GOIndexedSpcFilterSource : public GOImageFilter {
  public:
    explicit GOIndexedSpcFilterSource(GOIndexedSpace& space) : space_(&space), count_(space.GetHival() + 1) {}

    int32_t GetSize(int32_t& width, int32_t& height) const override { return height = 1, width = count_; }
    int32_t GetComponentCount() const override { return GetColorSpace()->GetComponentCount(); }
    int32_t GetBitsPerComponent() const override { return 8; }
    GOColorSpaceResource* GetColorSpace() const override { return space_->GetBaseSpace(); }
    bool IsImageMask() const override { return false; }
    bool ReadPixels(GArray<double>& out, int32_t count) override;
    void Reset() override { next_ = 0; }
    bool KeepsSampleValues() const override { return true; }

  private:
    const GSharedObject<GOIndexedSpace> space_;
    const int32_t count_;
    int32_t next_ = 0;
};
