#include "model/resources/images/GOImageFilterSource.h"

#include "model/resources/images/GOImageInterface.h"

GOImageFilterSource::GOImageFilterSource(const GOImageInterface& image, bool decode)
    : image_(image),
      decode_(decode),
      samples_(std::make_unique<GOImageSamples>(image, GArray<int32_t>(), decode, GOImageRows::kWhole)) {}

void GOImageFilterSource::SetColorKeyMask(const GArray<int32_t>& ranges) {
    samples_ = std::make_unique<GOImageSamples>(image_, ranges, decode_, GOImageRows::kWhole);
    position_ = length_ = 0;
}

int32_t GOImageFilterSource::GetSize(int32_t& width, int32_t& height) const {
    width = samples_->GetRows().GetWidth();
    height = samples_->GetRows().GetHeight();
    return width;
}

bool GOImageFilterSource::IsImageMask() const {
    return image_.IsImageMask();
}

void GOImageFilterSource::Reset() {
    samples_->Reset();
    position_ = length_ = 0;
}

double GOImageFilterSource::GetComponent(int32_t pixel, int32_t component) const {
    const int32_t index = pixel * GetComponentCount() + component;
    int32_t sample = 0;
    switch (samples_->GetForm()) {
        case GOImageSamples::Form::Bits:
            sample = row_[pixel / 8] >> (7 - pixel % 8) & 1;
            break;
        case GOImageSamples::Form::Bytes:
            sample = row_[index];
            break;
        case GOImageSamples::Form::Words:
            sample = reinterpret_cast<const uint16_t*>(row_)[index];
            break;
    }
    const auto [low, high] = samples_->GetRange(component);
    return low + sample * (high - low) / samples_->GetHighestSample();
}

bool GOImageFilterSource::ReadPixels(GArray<double>& out, int32_t count) {
    out.RemoveAll();
    for (; count > 0; --count) {
        if (position_ == length_) {
            row_ = samples_->Read();
            position_ = 0;
            length_ = row_ ? samples_->GetRows().GetPixelsRead() : 0;
            if (!row_) break;
        }
        for (int32_t i = 0; i < GetComponentCount(); ++i) out.Append(GetComponent(position_, i));
        ++position_;
    }
    return !out.IsEmpty();
}
