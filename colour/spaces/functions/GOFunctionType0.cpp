#include "colour/spaces/functions/GOFunctionType0.h"

#include <algorithm>
#include <cmath>

#include "filters/bits/GBitReader.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/filters/GAFilterImps.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

// Each input that lies between samples doubles the work. Printers use 4, odd inks a few more.
static constexpr int32_t kMaxInputs = 32;
// As many as a colour can have components, and then some.
static constexpr int32_t kMaxOutputs = 1024;

static GArray<int32_t> ReadSize(const GADict& dict) {
    GArray<int32_t> size;
    const GAObject entry = dict.Get(GNameKey("Size"));
    if (entry.GetType() == GAType::Number) {
        size.Append(GToInt32(entry.ToNumber().GetReal()));
    } else {
        for (double count : GOReadNumbers(entry.ToArray())) size.Append(GToInt32(count));
    }
    return size;
}

// The number of values in the grid. Throws for a grid that no file needs.
static int64_t CountValues(const GArray<int32_t>& size, int32_t inputs, int32_t outputs) {
    if (inputs < 1 || inputs > kMaxInputs || outputs < 1 || outputs > kMaxOutputs || size.GetCount() < inputs) {
        throw GAExWrongObjectType();
    }
    int64_t count = outputs;
    for (int32_t samples : size) {
        if (samples < 1 || (count *= samples) > kMaxFunctionSamples) throw GAExWrongObjectType();
    }
    return count;
}

static double GetLargestSample(int32_t bits) {
    return std::ldexp(1.0, bits) - 1;
}

void GOFunctionType0::Load() {
    const GADict dict = GetDict();
    const GArray<double>* range = GetRange();
    if (!range) throw GAExWrongObjectType();
    const GArray<int32_t> size = ReadSize(dict);

    bool canBeCubic = GAAsInt(dict.Get(GNameKey("Order")), 1) == 3;
    for (int32_t samples : size) canBeCubic = canBeCubic && samples > 3;
    samples_.SetOrder(canBeCubic ? 3 : 1);
    if (dict.Has(GNameKey("Decode"))) samples_.SetDecode(GOReadNumbers(dict.GetArray(GNameKey("Decode"))));
    if (dict.Has(GNameKey("Encode"))) samples_.SetEncode(GOReadNumbers(dict.GetArray(GNameKey("Encode"))));
    ReadSamples(size, range->GetCount() / 2);
    samples_.SetRange(*range);
    samples_.SetDomain(*GetDomain());
}

void GOFunctionType0::ReadSamples(const GArray<int32_t>& size, int32_t outputs) {
    const int64_t count = CountValues(size, GetInputCount(), outputs);
    const int32_t bits = GetDict().GetNumber(GNameKey("BitsPerSample")).GetInt();
    if (bits < 1 || bits > 32) throw GAExWrongObjectType();
    const std::unique_ptr<GInStream> data = GetPDFObject().ToStream().GetStream(true);
    GBitReader reader(data.get());
    GArray<double> values;
    uint32_t value;
    while (values.GetCount() < count && reader.Read(bits, value)) values.Append(value);

    GArray<double> sampleRange;
    for (int32_t i = 0; i < outputs; ++i) {
        sampleRange.Append(0);
        sampleRange.Append(GetLargestSample(bits));
    }
    samples_.SetSamples(values, size, sampleRange);
}

void GOFunctionType0::Evaluate(const GArray<double>& in, GArray<double>& out) {
    Prepare();
    if (in.GetCount() < samples_.GetInputCount()) throw GAExWrongObjectType();
    samples_.Evaluate(in, out);
}

const GArray<double>& GOFunctionType0::GetSampleValues() {
    Prepare();
    return samples_.GetSamples();
}

const GArray<int32_t>& GOFunctionType0::GetSize() {
    Prepare();
    return samples_.GetSize();
}

bool GOFunctionType0::SpreadsSamplesOverDomain() {
    const double last = GetSize()[0] - 1;
    const GArray<double>& encode = samples_.GetEncode();
    return samples_.GetOrder() == 1 && encode.GetCount() >= 2 && std::min(encode[0], encode[1]) == 0 &&
           std::max(encode[0], encode[1]) == last;
}

void GOFunctionType0::GetSample(const GArray<double>& coordinates, GArray<double>& out) {
    Prepare();
    samples_.GetSample(coordinates, out);
}

GOFunctionType0::GOFunctionType0(const GADoc& doc, const GSampledFunction& samples)
    : GOFunction(GAObject()), samples_(samples) {
    StoreSampledFunction(doc);
    SetLoaded();
}

static GBuffer PackSamples(const GArray<double>& values, const GArray<double>& range) {
    GBuffer bytes;
    const int32_t outputs = range.GetCount() / 2;
    for (int32_t i = 0; i < values.GetCount(); ++i) {
        const double low = range[2 * (i % outputs)], high = range[2 * (i % outputs) + 1];
        bytes.AppendByte(static_cast<uint8_t>(high > low ? GClamp((values[i] - low) / (high - low) * 255, 0, 255) : 0));
    }
    return bytes;
}

// The new grid is encoded as a whole, whatever the function's own encoding was.
void GOFunctionType0::StoreSampledFunction(const GADoc& doc) {
    GArray<double> sizes, encode;
    for (const double size : samples_.GetSize()) {
        sizes.Append(size);
        encode.AppendRange({0, size - 1});
    }
    const GADict dict(doc, GAStorage::Direct);
    const auto put = [&](const char* key, const GAObject& value) { dict.Put(GNameKey(key), value); };
    put("Order", GANumber(doc, samples_.GetOrder(), GAStorage::Direct));
    put("Size", GAMakeNumbers(doc, sizes));
    put("Decode", GAMakeNumbers(doc, samples_.GetDecode()));
    put("Encode", GAMakeNumbers(doc, encode));
    put("Range", GAMakeNumbers(doc, *samples_.GetRange()));
    put("Domain", GAMakeNumbers(doc, *samples_.GetDomain()));
    put("BitsPerSample", GANumber(doc, 8, GAStorage::Direct));
    put("FunctionType", GANumber(doc, 0, GAStorage::Direct));
    const GBuffer data = PackSamples(samples_.GetSamples(), samples_.GetSampleRange());
    SetPDFObject(GAStream(doc, dict, data, {GAFlateFilterImp::Create(1, 1, 1, 8)}, false));
}
