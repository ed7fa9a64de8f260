#include "colour/spaces/GOLabSpace.h"

#include "colour/management/GCColorSpace.h"
#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/GODeviceColorSpace.h"
#include "foundation/GGuards.h"

GOLabValue& GOLabValue::SetLab(double l, double a, double b) {
    components_[0] = l, components_[1] = a, components_[2] = b;
    return *this;
}

void GOLabValue::GetLab(double& l, double& a, double& b) const {
    l = components_[0], a = components_[1], b = components_[2];
}

GSharedObject<GOResource> GOLabSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOLabSpace>(*this, strategy);
}

std::unique_ptr<GOColorValue> GOLabSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GOAdoptAs<GOLabValue>(std::move(value));
}

void GOLabSpace::ForgetDerived() {
    GOWhitePointSpace::ForgetDerived();
    range_.RemoveAll();
}

int32_t GOLabSpace::GetDefaultDecode(GODecodeRanges& ranges) const {
    static constexpr double whole[] = {-100, 100, -100, 100};
    ranges.RemoveAll();
    ranges.Append({0, 100});
    if (range_.IsEmpty()) {
        GArray<double> range;
        ReadNumbers("Range", 4, whole, kGORangeNotRead, range);
        range_ = std::move(range);
    }
    ranges.Append({range_[0], range_[1]});
    ranges.Append({range_[2], range_[3]});
    return 3;
}

void GOLabSpace::ClampValue(GOColorValue& value) const {
    GODecodeRanges ranges;
    GetDefaultDecode(ranges);
    GArray<double> components;
    value.GetComponents(components);
    for (int32_t i = 0; i < 3; ++i) components[i] = GClamp(components[i], ranges[i].first, ranges[i].second);
    value.Assign(GOColorNValue(components));
}

void GOLabSpace::SetRange(double aMin, double aMax, double bMin, double bMax) {
    WriteNumbers("Range", {aMin, aMax, bMin, bMax}, kGORangeNotSet);
}

std::unique_ptr<GCColorSpace> GOLabSpace::CreateConversionSpace() const {
    GODecodeRanges ranges;
    GetDefaultDecode(ranges);
    return std::make_unique<GCLab>(ReadWhitePoint(), ReadBlackPoint(), GOFlattenRanges(ranges));
}
