#include "foundation/geometry/GSampledFunction.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/geometry/GGeometry.h"

// Also right for an interval without width, which counts as its low end, and for NaN.
static double Clip(double value, double low, double high) {
    return !(value > low) ? low : value > high ? high : value;
}

static double Map(double value, GPair<double, double> from, GPair<double, double> to) {
    if (from.first == from.second) return to.first;
    return (value - from.first) * (to.second - to.first) / (from.second - from.first) + to.first;
}

static GPair<double, double> GetPair(const GArray<double>& pairs, int32_t index, GPair<double, double> missing) {
    if (2 * index + 1 >= pairs.GetCount()) return missing;
    return {pairs[2 * index], pairs[2 * index + 1]};
}

GSampledFunction::GSampledFunction(GFunction& function, int32_t samplesPerInput) : domain_(*function.GetDomain()) {
    size_.SetCount(function.GetInputCount());
    for (int32_t& size : size_) size = samplesPerInput;
    GSampleGrid grid(domain_, samplesPerInput);
    GArray<double> in;
    GArray<double> out;
    while (grid.Next(in)) {
        function.Evaluate(in, out);
        samples_.AppendRange(out);
    }
    if (const GArray<double>* range = function.GetRange()) {
        range_ = *range;
    } else {
        // Without a range of its own, the function has the one that its samples span.
        int32_t outputs = out.GetCount();
        for (int32_t i = 0; i < outputs; ++i) {
            range_.Append(samples_[i]);
            range_.Append(samples_[i]);
            for (int32_t j = i; j < samples_.GetCount(); j += outputs) {
                range_[2 * i] = std::min(range_[2 * i], samples_[j]);
                range_[2 * i + 1] = std::max(range_[2 * i + 1], samples_[j]);
            }
        }
    }
    sampleRange_ = range_;
}

void GSampledFunction::SetRange(const GArray<double>& range) {
    range_ = range;
    prepared_ = false;
}

void GSampledFunction::SetDomain(const GArray<double>& domain) {
    domain_ = domain;
    prepared_ = false;
}

void GSampledFunction::SetEncode(const GArray<double>& encode) {
    encode_ = encode;
}

void GSampledFunction::SetDecode(const GArray<double>& decode) {
    decode_ = decode;
}

void GSampledFunction::SetOrder(int32_t order) {
    order_ = order;
    prepared_ = false;
}

void GSampledFunction::SetSamples(const GArray<double>& samples, const GArray<int32_t>& size,
                                  const GArray<double>& sampleRange) {
    samples_ = samples;
    sampleRange_ = sampleRange;
    SetSize(size);
}

void GSampledFunction::SetSize(const GArray<int32_t>& size) {
    size_ = size;
    prepared_ = false;
}

const GArray<double>& GSampledFunction::GetEncode() {
    if (!encode_) {
        encode_.emplace();
        for (int32_t size : size_) {
            encode_->Append(0.0);
            encode_->Append(size - 1.0);
        }
    }
    return *encode_;
}

const GArray<double>& GSampledFunction::GetDecode() {
    if (!decode_) decode_ = range_;
    return *decode_;
}

// Neighbours are looked at only where a dimension has some, so that inputs with a single sample cost nothing.
void GSampledFunction::Prepare() {
    constexpr int64_t kStepsPerOperation = 64;
    int32_t inputs = GetInputCount();
    int64_t stride = 1;
    int64_t steps = 1;
    places_.SetCount(inputs);
    for (int32_t i = 0; i < inputs; ++i) {
        int32_t size = i < size_.GetCount() ? std::max(size_[i], 1) : 1;
        places_[i] = {stride, size, 0, 0};
        // Beyond the last sample there is nothing, however far.
        stride = std::min<int64_t>(stride * size, INT32_MAX);
        if (size > 1) steps = std::min<int64_t>(steps * (order_ == 3 ? 6 : 2), INT32_MAX);
    }
    cost_ = steps / kStepsPerOperation;
    neighbours_.SetCount(GToInt32(int64_t{inputs} * GetOutputCount() * (order_ == 3 ? 6 : 1)));
    prepared_ = true;
}

void GSampledFunction::Evaluate(const GArray<double>& in, GArray<double>& out) {
    if (!prepared_) Prepare();
    if (cost_ > 0) GWorkBudget::SpendOperations(cost_);
    out.SetCount(GetOutputCount());
    int32_t inputs = GetInputCount();
    for (int32_t i = 0; i < inputs; ++i) Locate(i, i < in.GetCount() ? in[i] : domain_[2 * i]);
    Interpolate(inputs - 1, 0, out.GetData());
    DecodeOutputs(out);
}

void GSampledFunction::Locate(int32_t input, double value) {
    Place& place = places_[input];
    double last = place.size - 1;
    GPair<double, double> domain = {domain_[2 * input], domain_[2 * input + 1]};
    double encoded = Map(Clip(value, domain.first, domain.second), domain, GetPair(GetEncode(), input, {0, last}));
    encoded = Clip(encoded, 0, last);
    place.sample = static_cast<int32_t>(encoded);
    place.fraction = encoded - place.sample;
    if (order_ != 3 || place.fraction == 0) return;

    // The way between two samples is itself a curve, along which the cubic below is smooth.
    double roots[3];
    int32_t count = GSolveCubic(-0.3884, 0.5826, 0.8058, -place.fraction, roots[0], roots[1], roots[2]);
    for (int32_t i = 0; i < count; ++i) {
        double t = GIsClose(roots[i], 0) ? 0 : GIsClose(roots[i], 1) ? 1 : roots[i];
        if (t >= 0 && t <= 1) place.fraction = t;
    }
}

// Writes the values at the located inputs 0 to input, for the further inputs fixed at a grid point.
void GSampledFunction::Interpolate(int32_t input, int64_t point, double* out) {
    if (input < 0) return ReadSample(point, out);
    const Place& place = places_[input];
    if (place.fraction != 0 && order_ == 3) return InterpolateCubic(input, point, out);
    point += place.sample * place.stride;
    Interpolate(input - 1, point, out);
    if (place.fraction == 0) return;
    int32_t outputs = GetOutputCount();
    double* next = neighbours_.GetData() + int64_t{input} * outputs;
    Interpolate(input - 1, point + place.stride, next);
    for (int32_t i = 0; i < outputs; ++i) out[i] += place.fraction * (next[i] - out[i]);
}

void GSampledFunction::InterpolateCubic(int32_t input, int64_t point, double* out) {
    const Place& place = places_[input];
    int32_t outputs = GetOutputCount();
    int32_t last = place.size - 1;
    double* values = neighbours_.GetData() + int64_t{input} * outputs * 6;
    for (int32_t i = 0; i < 6; ++i) {
        // Mirrored at both ends, and held there where there are too few samples for that.
        int32_t sample = std::abs(place.sample - 2 + i);
        if (sample > last) sample = std::max(2 * last - sample, 0);
        Interpolate(input - 1, point + sample * place.stride, values + int64_t{i} * outputs);
    }
    double t = place.fraction;
    double u = 1 - t;
    for (int32_t i = 0; i < outputs; ++i) {
        auto s = [&](int32_t offset) { return values[int64_t{offset + 2} * outputs + i]; };
        double p1 = s(0) + 0.2677 * (s(1) - s(-1)) - 0.0667 * (s(2) - s(-2));
        double p2 = s(1) - 0.2677 * (s(2) - s(0)) + 0.0667 * (s(3) - s(-1));
        out[i] = u * u * u * s(0) + 3 * u * u * t * p1 + 3 * u * t * t * p2 + t * t * t * s(1);
    }
}

void GSampledFunction::ReadSample(int64_t point, double* out) const {
    int32_t outputs = range_.GetCount() / 2;
    for (int32_t i = 0; i < outputs; ++i) {
        int64_t index = point * outputs + i;
        out[i] = index < samples_.GetCount() ? samples_[static_cast<int32_t>(index)]
                                             : GetPair(sampleRange_, i, {0, 0}).first;
    }
}

void GSampledFunction::DecodeOutputs(GArray<double>& out) {
    const GArray<double>& decode = GetDecode();
    for (int32_t i = 0; i < out.GetCount(); ++i) {
        GPair<double, double> range = {range_[2 * i], range_[2 * i + 1]};
        double value = Map(out[i], GetPair(sampleRange_, i, range), GetPair(decode, i, range));
        out[i] = Clip(value, range.first, range.second);
    }
}

void GSampledFunction::GetSample(const GArray<double>& coordinates, GArray<double>& out) {
    if (!prepared_) Prepare();
    int64_t point = 0;
    for (int32_t i = 0; i < places_.GetCount() && i < coordinates.GetCount(); ++i) {
        point += std::clamp(GToInt32(coordinates[i]), 0, places_[i].size - 1) * places_[i].stride;
    }
    out.SetCount(GetOutputCount());
    ReadSample(point, out.GetData());
    DecodeOutputs(out);
}

GSampleGrid::GSampleGrid(const GArray<double>& domain, int32_t pointsPerDimension)
    : domain_(domain), points_(std::max(pointsPerDimension, 1)) {}

bool GSampleGrid::Next(GArray<double>& coordinates) {
    int32_t dimensions = domain_.GetCount() / 2;
    if (position_.IsEmpty()) {
        position_.SetCount(dimensions);
    } else {
        int32_t i = 0;
        while (i < dimensions && ++position_[i] == points_) position_[i++] = 0;
        if (i == dimensions) return false;
    }
    coordinates.SetCount(dimensions);
    for (int32_t i = 0; i < dimensions; ++i) {
        double low = domain_[2 * i];
        double high = domain_[2 * i + 1];
        coordinates[i] = position_[i] == points_ - 1 ? high : low + position_[i] * ((high - low) / (points_ - 1));
    }
    return dimensions > 0;
}
