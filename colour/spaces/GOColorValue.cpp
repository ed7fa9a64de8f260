#include "colour/spaces/GOColorValue.h"

#include <algorithm>

#include "foundation/geometry/GGeometry.h"

namespace {

bool AreClose(const double* a, const double* b, int32_t count) {
    return std::equal(a, a + count, b, [](double x, double y) { return GIsClose(x, y); });
}

}  // namespace

template <int32_t count>
bool GOFixedColorValue<count>::IsEqual(const GOColorValue& other) const {
    return other.GetKind() == GetKind() &&
           AreClose(components_, static_cast<const GOFixedColorValue&>(other).components_, count);
}

template <int32_t count>
GOColorValue& GOFixedColorValue<count>::Assign(const GOColorValue& other) {
    GArray<double> numbers;
    other.GetComponents(numbers);
    std::copy_n(numbers.begin(), std::min(count, numbers.GetCount()), components_);
    return *this;
}

template class GOFixedColorValue<1>;
template class GOFixedColorValue<3>;
template class GOFixedColorValue<4>;

GORGBValue& GORGBValue::SetRGB(double r, double g, double b) {
    components_[0] = r, components_[1] = g, components_[2] = b;
    return *this;
}

void GORGBValue::GetRGB(double& r, double& g, double& b) const {
    r = components_[0], g = components_[1], b = components_[2];
}

GOCMYKValue& GOCMYKValue::SetCMYK(double c, double m, double y, double k) {
    components_[0] = c, components_[1] = m, components_[2] = y, components_[3] = k;
    return *this;
}

void GOCMYKValue::GetCMYK(double& c, double& m, double& y, double& k) const {
    c = components_[0], m = components_[1], y = components_[2], k = components_[3];
}

GOTintValue& GOTintValue::SetTint(double tint) {
    components_[0] = tint;
    return *this;
}

bool GOColorNValue::IsEqual(const GOColorValue& other) const {
    if (other.GetKind() != kGeneric || other.GetComponentCount() != GetComponentCount()) return false;
    return AreClose(components_.GetData(), static_cast<const GOColorNValue&>(other).components_.GetData(),
                    components_.GetCount());
}

GOColorValue& GOColorNValue::Assign(const GOColorValue& other) {
    GArray<double> numbers;
    other.GetComponents(numbers);
    components_ = std::move(numbers);
    return *this;
}

void GOColorNValue::GetComponents(GArray<double>& out) const {
    if (&out != &components_) out = components_;
}

GOColorNValue& GOColorNValue::SetComponents(const GArray<double>& components) {
    components_ = components;
    return *this;
}
