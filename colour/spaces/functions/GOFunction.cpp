#include "colour/spaces/functions/GOFunction.h"

#include <algorithm>

#include "foundation/GGuards.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GANumber.h"
#include "pdf/objects/values/GAStream.h"

GArray<double> GOReadNumbers(const GAArray& array) {
    GArray<double> numbers;
    const int32_t count = array.GetCount();
    for (int32_t i = 0; i < count; ++i) numbers.Append(array.GetNumber(i).GetReal());
    return numbers;
}

GSharedObject<GOFunction> GOFunction::Clone(GOCloneStrategy& strategy) const {
    GAObject object = object_;
    strategy.ClonePDFObject(object);
    return GOObjectFactory::Get()->GetFunction(object);
}

GADict GOFunction::GetDict() const {
    switch (object_.GetType()) {
        case GAType::Dict:
            return object_.ToDict();
        case GAType::Stream:
            return object_.ToStream().GetDict();
        default:
            return GADict();
    }
}

const GArray<double>* GOFunction::GetDomain() {
    if (!domain_) {
        GArray<double> domain;
        if (GADict dict = GetDict(); dict.IsSet()) domain = GOReadNumbers(dict.GetArray(GNameKey("Domain")));
        domain_ = std::make_unique<GArray<double>>(std::move(domain));
    }
    return domain_.get();
}

const GArray<double>* GOFunction::GetRange() {
    if (!rangeRead_) {
        const GNameKey key("Range");
        if (GADict dict = GetDict(); dict.IsSet() && dict.Has(key)) {
            range_ = std::make_unique<GArray<double>>(GOReadNumbers(dict.GetArray(key)));
        }
        rangeRead_ = true;
    }
    return range_.get();
}

// Whoever is asked while it loads contains itself.
void GOFunction::Prepare() {
    if (state_ == State::Loaded) return;
    if (state_ == State::Bad) throw GAExWrongObjectType();
    state_ = State::Bad;
    Load();
    state_ = State::Loaded;
}

const GArray<double>& GOFunction::GetInterval() {
    const GArray<double>& domain = *GetDomain();
    if (domain.GetCount() < 2) throw GAExWrongObjectType();
    return domain;
}

void GOFunction::FitRange(int32_t outputs) {
    if (!GetRange()) return;
    range_->SetCount(2 * std::min(range_->GetCount() / 2, outputs));
    while (range_->GetCount() < 2 * outputs) range_->AppendRange({0, 1});
    GetDict().Put(GNameKey("Range"), GAMakeNumbers(object_.GetDoc(), *range_));
}

void GOClampToPairs(GArray<double>& values, const GArray<double>* pairs) {
    if (!pairs) return;
    for (int32_t i = 0; i < values.GetCount() && 2 * i + 1 < pairs->GetCount(); ++i) {
        values[i] = GClamp(values[i], (*pairs)[2 * i], (*pairs)[2 * i + 1]);
    }
}
