#include "raster/functions/FunctionFactory.h"

#include <algorithm>
#include <cmath>

#include "colour/spaces/functions/GOFunction.h"
#include "filters/bits/GBitReader.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GAValues.h"
#include "raster/Geometry.h"
#include "raster/functions/FunctionType4.h"

namespace PDFTools {

using namespace GraphicsTools;

namespace {

std::vector<double> ReadNumberArray(const GADict& dict, const char* key) {
    if (!dict.Has(GNameKey(key))) return {};
    const GArray<double> numbers = GOReadNumbers(dict.GetArray(GNameKey(key)));
    return {numbers.begin(), numbers.end()};
}

void ReadLimits(const GADict& dict, Function& function) {
    function.domain = ReadNumberArray(dict, "Domain");
    function.range = ReadNumberArray(dict, "Range");
    function.inputs = static_cast<int32_t>(function.domain.size() / 2);
    function.outputs = static_cast<int32_t>(function.range.size() / 2);
}

// Data may end a little early: what is missing is 0 then. A grid of which most is missing was never meant.
void ReadSamples(const GAStream& stream, FunctionType0& function) {
    const GADict dict = stream.GetDict();
    const int32_t bits = dict.GetNumber(GNameKey("BitsPerSample")).GetInt();
    int64_t count = function.outputs;
    for (const int32_t points : function.size) {
        if (points < 1 || (count *= points) > kMaxFunctionSamples) return;
    }
    if (bits < 1 || bits > 32) return;
    const auto data = stream.GetStream(true);
    GBitReader reader(data.get());
    const double scale = 1 / (std::ldexp(1.0, bits) - 1);
    uint32_t value;
    while (static_cast<int64_t>(function.samples.size()) < count && reader.Read(bits, value)) {
        function.samples.push_back(value * scale);
    }
    if (2 * static_cast<int64_t>(function.samples.size()) >= count) function.samples.resize(static_cast<size_t>(count));
}

FunctionPtr ReadSampledFunction(const GAStream& stream) {
    const GADict dict = stream.GetDict();
    auto function = std::make_shared<FunctionType0>();
    ReadLimits(dict, *function);
    function->encode = ReadNumberArray(dict, "Encode");
    function->decode = ReadNumberArray(dict, "Decode");
    if (dict.Has(GNameKey("Order"))) function->order = dict.GetNumber(GNameKey("Order")).GetInt();
    for (const double points : ReadNumberArray(dict, "Size")) function->size.push_back(GToInt32(points));
    if (dict.Has(GNameKey("BitsPerSample"))) ReadSamples(stream, *function);
    return function;
}

FunctionPtr ReadExponentialFunction(const GADict& dict) {
    auto function = std::make_shared<FunctionType2>();
    ReadLimits(dict, *function);
    function->c0 = ReadNumberArray(dict, "C0");
    function->c1 = ReadNumberArray(dict, "C1");
    if (dict.Has(GNameKey("N"))) function->exponent = dict.GetNumber(GNameKey("N")).GetReal();
    return function;
}

FunctionPtr ReadCalculatorFunction(const GAStream& stream) {
    auto function = std::make_shared<FunctionType4>();
    ReadLimits(stream.GetDict(), *function);
    const auto data = stream.GetStream(true);
    GBuffer text, part;
    while (text.GetLength() < kMaxCalculatorText && data->Read(part, 4096) > 0) text += part;
    function->SetProgram({text.GetData(), static_cast<size_t>(text.GetLength())});
    return function;
}

enum class End { First, Last };

// An interval without a width at an end of the domain. Its bound may have been rounded to just outside, and its
// function need not be a good one. True when there was one.
bool DropEmptyInterval(FunctionType3& function, End end) {
    std::vector<double>& bounds = function.bounds;
    std::vector<double>& encode = function.encode;
    if (bounds.empty() || function.domain.size() < 2 || encode.size() < 2) return false;
    const bool isFirst = end == End::First;
    if (!NearlyEqual(isFirst ? bounds.front() : bounds.back(), function.domain[isFirst ? 0 : 1])) return false;
    bounds.erase(isFirst ? bounds.begin() : bounds.end() - 1);
    const auto pair = isFirst ? encode.begin() : encode.end() - 2;
    encode.erase(pair, pair + 2);
    return true;
}

}  // namespace

FunctionPtr FunctionFactory::GetFunction(GOFunction* function) {
    if (!function || function->GetKind() == GOFunctionKind::Identity) return nullptr;
    const GAObject& object = function->GetPDFObject();
    if (!object.IsIndirect()) return Create(*function);
    const Key key{object.GetObjectNumber(), object.GetGeneration()};
    if (const auto known = cache_.find(key); known != cache_.end()) return known->second;
    FunctionPtr created = Create(*function);
    if (created) cache_[key] = created;
    return created;
}

FunctionPtr FunctionFactory::Create(GOFunction& function) {
    const bool isOpen = std::find(open_.begin(), open_.end(), &function) != open_.end();
    if (isOpen || open_.size() >= kMaxNestedFunctions) throw Exception("Function contains itself");
    struct Scope {
        std::vector<const GOFunction*>& open;
        ~Scope() { open.pop_back(); }
    };
    open_.push_back(&function);
    const Scope scope{open_};

    const GAObject& object = function.GetPDFObject();
    FunctionPtr result;
    switch (function.GetKind()) {
        case GOFunctionKind::Sampled:
            result = ReadSampledFunction(object.ToStream());
            break;
        case GOFunctionKind::Exponential:
            result = ReadExponentialFunction(object.ToDict());
            break;
        case GOFunctionKind::Stitching:
            result = ReadStitchingFunction(object.ToDict());
            break;
        case GOFunctionKind::Calculator:
            result = ReadCalculatorFunction(object.ToStream());
            break;
        case GOFunctionKind::Identity:
            return nullptr;
    }
    result->Validate();
    return result;
}

FunctionPtr FunctionFactory::ReadStitchingFunction(const GADict& dict) {
    auto function = std::make_shared<FunctionType3>();
    ReadLimits(dict, *function);
    function->inputs = 1;
    function->bounds = ReadNumberArray(dict, "Bounds");
    function->encode = ReadNumberArray(dict, "Encode");
    const GAArray parts = dict.GetArray(GNameKey("Functions"));
    const int32_t first = DropEmptyInterval(*function, End::First);
    const int32_t end = std::min(parts.GetCount(), kMaxFunctionParts) - DropEmptyInterval(*function, End::Last);
    for (int32_t i = first; i < end; ++i) {
        GOFunction* part = GOObjectFactory::Get()->GetFunction(parts.Get(i));
        if (!part) throw Exception("Inconsistent sub function array in type 3 function");
        function->functions.push_back(GetFunction(part));
    }
    return function;
}

}  // namespace PDFTools
