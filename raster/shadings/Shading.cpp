#include "raster/shadings/Shading.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "foundation/GGuards.h"
#include "raster/shadings/Gradients.h"

namespace GraphicsTools {

namespace {

// Finer than that, no colour can be told from the next one; coarser than that, steps are seen.
constexpr float kFinestTolerance = 1.0f / 4096;
constexpr float kCoarsestTolerance = 0.25f;

float Clamp(float value, ComponentRange range) {
    return value > range.min ? std::min(value, range.max) : range.min;
}

// Where the cell that holds x begins, also left of 0.
int32_t CellStart(int32_t x, int32_t pitch) {
    const int32_t rest = x % pitch;
    return x - (rest < 0 ? rest + pitch : rest);
}

}  // namespace

// The colours that functions of one input give along its interval, in steps that are no wider than a sample. Each is
// evaluated when it is first wanted, and kept: a page has more pixels than a shading has colours. Of a long interval
// only a stretch is seen, so steps that lie far apart share their place in the table.
class Shading::ColourTable {
  public:
    ColourTable(std::vector<FunctionPtr> functions, double t0, double t1, size_t components)
        : functions_(std::move(functions)),
          t0_(t0),
          width_(t1 - t0),
          components_(components),
          known_(kPlaces, -1),
          colours_(kPlaces * components) {
        for (const FunctionPtr& function : functions_) {
            results_.resize(std::max(results_.size(), static_cast<size_t>(function->outputs)));
        }
    }

    float GetWidth() const { return static_cast<float>(std::abs(width_)); }
    // The whole interval is spread over so many samples.
    void SetLength(double samples) { steps_ = std::clamp(GToInt32(std::ceil(samples)), kLeastSteps, kMostSteps); }

    int32_t GetStep(float t) const {
        const double place = (t - t0_) / width_ * steps_;
        return place > 0 ? static_cast<int32_t>(std::min<double>(place + 0.5, steps_)) : 0;
    }
    // Valid until the next call.
    const float* GetColour(int32_t step) {
        const size_t place = static_cast<size_t>(step) % kPlaces;
        float* colour = &colours_[place * components_];
        if (known_[place] != step) {
            Evaluate(t0_ + width_ * step / steps_, colour);
            known_[place] = step;
        }
        return colour;
    }

  private:
    static constexpr int32_t kLeastSteps = 4096;
    static constexpr int32_t kMostSteps = 1 << 24;  // that a float tells apart
    static constexpr size_t kPlaces = kLeastSteps + 1;

    void Evaluate(double t, float* colour) {
        if (functions_.size() == 1) {
            functions_[0]->Evaluate(t, results_.data());
            for (size_t j = 0; j < components_; ++j) colour[j] = static_cast<float>(results_[j]);
            return;
        }
        for (size_t j = 0; j < components_; ++j) {
            functions_[j]->Evaluate(t, results_.data());
            colour[j] = static_cast<float>(results_[0]);
        }
    }

    const std::vector<FunctionPtr> functions_;
    const double t0_, width_;
    const size_t components_;
    int32_t steps_ = kLeastSteps;
    std::vector<int32_t> known_;  // the step that each place holds
    std::vector<float> colours_;
    std::vector<double> results_;
};

bool ColourValue::IsValid() const {
    if (components == 0) return colours.empty() && runs.empty();
    if (colours.size() % components != 0) return false;
    if (!runs.empty() && runs.size() * components != colours.size()) return false;
    return std::all_of(runs.begin(), runs.end(), [](int32_t length) { return length >= 0; }) &&
           std::all_of(colours.begin(), colours.end(), [](float value) { return value >= 0 && value <= 1; });
}

RessPtr ShadingPathToRegion(const Path& path, const RessBounds& clip) {
    RessPtr region = path.ToRegion(clip, {ScanRule::Centres});
    const GRect& box = path.GetBox();
    if (region || box.y1 < clip.y0 || box.y0 >= clip.y1) return region;
    // An outline that only ends a little inside the clip isn't thin.
    const RessBounds allRows{clip.x0, GToInt32(std::floor(box.y0)), clip.x1, GToInt32(std::ceil(box.y1))};
    if (path.ToRegion(allRows, {ScanRule::Centres})) return nullptr;
    return path.ToRegion(clip, {ScanRule::NonZero, 0.2});
}

Shading::Shading(std::vector<ComponentRange> ranges, const GMatrix& matrix, const RessBounds& clip, int32_t pitch,
                 float tolerance)
    : ranges_(std::move(ranges)),
      matrix_(matrix),
      clip_(clip),
      pitch_(std::max(pitch, 1)),
      tolerance_(Clamp(tolerance, {kFinestTolerance, kCoarsestTolerance})) {}

Shading::~Shading() = default;

void Shading::CheckFunctions(const std::vector<FunctionPtr>& functions, int32_t inputs) const {
    const size_t count = functions.size(), components = ranges_.size();
    bool fits = count == 1 || (count == components && count > 0);
    for (const FunctionPtr& function : functions) {
        fits = fits && function && function->inputs == inputs &&
               function->outputs >= (count == 1 ? static_cast<int32_t>(components) : 1);
    }
    if (!fits) throw Exception("Functions don't fit the shading");
}

void Shading::SetFunctions(std::vector<FunctionPtr> functions, double t0, double t1) {
    CheckFunctions(functions, 1);
    table_ = std::make_unique<ColourTable>(std::move(functions), t0, t1, ranges_.size());
}

RessPtr Shading::SetFunctionBased(const GMatrix& matrix, const GRect& domain, std::vector<FunctionPtr> functions) {
    CheckFunctions(functions, 2);
    auto resolver = std::make_unique<ShadingType1Resolver>(matrix_.GetInverse() * matrix.GetInverse(), domain,
                                                           std::move(functions));
    RessPtr region = resolver->GetRegion(clip_);
    resolver_ = std::move(resolver);
    return region;
}

RessPtr Shading::SetAxial(Point p0, Point p1, double t0, double t1, bool extend0, bool extend1) {
    auto resolver = std::make_unique<ShadingType2Resolver>(matrix_.GetInverse(), p0, p1, t0, t1);
    SetLength(std::hypot(p1.x - p0.x, p1.y - p0.y));
    RessPtr region = resolver->GetRegion(clip_, extend0, extend1);
    resolver_ = std::move(resolver);
    return region;
}

RessPtr Shading::SetRadial(const Circle& first, const Circle& last, double t0, double t1, bool extend0, bool extend1) {
    auto resolver = std::make_unique<ShadingType3Resolver>(matrix_.GetInverse(), first, last, t0, t1, extend0, extend1);
    const double length = std::hypot(last.x - first.x, last.y - first.y) + std::abs(last.r - first.r);
    SetLength(length);
    RessPtr region = resolver->GetRegion(clip_);
    resolver_ = std::move(resolver);
    return region || !(length > 0) ? region : GetDot(first.r > last.r ? first : last);
}

// The nearest pixel, for a circle that is small enough to lie between four of them.
RessPtr Shading::GetDot(const Circle& circle) const {
    if (!(circle.r > 0 && 2 * circle.r * GetScale() < std::numbers::sqrt2)) return nullptr;
    const Point centre = matrix_.Transform({circle.x, circle.y});
    const double x = std::round(centre.x), y = std::round(centre.y);
    if (!(x >= clip_.x0 && x < clip_.x1 && y >= clip_.y0 && y < clip_.y1)) return nullptr;
    return MakeRegion({GToInt32(x), GToInt32(y), GToInt32(x) + 1, GToInt32(y) + 1});
}

double Shading::GetScale() const {
    return std::max(std::hypot(matrix_.a, matrix_.b), std::hypot(matrix_.c, matrix_.d));
}

void Shading::SetLength(double length) {
    if (table_) table_->SetLength(length * GetScale() / pitch_);
}

float Shading::GetColourWidth(size_t component) const {
    return table_ ? table_->GetWidth() : ranges_[component].max - ranges_[component].min;
}

void Shading::Resolve(ColourValue& out, int32_t y, int32_t x0, int32_t x1) {
    out.colours.clear();
    out.runs.clear();
    out.components = static_cast<uint32_t>(ranges_.size());
    if (!resolver_ || x0 >= x1) return;

    const int32_t first = CellStart(x0, pitch_);
    const size_t count = static_cast<size_t>((CellStart(x1 - 1, pitch_) - first) / pitch_) + 1;
    const size_t perSample = table_ ? 1 : ranges_.size();
    samples_.resize(count * perSample);
    resolver_->Resolve(y, first + pitch_ / 2, pitch_, count, perSample, samples_.data());
    BuildRuns(samples_.data(), count, out);

    // The outer cells reach beyond the stretch.
    out.runs.front() -= x0 - first;
    out.runs.back() -= first + static_cast<int32_t>(count) * pitch_ - x1;
}

// A colour is compared with the first one of its run, so that a slow drift begins a new run in time.
void Shading::BuildRuns(const float* samples, size_t count, ColourValue& out) const {
    const size_t components = ranges_.size();
    int32_t lastStep = -1;
    for (size_t i = 0; i < count; ++i) {
        if (table_) {
            const int32_t step = table_->GetStep(samples[i]);
            if (std::exchange(lastStep, step) == step) {
                out.runs.back() += pitch_;
                continue;
            }
        }
        const float* colour = table_ ? table_->GetColour(lastStep) : samples + i * components;
        for (size_t j = 0; j < components; ++j) out.colours.push_back(Clamp(colour[j], ranges_[j]));
        const float* next = out.colours.data() + out.colours.size() - components;
        if (!out.runs.empty() && IsSameColour(next - components, next)) {
            out.runs.back() += pitch_;
            out.colours.resize(out.colours.size() - components);
        } else {
            out.runs.push_back(pitch_);
        }
    }
}

bool Shading::IsSameColour(const float* run, const float* next) const {
    for (size_t j = 0; j < ranges_.size(); ++j) {
        const float difference = std::abs(run[j] - next[j]);
        if (difference > tolerance_) return false;
        // Near 0 the eye is more exact.
        if (difference >= tolerance_ / 8 && !(run[j] > next[j] - run[j] && next[j] > run[j] - next[j])) return false;
    }
    return true;
}

}  // namespace GraphicsTools
