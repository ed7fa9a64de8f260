#include "colour/spaces/GOICCSpace.h"

#include "colour/management/GCColorSpace.h"
#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GOICC2GCICCSpaceMap.h"
#include "colour/spaces/GOICCProfileReader.h"
#include "foundation/GLimits.h"
#include "foundation/streams/GInStream.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GANumber.h"
#include "pdf/objects/values/GAStream.h"
#include "pdf/objects/walks/GACloneStrategy.h"

GOICCSpace::GOICCSpace(const GAObject& array) : GOCalibratedColorSpace(array) {}
GOICCSpace::GOICCSpace(const GOICCSpace& source, GOCloneStrategy& strategy)
    : GOCalibratedColorSpace(source, strategy) {}
GOICCSpace::~GOICCSpace() = default;

GSharedObject<GOResource> GOICCSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOICCSpace>(*this, strategy);
}

void GOICCSpace::ForgetDerived() {
    GOCalibratedColorSpace::ForgetDerived();
    alternate_.Reset();
    componentCount_ = -1;
}

GAStream GOICCSpace::GetStream() const {
    return GetArray().GetStream(1);
}

std::unique_ptr<GOColorValue> GOICCSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    if (value && value->GetComponentCount() != GetComponentCount()) return nullptr;
    return value;
}

std::unique_ptr<GOColorValue> GOICCSpace::CreateInitialValue() const {
    return std::make_unique<GOColorNValue>(GetComponentCount());
}

static bool IsPossibleCount(int32_t count) {
    return count >= 1 && count <= kMaxColorComponents;
}

int32_t GOICCSpace::GetComponentCount() const {
    if (componentCount_ >= 0) return componentCount_;
    try {
        const int32_t count = GetStream().GetDict().GetNumber(GNameKey("N")).GetInt();
        if (IsPossibleCount(count)) return componentCount_ = count;
    } catch (const GAException&) {
    }
    throw GOSimpleException(kGOComponentCountNotRead);
}

int32_t GOICCSpace::GetDefaultDecode(GODecodeRanges& ranges) const {
    const int32_t count = GetComponentCount();
    try {
        const GAObject range = GetStream().GetDict().Get(GNameKey("Range"));
        if (range.GetType() != GAType::Array) return GOSetUnitRanges(ranges, count);
        const GAArray numbers = range.ToArray();
        ranges.RemoveAll();
        for (int32_t i = 0; i < count; ++i) {
            ranges.Append({numbers.GetNumber(2 * i).GetReal(), numbers.GetNumber(2 * i + 1).GetReal()});
        }
        return count;
    } catch (const GAException&) {
        throw GOSimpleException(kGORangeNotRead);
    }
}

void GOICCSpace::SetComponentCount(int32_t count) {
    if (!IsPossibleCount(count)) throw GOSimpleException(kGOComponentCountNotSet);
    try {
        const GADict dict = GetStream().GetDict();
        dict.Put(GNameKey("N"), GANumber(dict.GetDoc(), count, GAStorage::Direct));
    } catch (const GAException&) {
        throw GOSimpleException(kGOComponentCountNotSet);
    }
    GOCalibratedColorSpace::ForgetDerived();
    componentCount_ = count;
}

void GOICCSpace::SetRange(const GArray<double>& range) {
    try {
        const GADict dict = GetStream().GetDict();
        dict.Put(GNameKey("Range"), GAMakeNumbers(dict.GetDoc(), range));
    } catch (const GAException&) {
        throw GOSimpleException(kGORangeNotSet);
    }
    GOCalibratedColorSpace::ForgetDerived();
}

GOColorSpaceResource* GOICCSpace::GetAlternateSpace() const {
    if (!alternate_) alternate_ = FindAlternateSpace();
    return alternate_.Get();
}

GSharedObject<GOColorSpaceResource> GOICCSpace::FindAlternateSpace() const {
    const GAObject alternate = GetStream().GetDict().Get(GNameKey("Alternate"));
    if (!alternate.IsNull()) return GOGetComponentSpace(alternate, kGOAlternateSpaceMissing);
    if (auto space = GOICCProfileReader(GetStream().GetStream(true)).CreateColorSpace(GetArray().GetDoc())) {
        return space;
    }
    GOObjectFactory& factory = *GOObjectFactory::Get();
    switch (GetComponentCount()) {
        case 1:
            return factory.GetDeviceGray();
        case 3:
            return factory.GetDeviceRGB();
        case 4:
            return factory.GetDeviceCMYK();
        default:
            throw GOSimpleException(kGOAlternateSpaceMissing);
    }
}

std::unique_ptr<GInStream> GOICCSpace::GetProfileStream() const {
    try {
        return GetStream().GetStream(true);
    } catch (const GAException&) {
        throw GOSimpleException(kGOProfileNotRead);
    }
}

void GOICCSpace::SetProfileStream(GInStream& profile) {
    try {
        const GAArray array = GetArray();
        GAObject dict = GetStream().GetDict();
        GAShallowCloneStrategy strategy;
        dict.Clone(strategy, array.GetDoc());
        dict.ToDict().Remove(GNameKey("Length"));
        array.Put(1, GAStream(array.GetDoc(), dict.ToDict(), profile, {}, false));
    } catch (const GAException&) {
        throw GOSimpleException(kGOProfileNotSet);
    }
    GOCalibratedColorSpace::ForgetDerived();
}

std::unique_ptr<GCColorSpace> GOICCSpace::CreateConversionSpace() const {
    const GCICCBased* shared = GOICC2GCICCSpaceMap::GetInstance().GetGCSpace(*this);
    if (!shared) return nullptr;
    std::unique_ptr<GCColorSpace> space = shared->Clone();
    // Only those of a and b differ from file to file.
    if (space->GetKind() == GCSpaceKind::ICCBasedLab && GetStream().GetDict().Has(GNameKey("Range"))) {
        GODecodeRanges ranges;
        GetDefaultDecode(ranges);
        space->GetRanges() = GOFlattenRanges(ranges);
    }
    return space;
}
