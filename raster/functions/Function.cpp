#include "raster/functions/Function.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/text/GString.h"
#include "raster/Geometry.h"

namespace GraphicsTools {

namespace {

constexpr size_t kPowerSteps = 512;

// The second derivatives at N values at unit distance, for a spline that is straight at both ends.
std::vector<double> SplineDerivatives(const std::vector<double>& y) {
    const size_t n = y.size();
    std::vector<double> result(n), u(n);
    for (size_t i = 1; i + 1 < n; ++i) {
        const double p = 0.5 * result[i - 1] + 2;
        result[i] = -0.5 / p;
        u[i] = (3 * (y[i + 1] - 2 * y[i] + y[i - 1]) - 0.5 * u[i - 1]) / p;
    }
    result[n - 1] = 0;
    for (size_t i = n - 1; i-- > 0;) result[i] = result[i] * result[i + 1] + u[i];
    return result;
}

double CubicValue(double y0, double y1, double derivative0, double derivative1, double fraction) {
    const double a = 1 - fraction, b = fraction;
    return a * y0 + b * y1 + ((a * a * a - a) * derivative0 + (b * b * b - b) * derivative1) / 6;
}

}  // namespace

Exception::Exception(const char* text) : GCustomException(kCode, GString(text)), message_(text) {}

void Function::ClampToRange(double* out) const {
    if (range.empty()) return;
    for (size_t j = 0; j < static_cast<size_t>(outputs); ++j) out[j] = Clamp(out[j], range[2 * j], range[2 * j + 1]);
}

void FunctionType0::Validate() {
    if (domain.empty() || range.empty() || size.empty() || samples.empty()) {
        throw Exception("Type 0 function data missing");
    }
    const size_t m = static_cast<size_t>(inputs), n = static_cast<size_t>(outputs);
    bool fits = (encode.empty() || encode.size() == domain.size()) && (decode.empty() || decode.size() == range.size());
    fits = fits && m > 0 && n > 0 && domain.size() >= 2 * m && range.size() >= 2 * n && size.size() >= m;
    uint64_t needed = n;
    for (size_t i = 0; fits && i < m; ++i) {
        fits = size[i] >= 1 && (needed *= static_cast<uint64_t>(size[i])) <= samples.size();
    }
    if (!fits) throw Exception("Inconsistent type 0 function data");
    if (order != 1 && order != 3) throw Exception("Invalid type 0 function order");

    if (*std::max_element(size.begin(), size.begin() + static_cast<ptrdiff_t>(m)) <= 3) order = 1;
    axes_.resize(m);
    sums_.resize(n);
    secondDerivatives_.clear();
    if (order != 3 || m != 1) return;
    std::vector<double> values(static_cast<size_t>(size[0]));
    for (size_t j = 0; j < n; ++j) {
        for (size_t i = 0; i < values.size(); ++i) values[i] = samples[i * n + j];
        const auto derivatives = SplineDerivatives(values);
        secondDerivatives_.insert(secondDerivatives_.end(), derivatives.begin(), derivatives.end());
    }
}

double FunctionType0::EncodeInput(double x, size_t input) const {
    const double low = domain[2 * input], width = domain[2 * input + 1] - low, last = size[input] - 1;
    const double offset = width > 0 ? (ClampInput(x, input) - low) / width : 0;
    if (encode.empty()) return Clamp(last * offset, 0, last);
    const double e0 = encode[2 * input], e1 = encode[2 * input + 1];
    return Clamp(e0 + (e1 - e0) * offset, 0, last);
}

double FunctionType0::Decode(double value, size_t output) const {
    const double r0 = range[2 * output], r1 = range[2 * output + 1];
    if (decode.empty()) return r0 + (r1 - r0) * value;
    const double d0 = decode[2 * output], d1 = decode[2 * output + 1];
    return Clamp(d0 + (d1 - d0) * value, r0, r1);
}

void FunctionType0::Evaluate(double x, double* out) {
    const size_t n = static_cast<size_t>(outputs), count = static_cast<size_t>(size[0]);
    const double e = EncodeInput(x, 0);
    const size_t i = static_cast<size_t>(e);
    const double fraction = e - static_cast<double>(i);
    for (size_t j = 0; j < n; ++j) {
        double value = samples[i * n + j];
        if (i + 1 < count) {
            const double next = samples[(i + 1) * n + j];
            if (order == 3) {
                const size_t at = j * count + i;
                value = CubicValue(value, next, secondDerivatives_[at], secondDerivatives_[at + 1], fraction);
            } else {
                value += (next - value) * fraction;
            }
        }
        out[j] = Decode(value, j);
    }
}

void FunctionType0::Evaluate(const double* in, double* out) {
    if (inputs == 1) return Evaluate(in[0], out);
    int64_t stride = outputs;
    for (size_t i = 0; i < axes_.size(); ++i) {
        const double e = EncodeInput(in[i], i);
        axes_[i] = {stride, static_cast<int32_t>(e), e - std::floor(e)};
        stride *= size[i];
    }
    std::fill(sums_.begin(), sums_.end(), 0.0);
    if (order == 1) {
        AddCorners(axes_.size(), 0, 1, sums_.data());
    } else {
        for (size_t j = 0; j < sums_.size(); ++j) sums_[j] = EvaluateCubic(j);
    }
    for (size_t j = 0; j < sums_.size(); ++j) out[j] = Decode(sums_[j], j);
}

// Corners of the cell without weight are left out, so that only inputs that lie between two points double the work.
void FunctionType0::AddCorners(size_t axis, int64_t index, double weight, double* sums) const {
    if (axis == 0) {
        for (size_t j = 0; j < sums_.size(); ++j) sums[j] += samples[static_cast<size_t>(index) + j] * weight;
        return;
    }
    const Axis& at = axes_[axis - 1];
    index += at.low * at.stride;
    AddCorners(axis - 1, index, weight * (1 - at.fraction), sums);
    if (at.fraction > 0) AddCorners(axis - 1, index + at.stride, weight * at.fraction, sums);
}

// Reduces the grid by one input at a time, from the last to the first.
double FunctionType0::EvaluateCubic(size_t output) const {
    const size_t n = static_cast<size_t>(outputs);
    size_t points = 1;
    for (size_t i = 0; i < axes_.size(); ++i) points *= static_cast<size_t>(size[i]);
    GWorkBudget::SpendPixels(static_cast<int64_t>(points));
    std::vector<double> grid(points);
    for (size_t i = 0; i < points; ++i) grid[i] = samples[i * n + output];

    std::vector<double> reduced, line;
    for (size_t axis = axes_.size(); axis-- > 0;) {
        const size_t count = static_cast<size_t>(size[axis]), low = static_cast<size_t>(axes_[axis].low);
        const double fraction = axes_[axis].fraction;
        points /= count;
        for (size_t i = 0; i < points; ++i) {
            double value = grid[low * points + i];
            if (low + 1 < count) {
                const double next = grid[(low + 1) * points + i];
                if (count > 3) {
                    line.clear();
                    for (size_t k = 0; k < count; ++k) line.push_back(grid[k * points + i]);
                    const auto derivatives = SplineDerivatives(line);
                    value = CubicValue(value, next, derivatives[low], derivatives[low + 1], fraction);
                } else {
                    value += (next - value) * fraction;
                }
            }
            reduced.push_back(value);
        }
        grid.swap(reduced);
        reduced.clear();
    }
    return grid[0];
}

bool FunctionType0::IsLinear() const {
    if (inputs > 1) return std::all_of(size.begin(), size.end(), [](int32_t count) { return count <= 2; });
    const size_t n = static_cast<size_t>(outputs);
    for (size_t i = 2 * n; i < samples.size(); ++i) {
        const double first = samples[i % n + n] - samples[i % n];
        if (!(std::abs(samples[i] - samples[i - n] - first) <= 1e-4)) return false;
    }
    return true;
}

void FunctionType2::Validate() {
    if (domain.empty()) throw Exception("Type 2 function data missing");
    if (c0.empty()) c0 = {0};
    if (c1.empty()) c1 = {1};
    if (domain.size() != 2 || c0.size() != c1.size()) throw Exception("Inconsistent type 2 function data");
    if (!range.empty() && range.size() != 2 * c0.size()) throw Exception("Inconsistent type 2 Range data");
    inputs = 1;
    outputs = static_cast<int32_t>(c0.size());
    // Nearly all are linear, and drawing programs stitch hundreds of them together.
    const size_t steps = exponent == 1 ? 1 : kPowerSteps;
    powers_.resize(steps + 1);
    const double width = domain[1] - domain[0];
    for (size_t k = 0; k < steps; ++k) {
        powers_[k] = std::pow(domain[0] + width * static_cast<double>(k) / steps, exponent);
    }
    powers_[steps] = std::pow(domain[1], exponent);
}

void FunctionType2::Evaluate(double x, double* out) {
    const double steps = static_cast<double>(powers_.size() - 1);
    const double width = domain[1] - domain[0];
    const double t = width > 0 ? Clamp(steps * (ClampInput(x, 0) - domain[0]) / width, 0, steps) : 0;
    const size_t k = static_cast<size_t>(t);
    double power = powers_[k];
    if (t < steps) power += (powers_[k + 1] - power) * (t - static_cast<double>(k));
    for (size_t j = 0; j < c0.size(); ++j) out[j] = c0[j] + (c1[j] - c0[j]) * power;
    ClampToRange(out);
}

void FunctionType3::Validate() {
    if (domain.empty() || encode.empty() || functions.empty()) throw Exception("Type 3 function data missing");
    if (domain.size() != 2 || encode.size() != 2 * functions.size() || bounds.size() + 1 != functions.size()) {
        throw Exception("Inconsistent type 3 function data");
    }
    if (!bounds.empty()) {
        const bool inside = bounds.front() >= domain[0] && bounds.back() <= domain[1];
        if (!inside || !std::is_sorted(bounds.begin(), bounds.end())) {
            throw Exception("Invalid Bounds array in type 3 function");
        }
        DropEmptyEnds();
    }
    const auto outputsOf = [](const FunctionPtr& part) { return part ? part->outputs : 1; };
    if (outputs == 0) outputs = outputsOf(functions.front());
    for (const FunctionPtr& part : functions) {
        if ((part && part->inputs != 1) || outputsOf(part) != outputs || outputs < 1) {
            throw Exception("Inconsistent sub function array in type 3 function");
        }
        if (const auto* stitched = dynamic_cast<const FunctionType3*>(part.get())) {
            depth_ = std::max(depth_, stitched->depth_ + 1);
        }
    }
    // Parts that were read before can be piled up without any recursion; evaluating them can't.
    if (depth_ > kMaxNestedFunctions) throw Exception("Inconsistent sub function array in type 3 function");
    if (!range.empty() && range.size() < 2 * static_cast<size_t>(outputs)) {
        throw Exception("Inconsistent type 3 function data");
    }
}

// Intervals without a width at either end would otherwise be divided by it.
void FunctionType3::DropEmptyEnds() {
    size_t first = 0, end = bounds.size();
    while (first < end && NearlyEqual(bounds[first], domain[0])) ++first;
    while (first < end && NearlyEqual(bounds[end - 1], domain[1])) --end;
    const auto keep = [](auto& list, size_t from, size_t to) {
        list.resize(to);
        list.erase(list.begin(), list.begin() + static_cast<ptrdiff_t>(from));
    };
    keep(functions, first, end + 1);
    keep(encode, 2 * first, 2 * end + 2);
    keep(bounds, first, end);
}

void FunctionType3::Evaluate(double x, double* out) {
    x = ClampInput(x, 0);
    const size_t i = static_cast<size_t>(std::upper_bound(bounds.begin(), bounds.end(), x) - bounds.begin());
    const double low = i == 0 ? domain[0] : bounds[i - 1], high = i == bounds.size() ? domain[1] : bounds[i];
    const double e0 = encode[2 * i], e1 = encode[2 * i + 1];
    const double inner = high > low ? e0 + (x - low) * ((e1 - e0) / (high - low)) : e0;
    if (functions[i]) {
        functions[i]->Evaluate(inner, out);
    } else {
        out[0] = inner;
    }
    ClampToRange(out);
}

}  // namespace GraphicsTools
