#include "renderer/images/GprImageSampling.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "colour/spaces/GOColorSpaceResource.h"
#include "model/document/GOObjectFactory.h"
#include "renderer/images/GprImageAverager.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprPaintTools.h"

// Nearly all images stand upright or are turned by quarters. Their rows and columns are those of the device, and the
// averager does all the work. Any other image is first averaged into cells that are small against a device pixel, and
// each cell is then laid on the device as the parallelogram that it is there.

namespace {

// An image that strays by less than this many device pixels from the rows and columns stands upright.
constexpr double kUpright = 1.0 / 16;
// Device pixels have at least so many cells on each side, where the image is fine enough.
constexpr double kCellsPerPixel = 3;

// A strip has about so many pixels, which stay in the processor's cache.
constexpr int32_t kPixelsOfStrip = 2048;

// Turned: the image's rows are the device's columns.
enum class Stance { Upright, Turned, Askew };

Stance GetStance(const GMatrix& matrix) {
    if (std::abs(matrix.b) < kUpright && std::abs(matrix.c) < kUpright) return Stance::Upright;
    return std::abs(matrix.a) < kUpright && std::abs(matrix.d) < kUpright ? Stance::Turned : Stance::Askew;
}

// From pixels of the image, the first at the top left, to the device.
GMatrix GetPixelMatrix(const GMatrix& matrix, int32_t width, int32_t height) {
    return GMatrix{1.0 / width, 0, 0, -1.0 / height, 0, 1} * matrix;
}

// The planes of a raster while weighted colours are added up in them.
class Accumulator {
  public:
    Accumulator(GprRaster& raster, int32_t components)
        : raster_(raster),
          colors_(static_cast<size_t>(std::min(components, raster.GetProcessCount()))),
          hasAlpha_(components > raster.GetProcessCount()) {}

    void Add(int32_t x, int32_t y, const double* pixel, double weight) {
        const size_t i = raster_.IndexOf(x, y);
        double* const samples = raster_.Samples() + i * raster_.GetChannelCount();
        const double shown = hasAlpha_ ? pixel[colors_] * weight : weight;
        raster_.Opacity()[i] += weight;
        if (shown == 0) return;
        double& sum = raster_.Shape()[i];
        if (sum == 0) std::fill_n(samples, colors_, 0.0);
        for (size_t j = 0; j < colors_; ++j) samples[j] += pixel[j] * shown;
        sum += shown;
    }

    // The only colour that a pixel gets.
    void Set(int32_t x, int32_t y, const double* pixel) {
        const size_t i = raster_.IndexOf(x, y);
        double* const samples = raster_.Samples() + i * raster_.GetChannelCount();
        for (size_t j = 0; j < colors_; ++j) samples[j] = pixel[j];
        raster_.Shape()[i] = hasAlpha_ ? pixel[colors_] : 1;
        raster_.Opacity()[i] = 1;
    }

    void Finish() {
        for (size_t i = 0; i < raster_.GetPixelCount(); ++i) {
            double &shown = raster_.Shape()[i], &sum = raster_.Opacity()[i];
            if (sum == 0) continue;
            double* const samples = raster_.Samples() + i * raster_.GetChannelCount();
            for (size_t j = 0; j < colors_ && shown != 0; ++j) samples[j] /= shown;
            shown /= sum;
            sum = 1;
        }
    }

  private:
    GprRaster& raster_;
    size_t colors_;
    bool hasAlpha_;
};

class Sampler {
  public:
    Sampler(GprImageSource& source, GprRaster& raster, GprRasterizer& rasterizer)
        : source_(source), area_(raster.GetRect()), out_(raster, source.GetComponentCount()), rasterizer_(rasterizer) {}

    void Sample(const GMatrix& matrix) {
        const GMatrix pixels = GetPixelMatrix(matrix, source_.width, source_.height);
        const Stance stance = GetStance(matrix);
        stance == Stance::Askew ? SampleAskew(pixels) : SampleUpright(pixels, stance == Stance::Turned);
    }

  private:
    void SampleUpright(const GMatrix& pixels, bool turned) {
        const double alongRow = turned ? pixels.b : pixels.a, alongColumn = turned ? pixels.c : pixels.d;
        if (alongRow == 0 || alongColumn == 0) return;
        auto across = GprMakeImageSpans(turned ? pixels.f : pixels.e, alongRow, source_.width, source_,
                                        turned ? area_.y0 : area_.x0, turned ? area_.y1 : area_.x1);
        auto down = GprMakeImageSpans(turned ? pixels.e : pixels.f, alongColumn, source_.height, source_,
                                      turned ? area_.x0 : area_.y0, turned ? area_.x1 : area_.y1);
        GprImageAverager averager(source_, std::move(across), std::move(down));
        while (averager.Next()) {
            const double* pixel = averager.GetMeans().data();
            const int32_t row = averager.GetRowCell();
            for (const GprImageSpan& column : averager.GetColumns()) {
                out_.Set(turned ? row : column.cell, turned ? column.cell : row, pixel);
                pixel += source_.GetComponentCount();
            }
        }
    }

    void SampleAskew(const GMatrix& pixels) {
        const int32_t columns = CountCells(std::hypot(pixels.a, pixels.b), source_.width, source_.GetRowWidth());
        const int32_t rows = CountCells(std::hypot(pixels.c, pixels.d), source_.height, source_.GetRowCount());
        const double perColumn = static_cast<double>(columns) / source_.width;
        const double perRow = static_cast<double>(rows) / source_.height;
        const GMatrix cells = GMatrix{1 / perColumn, 0, 0, 1 / perRow, 0, 0} * pixels;
        const GprPixelRect visible = GetVisibleCells(cells, columns, rows);
        if (visible.IsEmpty()) return;

        GprImageAverager averager(source_,
                                  GprMakeImageSpans(0, perColumn, source_.width, source_, visible.x0, visible.x1),
                                  GprMakeImageSpans(0, perRow, source_.height, source_, visible.y0, visible.y1));
        prints_.resize(kPhases * kPhases);
        const bool areSmall =
            std::hypot(cells.a, cells.b) <= kLargestPrint && std::hypot(cells.c, cells.d) <= kLargestPrint;
        while (averager.Next()) {
            const double* pixel = averager.GetMeans().data();
            for (const GprImageSpan& column : averager.GetColumns()) {
                const GPoint corner =
                    cells.Transform({static_cast<double>(column.cell), static_cast<double>(averager.GetRowCell())});
                areSmall ? StampPrint(cells, corner, pixel) : FillCell(cells, corner, pixel);
                pixel += source_.GetComponentCount();
            }
        }
        out_.Finish();
    }

    static int32_t CountCells(double side, int32_t pixels, int32_t delivered) {
        const double wanted = std::ceil(side * pixels * kCellsPerPixel);
        return wanted < delivered ? std::max(static_cast<int32_t>(wanted), 1) : delivered;
    }

    GprPixelRect GetVisibleCells(const GMatrix& cells, int32_t columns, int32_t rows) const {
        if (cells.a * cells.d - cells.b * cells.c == 0) return {};
        GRect bounds{static_cast<double>(area_.x0), static_cast<double>(area_.y0), static_cast<double>(area_.x1),
                     static_cast<double>(area_.y1)};
        bounds.Transform(cells.GetInverse());
        const auto limit = [](double value, int32_t highest) { return std::clamp(GToInt32(value), 0, highest); };
        return {limit(std::floor(bounds.x0), columns), limit(std::floor(bounds.y0), rows),
                limit(std::ceil(bounds.x1), columns), limit(std::ceil(bounds.y1), rows)};
    }

    static GMatrix MoveTo(const GMatrix& cells, double x, double y) {
        return {cells.a, cells.b, cells.c, cells.d, x, y};
    }

    void Add(const GprScanlines& mask, int32_t dx, int32_t dy, const double* pixel) {
        for (const GprScanlines::Row& row : mask.GetRows()) {
            const int32_t y = row.y + dy;
            if (y < area_.y0 || y >= area_.y1) continue;
            for (uint32_t i = 0; i < row.count; ++i) {
                const GprScanlines::Span& span = mask.GetSpans(row)[i];
                const uint8_t* const covers = mask.GetCovers(span);
                const int32_t end = std::min(span.End() + dx, area_.x1);
                for (int32_t x = std::max(span.x + dx, area_.x0); x < end; ++x) {
                    out_.Add(x, y, pixel, covers[span.IsSolid() ? 0 : x - dx - span.x] / 255.0);
                }
            }
        }
    }

    void FillCell(const GMatrix& cells, GPoint corner, const double* pixel) {
        GprTransformedRectangleMask(rasterizer_, {0, 0, 1, 1}, MoveTo(cells, corner.x, corner.y), area_, mask_);
        Add(mask_, 0, 0, pixel);
    }

    // All cells have the same shape, and some places within a pixel on each axis are enough.
    void StampPrint(const GMatrix& cells, GPoint corner, const double* pixel) {
        const double x = corner.x + 0.5 / kPhases, y = corner.y + 0.5 / kPhases;
        const double left = std::floor(x), top = std::floor(y);
        // Just below 0, the fraction is rounded to 1.
        const auto phaseOf = [](double fraction) { return std::min(GToInt32(fraction * kPhases), kPhases - 1); };
        const int32_t phaseX = phaseOf(x - left), phaseY = phaseOf(y - top);
        std::optional<GprScanlines>& print = prints_[static_cast<size_t>(phaseY * kPhases + phaseX)];
        if (!print) {
            print.emplace();
            const int32_t reach = 2 * kLargestPrint + 2;
            GprTransformedRectangleMask(
                rasterizer_, {0, 0, 1, 1},
                MoveTo(cells, static_cast<double>(phaseX) / kPhases, static_cast<double>(phaseY) / kPhases),
                {-reach, -reach, reach, reach}, *print);
        }
        Add(*print, static_cast<int32_t>(left), static_cast<int32_t>(top), pixel);
    }

    static constexpr int32_t kPhases = 32;
    static constexpr int32_t kLargestPrint = 16;

    GprImageSource& source_;
    GprPixelRect area_;
    Accumulator out_;
    GprRasterizer& rasterizer_;
    GprScanlines mask_;
    std::vector<std::optional<GprScanlines>> prints_;
};

// A Decode array may lead out of the colour space, as one that raises the contrast does.
void LimitToSpace(const GprImageSource& source, GprRaster& raster) {
    GODecodeRanges limits;
    raster.GetColorContext().space->GetDefaultDecode(limits);
    const size_t channels = raster.GetChannelCount();
    for (int32_t i = 0; i < std::min(limits.GetCount(), source.GetComponentCount()); ++i) {
        const auto [low, high] = limits[i];
        const auto [first, last] = source.ranges[static_cast<size_t>(i)];
        if (!(low <= high) || (std::min(first, last) >= low && std::max(first, last) <= high)) continue;
        double* sample = raster.Samples() + i;
        for (size_t pixel = 0; pixel < raster.GetPixelCount(); ++pixel, sample += channels) {
            *sample = std::clamp(*sample, low, high);
        }
    }
}

}  // namespace

GprImageSampler::GprImageSampler(const GOImageInterface& image, const GMatrix& matrix, const GprImageMasking& masking,
                                 const GprColorContext& context, GprPaintTools& tools)
    : matrix_(matrix),
      source_(tools.images.Open(image, matrix, masking)),
      context_(context.Plain()),
      rasterizer_(tools.rasterizer) {
    context_.isOutputSpace = false;
    context_.space = source_->space;
    if (!context_.space) context_.space = GOObjectFactory::Get()->GetDeviceGray();
}

GprImageSampler::~GprImageSampler() = default;

bool GprImageSampler::HasJoinedMask() const {
    return source_->hasMask;
}

std::unique_ptr<GprRaster> GprImageSampler::Sample(const GprPixelRect& area, int32_t finer) {
    const GprPixelRect fine{area.x0 * finer, area.y0 * finer, area.x1 * finer, area.y1 * finer};
    auto raster = std::make_unique<GprRaster>(fine, context_);
    Sampler(*source_, *raster, rasterizer_).Sample(GetMatrix(finer));
    LimitToSpace(*source_, *raster);
    return raster;
}

std::vector<GprPixelRect> GprImageSampler::CutIntoStrips(const GprPixelRect& area, int32_t finer) const {
    const Stance stance = GetStance(GetMatrix(finer));
    if (stance == Stance::Askew || area.IsEmpty()) return {area};
    const bool turned = stance == Stance::Turned;
    const int32_t step = std::max(kPixelsOfStrip / (finer * finer) / (turned ? area.Height() : area.Width()), 1);
    const int32_t end = turned ? area.x1 : area.y1;
    std::vector<GprPixelRect> strips;
    for (int32_t from = turned ? area.x0 : area.y0; from < end; from += step) {
        const int32_t to = std::min(from + step, end);
        strips.push_back(turned ? GprPixelRect{from, area.y0, to, area.y1} : GprPixelRect{area.x0, from, area.x1, to});
    }
    // The first row lies at the top of the unit square.
    if ((turned ? matrix_.c : matrix_.d) > 0) std::reverse(strips.begin(), strips.end());
    return strips;
}
