#include "colour/spaces/functions/GOFunctionType2.h"

#include <cmath>

#include "foundation/GGuards.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

static GArray<double> ReadComponents(const GADict& dict, const char* key, double missing) {
    const GAObject entry = dict.Get(GNameKey(key));
    return entry.GetType() == GAType::Array ? GOReadNumbers(entry.ToArray()) : GArray<double>{missing};
}

void GOFunctionType2::Load() {
    GetInterval();
    const GADict dict = GetDict();
    exponent_ = dict.GetNumber(GNameKey("N")).GetReal();
    c0_ = ReadComponents(dict, "C0", 0);
    c1_ = ReadComponents(dict, "C1", 1);
    c0_.SetCount(c1_.GetCount());
}

void GOFunctionType2::Evaluate(const GArray<double>& in, GArray<double>& out) {
    Prepare();
    if (in.GetCount() != 1) return out.RemoveAll();
    const GArray<double>& domain = *GetDomain();
    const double x = GClamp(in[0], domain[0], domain[1]);
    const double y = exponent_ == 1 ? x : std::pow(x, exponent_);
    out.SetCount(c1_.GetCount());
    for (int32_t i = 0; i < c1_.GetCount(); ++i) out[i] = c0_[i] + y * (c1_[i] - c0_[i]);
    GOClampToPairs(out, GetRange());
}

int32_t GOFunctionType2::GetOutputCount() {
    Prepare();
    return c1_.GetCount();
}

double GOFunctionType2::GetExponent() {
    Prepare();
    return exponent_;
}

const GArray<double>& GOFunctionType2::GetC1() {
    Prepare();
    return c1_;
}

bool GOFunctionType2::SetOutputCount(int32_t count) {
    if (!CanSetOutputCount(count)) return false;
    Prepare();
    c0_.SetCount(count);
    c1_.SetCount(count);
    StoreComponents("C0", c0_);
    StoreComponents("C1", c1_);
    FitRange(count);
    return true;
}

void GOFunctionType2::StoreComponents(const char* key, const GArray<double>& components) {
    GetDict().Put(GNameKey(key), GAMakeNumbers(GetPDFObject().GetDoc(), components));
}
