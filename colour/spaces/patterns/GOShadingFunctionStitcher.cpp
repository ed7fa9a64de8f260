#include "colour/spaces/patterns/GOShadingFunctionStitcher.h"

#include <algorithm>
#include <cmath>

#include "colour/spaces/functions/GOFunctionType0.h"
#include "colour/spaces/functions/GOFunctionType2.h"
#include "colour/spaces/functions/GOFunctionType3.h"
#include "colour/spaces/patterns/GOShadingImp.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "foundation/GGuards.h"
#include "foundation/geometry/GGeometry.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAValues.h"

static constexpr double kNeutral = 0.5;

GOShadingFunctionStitcher::GOShadingFunctionStitcher(GOShadingResource& shading) {
    const int32_t type = shading.GetShadingType();
    if (type != 2 && type != 3) return;
    GOShadingImp& imp = shading.GetImp();
    space_ = shading.GetColorSpace();
    GArray<double> domain;
    imp.GetDomain(domain);
    if (domain.GetCount() < 2) throw GAExWrongObjectType();
    domain_ = {domain[0], domain[1]};
    const Functions& functions = imp.GetFunctions();
    if (functions.GetCount() == 1) {
        AddStops(functions[0], domain_, domain_);
    } else if (functions.GetCount() == space_->GetComponentCount()) {
        AddSampledStops(functions, domain_, domain_);
    } else {
        throw GAExWrongObjectType();
    }
    Simplify();
    std::stable_sort(stops_.begin(), stops_.end(),
                     [](const Stop& a, const Stop& b) { return a.position < b.position; });
}

GOShadingFunctionStitcher::~GOShadingFunctionStitcher() = default;

GArray<double> GOShadingFunctionStitcher::Evaluate(const Functions& functions, double input) const {
    GArray<double> outputs, components;
    if (functions.GetCount() == 1) {
        functions[0]->Evaluate({input}, components);
        return components;
    }
    for (const GSharedObject<GOFunction>& function : functions) {
        function->Evaluate({input}, outputs);
        components.Append(outputs.IsEmpty() ? 0 : outputs[0]);
    }
    return components;
}

void GOShadingFunctionStitcher::AddStop(const GArray<double>& components, double position, double midpoint) {
    GOColor color(space_.Get(), std::make_unique<GOColorNValue>(components));
    if (!color.GetValue()) color.SetValue(space_->CreateInitialValue());
    stops_.Append({color, position, midpoint});
}

void GOShadingFunctionStitcher::AddStops(const GSharedObject<GOFunction>& function, Interval positions,
                                         Interval inputs) {
    if (!function) throw GAExWrongObjectType();
    switch (function->GetKind()) {
        case GOFunctionKind::Stitching:
            return AddStitchingStops(static_cast<GOFunctionType3&>(*function), positions);
        case GOFunctionKind::Exponential:
            return AddExponentialStops(function, positions, inputs);
        default:
            return AddSampledStops({function}, positions, inputs);
    }
}

void GOShadingFunctionStitcher::AddExponentialStops(const GSharedObject<GOFunction>& function, Interval positions,
                                                    Interval inputs) {
    const double exponent = static_cast<GOFunctionType2&>(*function).GetExponent();
    const GArray<double>& domain = *function->GetDomain();
    const auto [low, high] = std::minmax(inputs.start, inputs.end);
    double midpoint = kNeutral;
    if (exponent != 1 && exponent != 0) {
        if (low != domain[0] || high != domain[1]) return AddSampledStops({function}, positions, inputs);
        const double half = std::pow(0.5, 1 / exponent);
        midpoint = inputs.start > inputs.end ? 1 - half : half;
    }
    AddStop(Evaluate({function}, inputs.start), positions.start, midpoint);
    AddStop(Evaluate({function}, inputs.end), positions.end, kNeutral);
}

// Only the parts that overlap the positions.
void GOShadingFunctionStitcher::AddStitchingStops(GOFunctionType3& function, Interval positions) {
    const GArray<double>& bounds = function.GetBounds();
    const GArray<double>& encode = function.GetEncode();
    const auto& parts = function.GetFunctions();
    for (int32_t i = 0; i < parts.GetCount(); ++i) {
        const Interval part{bounds[i], bounds[i + 1]};
        if (positions.end < part.start || positions.start > part.end) continue;
        const Interval shown{std::max(part.start, positions.start), std::min(part.end, positions.end)};
        const double first = encode[2 * i], last = encode[2 * i + 1];
        const auto map = [&](double position) {
            return first + (position - part.start) * (last - first) / (part.end - part.start);
        };
        Interval inputs{std::min(first, last), std::max(first, last)};
        if (shown.start != shown.end) inputs = {map(shown.start), map(shown.end)};
        AddStops(parts[i], shown, inputs);
    }
}

// Takes as many samples into one piece as it can follow: first in steps of ten, then one by one.
void GOShadingFunctionStitcher::AddSampledStops(const Functions& functions, Interval positions, Interval inputs) {
    constexpr int32_t kMaxIntervals = 4095;
    int32_t intervals = 1023;
    if (functions.GetCount() == 1 && functions[0]->GetKind() == GOFunctionKind::Sampled) {
        intervals = std::clamp(static_cast<GOFunctionType0&>(*functions[0]).GetSize()[0] - 1, 1, kMaxIntervals);
    }
    GWorkBudget::SpendOperations(intervals);
    GArray<Sample> samples;
    for (int32_t i = 0; i <= intervals; ++i) {
        const double part = static_cast<double>(i) / intervals;
        const double input = inputs.start + part * (inputs.end - inputs.start);
        samples.Append({positions.start + part * (positions.end - positions.start), input, Evaluate(functions, input)});
    }
    for (int32_t start = 0; start < intervals;) {
        double midpoint = kNeutral;
        int32_t end = start + 10;
        while (FitSegment(samples, start, end, midpoint)) end += 10;
        end -= 9;
        while (FitSegment(samples, start, end, midpoint)) ++end;
        AddStop(samples[start].outputs, samples[start].position, midpoint);
        start = end - 1;
    }
    AddStop(samples.GetLast().outputs, samples.GetLast().position, kNeutral);
}

static double GetDistance(const GArray<double>& a, const GArray<double>& b, bool largestOnly) {
    double sum = 0, largest = 0;
    for (int32_t i = 0; i < std::min(a.GetCount(), b.GetCount()); ++i) {
        const double difference = std::abs(a[i] - b[i]);
        sum += difference;
        largest = std::max(largest, difference);
    }
    return largestOnly ? largest : sum;
}

// Whether an exponential piece follows all samples from the first to the last. The midpoint is that of the last run
// that was looked at closely, whether it fits or not.
bool GOShadingFunctionStitcher::FitSegment(const GArray<Sample>& samples, int32_t first, int32_t last,
                                           double& midpoint) {
    constexpr int32_t kAlwaysFits = 5;
    constexpr double kFlat = 0.005, kHalfWay = 1e-5, kDeviation = 0.0075;
    if (last >= samples.GetCount()) return false;
    const Sample &a = samples[first], &b = samples[last];
    if (last - first <= kAlwaysFits || GetDistance(a.outputs, b.outputs, true) < kFlat) {
        midpoint = kNeutral;
        return true;
    }
    int32_t low = first, high = last, middle = first;
    while (high - low > 1) {
        middle = (low + high) / 2;
        const double before = GetDistance(a.outputs, samples[middle].outputs, false);
        const double behind = GetDistance(samples[middle].outputs, b.outputs, false);
        if (std::abs(before - behind) <= kHalfWay) break;
        (before < behind ? low : high) = middle;
    }
    midpoint = static_cast<double>(middle - first) / (last - first);
    const double exponent = std::log(0.5) / std::log(midpoint);
    for (int32_t i = first; i <= last; ++i) {
        const double u = std::pow((samples[i].position - a.position) / (b.position - a.position), exponent);
        for (int32_t j = 0; j < a.outputs.GetCount(); ++j) {
            const double fitted = a.outputs[j] + (b.outputs[j] - a.outputs[j]) * u;
            if (!(std::abs(fitted - samples[i].outputs[j]) <= kDeviation)) return false;
        }
    }
    return true;
}

// Leaves out what changes nothing, and lets the stops reach over the whole domain.
void GOShadingFunctionStitcher::Simplify() {
    GArray<Stop> stops;
    for (const Stop& stop : stops_) {
        if (!stops.IsEmpty() && stops.GetLast().position == stop.position && stops.GetLast().color == stop.color) {
            stops.RemoveLast();
        }
        // Of stops with one colour, the first and the last are enough.
        const int32_t count = stops.GetCount();
        if (count >= 2 && stop.color == stops[count - 1].color && stop.color == stops[count - 2].color) {
            stops.RemoveLast();
            stops.GetLast().midpoint = kNeutral;
        }
        stops.Append(stop);
    }
    if (stops.IsEmpty()) return;
    if (stops[0].position > domain_.start) stops.Insert(0, Stop{stops[0].color, domain_.start, kNeutral});
    if (stops.GetLast().position < domain_.end) stops.Append(Stop{stops.GetLast().color, domain_.end, kNeutral});
    while (stops.GetCount() > 2 && stops[0].color == stops[1].color) stops.RemoveAt(0);
    while (stops.GetCount() > 2 && stops.GetLast().color == stops[stops.GetCount() - 2].color) stops.RemoveLast();
    stops_ = std::move(stops);
}

// The new function.

namespace {

class Writer {
  public:
    explicit Writer(const GADoc& doc) : doc_(doc) {}

    GAObject Number(double number) const { return GANumber(doc_, number, GAStorage::Direct); }
    GAArray Numbers(const GArray<double>& numbers) const {
        const GAArray array(doc_, GAStorage::Direct);
        for (double number : numbers) array.Append(Number(number));
        return array;
    }
    GADict Function(int32_t type, const GArray<double>& domain) const {
        const GADict dict(doc_, GAStorage::Indirect);
        dict.Put(GNameKey("FunctionType"), Number(type));
        dict.Put(GNameKey("Domain"), Numbers(domain));
        return dict;
    }
    GADict Piece(const GOColor& first, const GOColor& last, double midpoint) const {
        GArray<double> c0, c1;
        first.GetValue()->GetComponents(c0);
        last.GetValue()->GetComponents(c1);
        const GADict dict = Function(2, {0, 1});
        dict.Put(GNameKey("N"), Number(GIsClose(midpoint, kNeutral) ? 1 : std::log(0.5) / std::log(midpoint)));
        dict.Put(GNameKey("C0"), Numbers(c0));
        dict.Put(GNameKey("C1"), Numbers(c1));
        return dict;
    }

  private:
    const GADoc& doc_;
};

}  // namespace

GSharedObject<GOFunction> GOShadingFunctionStitcher::CreateFunction(const GADoc& doc) const {
    if (stops_.GetCount() < 2) return nullptr;
    const Writer writer(doc);
    const GAArray functions(doc, GAStorage::Direct);
    GArray<double> bounds, encode;
    const auto append = [&](const GOColor& first, const GOColor& last, double midpoint, double end) {
        functions.Append(writer.Piece(first, last, midpoint));
        encode.AppendRange({0, 1});
        bounds.Append(end);
    };
    const Stop &first = stops_.GetFirst(), &last = stops_.GetLast();
    if (domain_.start < first.position) append(first.color, first.color, kNeutral, first.position);
    for (int32_t i = 1; i < stops_.GetCount(); ++i) {
        append(stops_[i - 1].color, stops_[i].color, stops_[i - 1].midpoint, stops_[i].position);
    }
    if (last.position < domain_.end) append(last.color, last.color, kNeutral, domain_.end);

    const GADict dict = writer.Function(3, {std::min(domain_.start, first.position), bounds.GetLast()});
    bounds.RemoveLast();
    dict.Put(GNameKey("Functions"), functions);
    dict.Put(GNameKey("Bounds"), writer.Numbers(bounds));
    dict.Put(GNameKey("Encode"), writer.Numbers(encode));
    return GOObjectFactory::Get()->GetFunction(dict);
}
