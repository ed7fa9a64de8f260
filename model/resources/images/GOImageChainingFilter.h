#pragma once

#include <memory>
#include <utility>

#include "model/resources/images/GOImageFilter.h"

// A filter over another one. It passes everything on; derived classes change what they are for. It needs a source
// before anything is asked of it.
class GOImageChainingFilter : public GOImageFilter {
  public:
    explicit GOImageChainingFilter(std::unique_ptr<GOImageFilter> source = nullptr) : source_(std::move(source)) {}

    virtual void SetSource(std::unique_ptr<GOImageFilter> source) { source_ = std::move(source); }

    int32_t GetSize(int32_t& width, int32_t& height) const override { return source_->GetSize(width, height); }
    int32_t GetComponentCount() const override { return source_->GetComponentCount(); }
    int32_t GetBitsPerComponent() const override { return source_->GetBitsPerComponent(); }
    GOColorSpaceResource* GetColorSpace() const override { return source_->GetColorSpace(); }
    bool IsImageMask() const override { return source_->IsImageMask(); }
    bool ReadPixels(GArray<double>& out, int32_t count) override { return source_->ReadPixels(out, count); }
    void Reset() override { source_->Reset(); }
    bool KeepsSampleValues() const override { return source_->KeepsSampleValues(); }

  private:
    std::unique_ptr<GOImageFilter> source_;
};
