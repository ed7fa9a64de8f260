#include "colour/spaces/functions/GOFunctionType3.h"

#include <algorithm>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

void GOFunctionType3::Load() {
    const GADict dict = GetDict();
    const GArray<double>& domain = GetInterval();
    bounds_ = GArray<double>{domain[0]};
    bounds_.AppendRange(GOReadNumbers(dict.GetArray(GNameKey("Bounds"))));
    bounds_.Append(domain[1]);
    encode_ = GOReadNumbers(dict.GetArray(GNameKey("Encode")));
    const GAArray functions = dict.GetArray(GNameKey("Functions"));
    const int32_t count = functions.GetCount();
    if (count < 1 || count > kMaxFunctionParts || bounds_.GetCount() <= count || encode_.GetCount() < 2 * count) {
        throw GAExWrongObjectType();
    }
    // Kept only when sound: functions that contain one another would hold each other for ever.
    Functions parts;
    for (int32_t i = 0; i < count; ++i) parts.Append(GOObjectFactory::Get()->GetFunction(functions.Get(i)));
    CountParts(parts);
    functions_ = std::move(parts);
}

// The guard ends the way down; parts that were loaded before have their depth already.
void GOFunctionType3::CountParts(const Functions& functions) {
    static thread_local int32_t loading = 0;
    const GDepthGuard guard(loading, kMaxNestedFunctions);
    if (!guard) throw GAExWrongObjectType();
    for (const GSharedObject<GOFunction>& function : functions) {
        ++parts_;
        if (function && function->GetKind() == GOFunctionKind::Stitching) {
            auto& part = static_cast<GOFunctionType3&>(*function);
            part.Prepare();
            parts_ += part.parts_;
            depth_ = std::max(depth_, part.depth_ + 1);
        }
        if (parts_ > kMaxFunctionParts || depth_ > kMaxNestedFunctions) throw GAExWrongObjectType();
    }
}

void GOFunctionType3::Evaluate(const GArray<double>& in, GArray<double>& out) {
    Prepare();
    if (in.IsEmpty()) throw GAExWrongObjectType();
    const int32_t last = functions_.GetCount() - 1;
    const double x = GClamp(in[0], bounds_[0], bounds_.GetLast());
    const double* inner = bounds_.GetData() + 1;
    const int32_t i = static_cast<int32_t>(std::upper_bound(inner, inner + last, x) - inner);
    if (!functions_[i]) throw GAExWrongObjectType();
    const double start = encode_[2 * i], width = bounds_[i + 1] - bounds_[i];
    const double encoded = width == 0 ? start : start + (x - bounds_[i]) * (encode_[2 * i + 1] - start) / width;
    functions_[i]->Evaluate({encoded}, out);
    GOClampToPairs(out, GetRange());
}

int32_t GOFunctionType3::GetOutputCount() {
    return GetRangeSize() / 2;
}

int32_t GOFunctionType3::GetRangeSize() {
    Prepare();
    return functions_[0] ? functions_[0]->GetRangeSize() : 0;
}

bool GOFunctionType3::CanSetOutputCount(int32_t count) {
    Prepare();
    return std::ranges::all_of(functions_,
                               [&](const auto& function) { return function && function->CanSetOutputCount(count); });
}

bool GOFunctionType3::SetOutputCount(int32_t count) {
    if (!CanSetOutputCount(count)) return false;
    for (const GSharedObject<GOFunction>& function : functions_) function->SetOutputCount(count);
    FitRange(count);
    return true;
}

const GArray<double>& GOFunctionType3::GetBounds() {
    Prepare();
    return bounds_;
}

const GArray<double>& GOFunctionType3::GetEncode() {
    Prepare();
    return encode_;
}

const GOFunctionType3::Functions& GOFunctionType3::GetFunctions() {
    Prepare();
    return functions_;
}
