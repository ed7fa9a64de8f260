#include "renderer/GprPatternCell.h"

#include <algorithm>
#include <cmath>

#include "colour/spaces/GOTilingColorSpace.h"
#include "foundation/GGuards.h"

namespace {

// Places looked at in each direction of a pixel, and the size at which cells are painted for them.
constexpr int32_t kSamples = 4;
constexpr int32_t kLargestPicture = 1024;
// Cells that are to be averaged still have an inside.
constexpr int32_t kSmallestPicture = 8;
// How many neighbours may reach over one place when the box is larger than the steps.
constexpr double kMostOverlaps = 4;

double LengthOf(double x, double y) {
    return std::hypot(x, y);
}

int32_t PictureSide(double pixels) {
    // A cell of many pixels has edges that are smooth enough with fewer places.
    const double samples = pixels > 64 ? kSamples / 2 : kSamples;
    return static_cast<int32_t>(std::clamp<double>(std::ceil(pixels * samples), kSmallestPicture, kLargestPicture));
}

}  // namespace

GprTiling GprTiling::Of(const GOTilingColorSpace& pattern) {
    GprTiling tiling{{}, std::abs(pattern.GetXStep()), std::abs(pattern.GetYStep())};
    pattern.GetBBox(tiling.box);
    const auto isStep = [](double step) { return step > 0 && std::isfinite(step); };
    if (!isStep(tiling.xStep)) tiling.xStep = tiling.box.GetWidth();
    if (!isStep(tiling.yStep)) tiling.yStep = tiling.box.GetHeight();
    return tiling;
}

GprTilingRange::GprTilingRange(const GprTiling& tiling, const GRect& area)
    : firstColumn(std::floor((area.x0 - tiling.box.x1) / tiling.xStep) + 1),
      endColumn(std::ceil((area.x1 - tiling.box.x0) / tiling.xStep)),
      firstRow(std::floor((area.y0 - tiling.box.y1) / tiling.yStep) + 1),
      endRow(std::ceil((area.y1 - tiling.box.y0) / tiling.yStep)) {}

double GprTilingRange::GetCount() const {
    return std::max(0.0, endColumn - firstColumn) * std::max(0.0, endRow - firstRow);
}

GprPatternCell::GprPatternCell(const GprTiling& tiling, const GMatrix& toDevice) : tiling_(tiling) {
    const double xScale = LengthOf(toDevice.a, toDevice.b), yScale = LengthOf(toDevice.c, toDevice.d);
    averageX_ = tiling.xStep * xScale < 1;
    averageY_ = tiling.yStep * yScale < 1;
    width_ = PictureSide(tiling_.box.GetWidth() * xScale);
    height_ = PictureSide(tiling_.box.GetHeight() * yScale);
}

GMatrix GprPatternCell::GetMatrix() const {
    const double x = width_ / tiling_.box.GetWidth(), y = height_ / tiling_.box.GetHeight();
    return {x, 0, 0, y, -tiling_.box.x0 * x, -tiling_.box.y0 * y};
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
    // Averaged, cells fill their steps: gaps make them paler, overlaps can't make them more than full.
    if (averageX_) AverageColumns(std::min(1.0, tiling_.box.GetWidth() / tiling_.xStep));
    if (averageY_) AverageRows(std::min(1.0, tiling_.box.GetHeight() / tiling_.yStep));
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

// Cells that lie over one another are composited in their order.
void GprPatternCell::AddSample(GPoint place, double* sum) const {
    const GprTilingRange cells(tiling_, {place.x, place.y, place.x, place.y});
    // A place right on an edge belongs to the cell that begins there.
    const double lastColumn = averageX_ ? 0 : std::floor((place.x - tiling_.box.x0) / tiling_.xStep);
    const double lastRow = averageY_ ? 0 : std::floor((place.y - tiling_.box.y0) / tiling_.yStep);
    const double firstColumn = averageX_ ? 0 : std::max(cells.firstColumn, lastColumn - kMostOverlaps);
    const double firstRow = averageY_ ? 0 : std::max(cells.firstRow, lastRow - kMostOverlaps);
    const GMatrix toPicture = GetMatrix();
    for (double row = firstRow; row <= lastRow; ++row) {
        for (double column = firstColumn; column <= lastColumn; ++column) {
            const GPoint at = toPicture.Transform({place.x - column * tiling_.xStep, place.y - row * tiling_.yStep});
            const int32_t x = averageX_ ? 0 : std::clamp(GToInt32(at.x), 0, width_ - 1);
            const int32_t y = averageY_ ? 0 : std::clamp(GToInt32(at.y), 0, height_ - 1);
            const float* pixel = &picture_[static_cast<size_t>(y * width_ + x) * stride_];
            const double kept = 1 - pixel[1];
            sum[0] = sum[0] + pixel[0] - sum[0] * pixel[0];
            for (size_t j = 1; j < stride_; ++j) sum[j] = sum[j] * kept + pixel[j];
        }
    }
}

void GprPatternCell::Paint(const GMatrix& toDevice, const GprScanlines& mask, GprRaster& out) const {
    const GMatrix toPattern = toDevice.GetInverse();
    const GprPixelRect& area = out.GetRect();
    const size_t channels = stride_ - 2;
    std::vector<double> pixel(stride_), sample(stride_);
    constexpr double kWeight = 1.0 / (kSamples * kSamples);
    const auto paintPixel = [&](int32_t x, int32_t y) {
        std::fill(pixel.begin(), pixel.end(), 0.0);
        for (int32_t i = 0; i < kSamples * kSamples; ++i) {
            const double dx = (i % kSamples + 0.5) / kSamples, dy = (i / kSamples + 0.5) / kSamples;
            std::fill(sample.begin(), sample.end(), 0.0);
            AddSample(toPattern.Transform({x + dx, y + dy}), sample.data());
            for (size_t j = 0; j < stride_; ++j) pixel[j] += sample[j] * kWeight;
        }
        if (pixel[1] <= 0) return;
        const size_t at = out.IndexOf(x, y);
        out.Shape()[at] = std::min(pixel[0], 1.0);
        out.Opacity()[at] = std::min(pixel[1] / pixel[0], 1.0);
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
