#include "renderer/painting/GprPatternCell.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"
#include "renderer/GprModule.h"
#include "renderer/coverage/GprGeometry.h"

namespace {

// Cells are painted this much finer than the device's pixels, and looked at in as many places in each direction of a
// pixel. Those of many pixels have edges that are smooth enough with half of that.
constexpr int32_t kSamples = 4;
constexpr double kManyPixels = 64;

constexpr int32_t kLargestPicture = 1024;
// Cells that are to be averaged still have an inside.
constexpr int32_t kSmallestPicture = 8;
// Cells that reach over more neighbours are laid over one another once, in the picture.
constexpr int32_t kMostOverlaps = 4;
// No coordinate of a page is so large that its cells can't be counted.
constexpr double kFarthestCell = 1e9;

double LengthOf(double x, double y) {
    return std::hypot(x, y);
}

int32_t PictureSide(double samples) {
    return static_cast<int32_t>(std::clamp<double>(std::ceil(samples), kSmallestPicture, kLargestPicture));
}

// The largest whole number up to a value that isn't far from 0.
int32_t Floor(double value) {
    const int32_t whole = static_cast<int32_t>(value);
    return whole - (value < whole);
}

}  // namespace

GprPatternCell::GprPatternCell(const GprTiling& tiling, const GMatrix& toDevice) : tiling_(tiling) {
    const GRect& box = tiling.box;
    const double xScale = LengthOf(toDevice.a, toDevice.b), yScale = LengthOf(toDevice.c, toDevice.d);
    const double width = box.GetWidth() * xScale, height = box.GetHeight() * yScale;
    samples_ = std::max(width, height) > kManyPixels ? kSamples / 2 : kSamples;
    width_ = PictureSide(width * samples_);
    height_ = PictureSide(height * samples_);
    const double x = width_ / box.GetWidth(), y = height_ / box.GetHeight();
    matrix_ = {x, 0, 0, y, -box.x0 * x, -box.y0 * y};
    fineness_ = {width_ / width, height_ / height};
    averageX_ = tiling.xStep * xScale < 1;
    averageY_ = tiling.yStep * yScale < 1;
    xStep_ = tiling.xStep * width_ / box.GetWidth();
    yStep_ = tiling.yStep * height_ / box.GetHeight();
    const double overlap = std::max(averageX_ ? 0 : width_ / xStep_, averageY_ ? 0 : height_ / yStep_);
    overlaps_ = GToInt32(std::max(std::ceil(overlap - 1e-6) - 1, 0.0));
}

void GprPatternCell::SetPicture(const GprRaster& picture) {
    const size_t channels = picture.GetChannelCount();
    stride_ = channels + 2;
    picture_.resize(picture.GetPixelCount() * stride_);
    for (size_t i = 0; i < picture.GetPixelCount(); ++i) {
        float* pixel = &picture_[i * stride_];
        const double alpha = picture.Shape()[i] * picture.Opacity()[i];
        pixel[0] = static_cast<float>(picture.Shape()[i]);
        pixel[1] = static_cast<float>(alpha);
        for (size_t j = 0; j < channels; ++j) {
            pixel[2 + j] = static_cast<float>(picture.Samples()[i * channels + j] * alpha);
        }
    }
    const bool meanHasLayers = (averageX_ && width_ >= 2 * xStep_) || (averageY_ && height_ >= 2 * yStep_);
    if (overlaps_ > kMostOverlaps || meanHasLayers) FoldOverlaps();
    // Averaged, cells fill their steps: gaps make them paler, overlaps can't make them more than full.
    if (averageX_) AverageColumns(std::min(1.0, tiling_.box.GetWidth() / tiling_.xStep));
    if (averageY_) AverageRows(std::min(1.0, tiling_.box.GetHeight() / tiling_.yStep));
}

// Leaves a picture of one step each way.
void GprPatternCell::FoldOverlaps() {
    const double across = std::clamp<double>(xStep_, 1, width_), down = std::clamp<double>(yStep_, 1, height_);
    const int32_t width = GToInt32(std::ceil(across)), height = GToInt32(std::ceil(down));
    std::vector<float> folded(static_cast<size_t>(width * height) * stride_);
    for (int32_t row = GToInt32(height_ / down); row >= 0; --row) {
        for (int32_t column = GToInt32(width_ / across); column >= 0; --column) {
            const int32_t left = GToInt32(column * across + 0.5), top = GToInt32(row * down + 0.5);
            for (int32_t i = 0; i < width * height; ++i) {
                AddPixel(left + i % width, top + i / width, &folded[static_cast<size_t>(i) * stride_]);
            }
        }
    }
    picture_ = std::move(folded);
    width_ = width, height_ = height;
    overlaps_ = 0;
}

void GprPatternCell::AverageColumns(double share) {
    const float weight = static_cast<float>(share / width_);
    for (int32_t y = 0; y < height_; ++y) {
        for (size_t j = 0; j < stride_; ++j) {
            float sum = 0;
            for (int32_t x = 0; x < width_; ++x) sum += picture_[static_cast<size_t>(y * width_ + x) * stride_ + j];
            picture_[static_cast<size_t>(y) * stride_ + j] = sum * weight;
        }
    }
    width_ = 1;
    picture_.resize(static_cast<size_t>(height_) * stride_);
}

void GprPatternCell::AverageRows(double share) {
    const float weight = static_cast<float>(share / height_);
    const size_t row = static_cast<size_t>(width_) * stride_;
    for (size_t i = 0; i < row; ++i) {
        float sum = 0;
        for (size_t y = 0; y < static_cast<size_t>(height_); ++y) sum += picture_[y * row + i];
        picture_[i] = sum * weight;
    }
    height_ = 1;
    picture_.resize(row);
}

void GprPatternCell::AddPixel(int32_t x, int32_t y, float* sum) const {
    if (x < 0 || x >= width_ || y < 0 || y >= height_) return;
    const float* pixel = &picture_[static_cast<size_t>(y * width_ + x) * stride_];
    if (pixel[1] == 0) return;
    // Cells that lie over one another are composited.
    const float kept = 1 - pixel[1];
    sum[0] += pixel[0] - sum[0] * pixel[0];
    for (size_t j = 1; j < stride_; ++j) sum[j] = sum[j] * kept + pixel[j];
}

// The place is in pixels of the picture.
void GprPatternCell::AddSample(GPoint place, float* sum) const {
    const double x = averageX_ ? 0 : place.x - Floor(place.x / xStep_) * xStep_;
    const double y = averageY_ ? 0 : place.y - Floor(place.y / yStep_) * yStep_;
    // Those below and to the left come first.
    for (int32_t row = averageY_ ? 0 : overlaps_; row >= 0; --row) {
        for (int32_t column = averageX_ ? 0 : overlaps_; column >= 0; --column) {
            AddPixel(GToInt32(x + column * xStep_), GToInt32(y + row * yStep_), sum);
        }
    }
}

void GprPatternCell::Paint(const GMatrix& toDevice, const GprScanlines& mask, GprRaster& out) const {
    const GMatrix toPicture = toDevice.GetInverse() * GetMatrix();
    const GprPixelRect& area = out.GetRect();
    GRect reach = GprToRect(area);
    reach.Transform(toPicture);
    const double farX = std::max(std::abs(reach.x0), std::abs(reach.x1)) / xStep_;
    const double farY = std::max(std::abs(reach.y0), std::abs(reach.y1)) / yStep_;
    if (!(averageX_ || farX < kFarthestCell) || !(averageY_ || farY < kFarthestCell)) {
        throw GprSimpleException(kGprCellsTooFar);
    }

    const size_t channels = stride_ - 2;
    const int32_t count = samples_ * samples_;
    std::vector<float> pixel(stride_), sample(stride_);
    const auto paintPixel = [&](int32_t x, int32_t y) {
        std::fill(pixel.begin(), pixel.end(), 0.0f);
        for (int32_t i = 0; i < count; ++i) {
            const double dx = (i % samples_ + 0.5) / samples_, dy = (i / samples_ + 0.5) / samples_;
            std::fill(sample.begin(), sample.end(), 0.0f);
            AddSample(toPicture.Transform({x + dx, y + dy}), sample.data());
            for (size_t j = 0; j < stride_; ++j) pixel[j] += sample[j];
        }
        if (pixel[1] <= 0) return;
        const size_t at = out.IndexOf(x, y);
        out.Shape()[at] = std::min(pixel[0] / static_cast<float>(count), 1.0f);
        out.Opacity()[at] = std::min(pixel[1] / pixel[0], 1.0f);
        for (size_t j = 0; j < channels; ++j) out.Samples()[at * channels + j] = pixel[2 + j] / pixel[1];
    };
    for (const GprScanlines::Row& row : mask.GetRows()) {
        if (row.y < area.y0 || row.y >= area.y1) continue;
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = mask.GetSpans(row)[i];
            const int32_t end = std::min(span.End(), area.x1);
            GWorkBudget::SpendPixels(span.Width());
            for (int32_t x = std::max(span.x, area.x0); x < end; ++x) paintPixel(x, row.y);
        }
    }
}
