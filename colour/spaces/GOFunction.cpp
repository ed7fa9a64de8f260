#include "colour/spaces/GOFunction.h"

#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/GAArray.h"
#include "pdf/objects/GADict.h"
#include "pdf/objects/GANumber.h"
#include "pdf/objects/GAStream.h"

namespace {

GArray<double> ReadNumbers(const GAArray& array) {
    GArray<double> numbers;
    const int32_t count = array.GetCount();
    for (int32_t i = 0; i < count; ++i) numbers.Append(array.GetNumber(i).GetReal());
    return numbers;
}

}  // namespace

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
        domain_ = std::make_unique<GArray<double>>();
        if (GADict dict = GetDict(); dict.IsSet()) *domain_ = ReadNumbers(dict.GetArray(GNameKey("Domain")));
    }
    return domain_.get();
}

const GArray<double>* GOFunction::GetRange() {
    if (range_) return range_.get();
    static const GNameKey key("Range");
    if (GADict dict = GetDict(); dict.IsSet() && dict.Has(key)) {
        range_ = std::make_unique<GArray<double>>(ReadNumbers(dict.GetArray(key)));
    }
    return range_.get();
}
