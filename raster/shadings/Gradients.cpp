#include "raster/shadings/Gradients.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/GGuards.h"
#include "raster/paths/RegionBuilder.h"

namespace GraphicsTools {

namespace {

constexpr double kInfinity = std::numeric_limits<double>::infinity();

// A quantity that grows evenly over the picture, and the values at which it is painted.
struct Band {
    double x, y, constant;
    double low, high;
};

// A band that could pass between the pixels gets the width of one.
Band AtLeastOnePixelWide(Band band) {
    const double lacking = std::max(std::abs(band.x), std::abs(band.y)) - (band.high - band.low);
    if (band.low < band.high && lacking > 0 && std::isfinite(lacking))
        band.low -= lacking / 2, band.high += lacking / 2;
    return band;
}

// The pixels at which all quantities are in their bands.
RessPtr RegionOfBands(const RessBounds& clip, std::vector<Band> bands) {
    for (Band& band : bands) band = AtLeastOnePixelWide(band);
    RegionBuilder region;
    for (int32_t y = clip.y0; y < clip.y1; ++y) {
        double first = clip.x0, end = clip.x1;
        for (const Band& band : bands) {
            const double start = band.y * y + band.constant;
            if (band.x == 0) {
                if (!(start >= band.low && start <= band.high)) end = first;
                continue;
            }
            const auto [a, b] = std::minmax({(band.low - start) / band.x, (band.high - start) / band.x});
            first = std::max(first, std::ceil(a));
            end = std::min(end, std::floor(b) + 1);
        }
        if (first < end) region.GetSpans().push_back({static_cast<int32_t>(first), static_cast<int32_t>(end)});
        region.FinishBand(y, y + 1);
    }
    return region.Take();
}

double ClampTo(double value, double low, double high) {
    return value > low ? value < high ? value : high : low;
}

}  // namespace

ShadingType1Resolver::ShadingType1Resolver(const GMatrix& toDomain, const GRect& domain,
                                           std::vector<FunctionPtr> functions)
    : toDomain_(toDomain), domain_(domain), functions_(std::move(functions)) {
    int32_t largest = 0;
    for (const FunctionPtr& function : functions_) largest = std::max(largest, function->outputs);
    results_.resize(static_cast<size_t>(largest));
}

void ShadingType1Resolver::Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) {
    for (size_t i = 0; i < count; ++i, x += pitch, out += components) {
        const Point p = toDomain_.Transform({static_cast<double>(x), static_cast<double>(y)});
        const double in[] = {ClampTo(p.x, domain_.x0, domain_.x1), ClampTo(p.y, domain_.y0, domain_.y1)};
        if (functions_.size() == 1) {
            functions_[0]->Evaluate(in, results_.data());
            for (size_t j = 0; j < components; ++j) out[j] = static_cast<float>(results_[j]);
            continue;
        }
        for (size_t j = 0; j < components; ++j) {
            functions_[j]->Evaluate(in, results_.data());
            out[j] = static_cast<float>(results_[0]);
        }
    }
}

RessPtr ShadingType1Resolver::GetRegion(const RessBounds& clip) const {
    const GMatrix& m = toDomain_;
    return RegionOfBands(clip, {{m.a, m.c, m.e, domain_.x0, domain_.x1}, {m.b, m.d, m.f, domain_.y0, domain_.y1}});
}

ShadingType2Resolver::ShadingType2Resolver(const GMatrix& toShading, Point p0, Point p1, double t0, double t1)
    : isPoint_(p0 == p1), sx_(0), sy_(0), s_(1), t0_(t0), t1_(t1) {
    if (isPoint_) return;
    const double dx = p1.x - p0.x, dy = p1.y - p0.y, square = dx * dx + dy * dy;
    sx_ = (toShading.a * dx + toShading.b * dy) / square;
    sy_ = (toShading.c * dx + toShading.d * dy) / square;
    s_ = ((toShading.e - p0.x) * dx + (toShading.f - p0.y) * dy) / square;
}

void ShadingType2Resolver::Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) {
    double s = sx_ * x + sy_ * y + s_;
    for (size_t i = 0; i < count; ++i, s += sx_ * pitch, out += components) {
        *out = static_cast<float>(t0_ + ClampTo(s, 0, 1) * (t1_ - t0_));
    }
}

RessPtr ShadingType2Resolver::GetRegion(const RessBounds& clip, bool extend0, bool extend1) const {
    if (isPoint_ && !extend1) return nullptr;
    return RegionOfBands(clip, {{sx_, sy_, s_, extend0 ? -kInfinity : 0, extend1 ? kInfinity : 1}});
}

ShadingType3Resolver::ShadingType3Resolver(const GMatrix& toShading, const Circle& first, const Circle& last, double t0,
                                           double t1, bool extend0, bool extend1)
    : toShading_(toShading),
      first_(first),
      dx_(last.x - first.x),
      dy_(last.y - first.y),
      dr_(last.r - first.r),
      a_(dx_ * dx_ + dy_ * dy_ - dr_ * dr_),
      t0_(t0),
      t1_(t1),
      lowest_(extend0 ? -kInfinity : 0),
      highest_(extend1 ? kInfinity : 1) {}

bool ShadingType3Resolver::IsPainted(double s) const {
    return s >= lowest_ && s <= highest_ && first_.r + s * dr_ >= 0;
}

bool ShadingType3Resolver::FindCircle(Point p, double& s) const {
    const double px = p.x - first_.x, py = p.y - first_.y;
    const double half = dx_ * px + dy_ * py + dr_ * first_.r, c = px * px + py * py - first_.r * first_.r;
    // Where one circle touches the other from inside, the equation is linear.
    if (std::abs(a_) <= 1e-9 * (dx_ * dx_ + dy_ * dy_ + dr_ * dr_)) {
        s = c / (2 * half);
        return IsPainted(s);
    }
    const double discriminant = half * half - a_ * c;
    if (!(discriminant >= 0)) return false;
    const double root = std::sqrt(discriminant), q = half >= 0 ? half + root : half - root;
    const auto [smaller, larger] = std::minmax({q / a_, q == 0 ? 0 : c / q});
    s = IsPainted(larger) ? larger : smaller;
    return IsPainted(s);
}

void ShadingType3Resolver::Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) {
    for (size_t i = 0; i < count; ++i, x += pitch, out += components) {
        double s = 0;
        FindCircle(toShading_.Transform({static_cast<double>(x), static_cast<double>(y)}), s);
        *out = static_cast<float>(t0_ + ClampTo(s, 0, 1) * (t1_ - t0_));
    }
}

RessPtr ShadingType3Resolver::GetRegion(const RessBounds& clip) const {
    RegionBuilder region;
    for (int32_t y = clip.y0; y < clip.y1; ++y) {
        auto& spans = region.GetSpans();
        bool inside = false;
        for (int32_t x = clip.x0; x < clip.x1; ++x) {
            double s;
            const bool painted = FindCircle(toShading_.Transform({static_cast<double>(x), static_cast<double>(y)}), s);
            if (painted && !inside) spans.push_back({x, clip.x1});
            if (!painted && inside) spans.back().x1 = x;
            inside = painted;
        }
        region.FinishBand(y, y + 1);
    }
    return region.Take();
}

}  // namespace GraphicsTools
