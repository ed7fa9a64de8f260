#include "colour/spaces/patterns/GOShadingFunctionStitcher.h"

#include <algorithm>
#include <cmath>

#include "colour/spaces/functions/GOFunctionType0.h"
#include "colour/spaces/functions/GOFunctionType2.h"
#include "colour/spaces/functions/GOFunctionType3.h"
#include "colour/spaces/patterns/GOShadingImp.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "foundation/GGuards.h"
#include "foundation/geometry/GComparator.h"
#include "foundation/geometry/GGeometry.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GALenientReading.h"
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
    domain_ = {std::min(domain[0], domain[1]), std::max(domain[0], domain[1])};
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

void GOShadingFunctionStitcher::AddStop(const GArray<double>& components, double position, double midpoint,
                                        bool runsBackwards) {
    GOColor color(space_.Get(), std::make_unique<GOColorNValue>(components));
    if (!color.GetValue()) color.SetValue(space_->CreateInitialValue());
    stops_.Append({color, position, midpoint, runsBackwards});
}

void GOShadingFunctionStitcher::AddStops(const GSharedObject<GOFunction>& function, Interval positions,
                                         Interval inputs) {
    if (!function) throw GAExWrongObjectType();
    switch (function->GetKind()) {
        case GOFunctionKind::Stitching:
            return AddStitchingStops(function, positions, inputs);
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
    const bool isStraight = exponent == 0 || (exponent == 1 && low >= domain[0] && high <= domain[1]);
    const bool isWholePower = exponent > 0 && low == 0 && low == domain[0] && high == domain[1];
    if (!isStraight && !isWholePower) return AddSampledStops({function}, positions, inputs);
    const double half = isStraight ? kNeutral : std::pow(0.5, 1 / exponent);
    const bool runsBackwards = !isStraight && inputs.start > inputs.end;
    AddStop(Evaluate({function}, inputs.start), positions.start, runsBackwards ? 1 - half : half, runsBackwards);
    AddStop(Evaluate({function}, inputs.end), positions.end, kNeutral);
}

// The parts that the inputs go through, in that order. Beyond its domain a function keeps the colour of its end.
void GOShadingFunctionStitcher::AddStitchingStops(const GSharedObject<GOFunction>& function, Interval positions,
                                                  Interval inputs) {
    auto& stitched = static_cast<GOFunctionType3&>(*function);
    const GArray<double>&bounds = stitched.GetBounds(), &encode = stitched.GetEncode();
    const int32_t count = stitched.GetFunctions().GetCount();
    const auto isInside = [&](double input) { return input >= bounds[0] && input <= bounds[count]; };
    const bool isConstant = inputs.start == inputs.end;
    if (isConstant || !isInside(inputs.start)) AddStop(Evaluate({function}, inputs.start), positions.start, kNeutral);
    for (int32_t n = 0; n < count; ++n) {
        const int32_t i = inputs.start < inputs.end ? n : count - 1 - n;
        const Interval part{bounds[i], bounds[i + 1]}, encoded{encode[2 * i], encode[2 * i + 1]};
        const Interval shown{GClamp(inputs.start, part.start, part.end), GClamp(inputs.end, part.start, part.end)};
        if (shown.start == shown.end) continue;
        AddStops(stitched.GetFunctions()[i],
                 {positions.At(inputs.GetFraction(shown.start)), positions.At(inputs.GetFraction(shown.end))},
                 {encoded.At(part.GetFraction(shown.start)), encoded.At(part.GetFraction(shown.end))});
    }
    if (isConstant || !isInside(inputs.end)) AddStop(Evaluate({function}, inputs.end), positions.end, kNeutral);
}

// A table that is run through from end to end is asked for its own samples: between them it is straight.
int32_t GOShadingFunctionStitcher::CountIntervals(const Functions& functions, Interval inputs) {
    constexpr int32_t kUsual = 1023, kMost = 4095;
    if (functions.GetCount() != 1 || functions[0]->GetKind() != GOFunctionKind::Sampled) return kUsual;
    auto& table = static_cast<GOFunctionType0&>(*functions[0]);
    const int32_t intervals = std::clamp(table.GetSize()[0] - 1, 1, kMost);
    const auto [low, high] = std::minmax(inputs.start, inputs.end);
    const bool isWhole = *table.GetDomain() == GArray<double>{low, high} && table.SpreadsSamplesOverDomain();
    return isWhole ? intervals : std::max(intervals, kUsual);
}

// Takes as many samples into one piece as it can follow: first in steps of ten, then one by one.
void GOShadingFunctionStitcher::AddSampledStops(const Functions& functions, Interval positions, Interval inputs) {
    const int32_t intervals = CountIntervals(functions, inputs);
    GWorkBudget::SpendOperations(intervals);
    GArray<Sample> samples;
    for (int32_t i = 0; i <= intervals; ++i) {
        const double fraction = static_cast<double>(i) / intervals;
        samples.Append({positions.At(fraction), Evaluate(functions, inputs.At(fraction))});
    }
    for (int32_t start = 0, end; start < intervals; start = end) {
        double midpoint = kNeutral;
        end = start;
        while (FitSegment(samples, start, end + 10, midpoint)) end += 10;
        while (FitSegment(samples, start, end + 1, midpoint)) ++end;
        AddStop(samples[start].outputs, samples[start].position, midpoint);
    }
    AddStop(samples.GetLast().outputs, samples.GetLast().position, kNeutral);
}

static double GetDistance(const GArray<double>& a, const GArray<double>& b) {
    double sum = 0;
    for (int32_t i = 0; i < std::min(a.GetCount(), b.GetCount()); ++i) sum += std::abs(a[i] - b[i]);
    return sum;
}

static double GetExponent(double midpoint) {
    return GIsClose(midpoint, kNeutral) ? 1 : std::log(0.5) / std::log(midpoint);
}

// Whether the piece with this midpoint passes all samples between the first and the last. With none between, it does.
bool GOShadingFunctionStitcher::Follows(const GArray<Sample>& samples, int32_t first, int32_t last, double midpoint) {
    const GToleranceComparator fits(GComparison::Equal, 0.0075);
    const GArray<double>&a = samples[first].outputs, &b = samples[last].outputs;
    const double exponent = GetExponent(midpoint);
    for (int32_t i = first + 1; i < last; ++i) {
        const GArray<double>& outputs = samples[i].outputs;
        const double u = std::pow(static_cast<double>(i - first) / (last - first), exponent);
        for (int32_t j = 0; j < std::min({a.GetCount(), b.GetCount(), outputs.GetCount()}); ++j) {
            if (!fits.Compare(a[j] + (b[j] - a[j]) * u, outputs[j])) return false;
        }
    }
    return true;
}

// Where the samples are half-way from the first to the last, which have at least one between them.
double GOShadingFunctionStitcher::FindMidpoint(const GArray<Sample>& samples, int32_t first, int32_t last) {
    const GToleranceComparator halfWay(GComparison::Equal, 1e-5);
    int32_t low = first, high = last, middle = first;
    while (high - low > 1) {
        middle = (low + high) / 2;
        const double before = GetDistance(samples[first].outputs, samples[middle].outputs);
        const double behind = GetDistance(samples[middle].outputs, samples[last].outputs);
        if (halfWay.Compare(before, behind)) break;
        (before < behind ? low : high) = middle;
    }
    return static_cast<double>(middle - first) / (last - first);
}

// Whether a piece, straight or bent, follows the samples from the first to the last. Only then is the midpoint set.
bool GOShadingFunctionStitcher::FitSegment(const GArray<Sample>& samples, int32_t first, int32_t last,
                                           double& midpoint) {
    if (last >= samples.GetCount()) return false;
    double tried = kNeutral;
    if (!Follows(samples, first, last, tried)) {
        tried = FindMidpoint(samples, first, last);
        if (!Follows(samples, first, last, tried)) return false;
    }
    midpoint = tried;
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

static GADict MakeFunctionDict(const GADoc& doc, int32_t type, const GArray<double>& domain) {
    const GADict dict(doc, GAStorage::Indirect);
    dict.Put(GNameKey("FunctionType"), GANumber(doc, type, GAStorage::Direct));
    dict.Put(GNameKey("Domain"), GAMakeNumbers(doc, domain));
    return dict;
}

static GADict MakePiece(const GADoc& doc, const GOColor& first, const GOColor& last, double midpoint) {
    GArray<double> c0, c1;
    first.GetValue()->GetComponents(c0);
    last.GetValue()->GetComponents(c1);
    const GADict dict = MakeFunctionDict(doc, 2, {0, 1});
    dict.Put(GNameKey("N"), GANumber(doc, GetExponent(midpoint), GAStorage::Direct));
    dict.Put(GNameKey("C0"), GAMakeNumbers(doc, c0));
    dict.Put(GNameKey("C1"), GAMakeNumbers(doc, c1));
    return dict;
}

GSharedObject<GOFunction> GOShadingFunctionStitcher::CreateFunction(const GADoc& doc) const {
    if (stops_.GetCount() < 2) return nullptr;
    const GAArray functions(doc, GAStorage::Direct);
    GArray<double> bounds, encode;
    const auto append = [&](const Stop& from, const GOColor& to, double end) {
        if (from.runsBackwards) {
            functions.Append(MakePiece(doc, to, from.color, 1 - from.midpoint));
            encode.AppendRange({1, 0});
        } else {
            functions.Append(MakePiece(doc, from.color, to, from.midpoint));
            encode.AppendRange({0, 1});
        }
        bounds.Append(end);
    };
    const Stop &first = stops_.GetFirst(), &last = stops_.GetLast();
    if (domain_.start < first.position) append({first.color, domain_.start, kNeutral}, first.color, first.position);
    for (int32_t i = 1; i < stops_.GetCount(); ++i) append(stops_[i - 1], stops_[i].color, stops_[i].position);
    if (last.position < domain_.end) append({last.color, last.position, kNeutral}, last.color, domain_.end);

    const GADict dict = MakeFunctionDict(doc, 3, {std::min(domain_.start, first.position), bounds.GetLast()});
    bounds.RemoveLast();
    dict.Put(GNameKey("Functions"), functions);
    dict.Put(GNameKey("Bounds"), GAMakeNumbers(doc, bounds));
    dict.Put(GNameKey("Encode"), GAMakeNumbers(doc, encode));
    return GOObjectFactory::Get()->GetFunction(dict);
}
