#include "colour/spaces/patterns/GOGradients.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "foundation/GGuards.h"
#include "foundation/geometry/GFunction.h"
#include "foundation/geometry/GGeometry.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

static constexpr double kInfinity = std::numeric_limits<double>::infinity();

GOShadingImpType1::GOShadingImpType1(const GAObject& object) : GOShadingImp(object.ToDict()) {}

void GOShadingImpType1::Load() {
    if (loaded_) return;
    const GAObject matrix = GetDict().Get(GNameKey("Matrix"));
    if (!matrix.IsNull()) matrix.ToArray().GetMatrix(matrix_);
    GetDomain(domain_);
    if (domain_.GetCount() < 4) throw GAExWrongObjectType();
    loaded_ = true;
}

void GOShadingImpType1::GetDomain(GArray<double>& domain) {
    GOShadingImp::GetDomain(domain);
    if (domain.IsEmpty()) domain = {0, 1, 0, 1};
}

bool GOShadingImpType1::GetBounds(GRect& bounds) {
    Load();
    bounds = {domain_[0], domain_[2], domain_[1], domain_[3]};
    bounds.Transform(matrix_);
    return true;
}

// Boxes with an infinite side keep nothing out.
static bool IsOutside(const GPoint& point, const GRect& box) {
    const bool isFinite =
        std::isfinite(box.x0) && std::isfinite(box.y0) && std::isfinite(box.x1) && std::isfinite(box.y1);
    return isFinite && (point.x < box.x0 || point.x > box.x1 || point.y < box.y0 || point.y > box.y1);
}

bool GOShadingImpType1::GetColorAt(const GPoint& point, GOColorValue& color, bool extend) {
    Load();
    if (IsOutside(point, GetBBox())) return false;
    const GPoint p = matrix_.GetInverse().Transform(point);
    const GPoint inside{GClamp(p.x, domain_[0], domain_[1]), GClamp(p.y, domain_[2], domain_[3])};
    if (!(inside == p) && !extend) return PaintBackground(color);
    return Paint({inside.x, inside.y}, color);
}

void GOShadingImpType1::GetUsedComponents(GArray<uint8_t>& flags, bool withBackground) {
    FindUsedComponents(flags, withBackground);
}

GArray<double> GOGradientImp::ReadCoordinates() const {
    GArray<double> coordinates = GOReadNumbers(GetDict().GetArray(GNameKey("Coords")));
    if (coordinates.GetCount() < coordinateCount_) throw GAExWrongObjectType();
    return coordinates;
}

void GOGradientImp::Load() {
    if (loaded_) return;
    const GADict dict = GetDict();
    coordinates_ = ReadCoordinates();
    GetDomain(domain_);
    if (domain_.GetCount() < 2) throw GAExWrongObjectType();
    if (dict.Has(GNameKey("Extend"))) {
        const GAArray extend = dict.GetArray(GNameKey("Extend"));
        for (int32_t i = 0; i < 2; ++i) extend_[i] = extend.GetBool(i).Get();
    }
    loaded_ = true;
}

void GOGradientImp::GetDomain(GArray<double>& domain) {
    GOShadingImp::GetDomain(domain);
    if (domain.IsEmpty()) domain = {0, 1};
}

bool GOGradientImp::Reaches(double position, bool extend) const {
    if (extend) return true;
    return position < 0 ? extend_[0] : position > 1 ? extend_[1] : true;
}

bool GOGradientImp::PaintAt(double position, GOColorValue& color, bool extend) {
    if (!Reaches(position, extend)) return PaintBackground(color);
    return Paint({domain_[0] + (domain_[1] - domain_[0]) * GClamp(position, 0, 1)}, color);
}

void GOGradientImp::GetEndColors(GOColorValue& first, GOColorValue& second) {
    Load();
    Paint({0}, first);
    Paint({1}, second);
}

void GOGradientImp::GetUsedComponents(GArray<uint8_t>& flags, bool withBackground) {
    Load();
    FindUsedComponents(flags, withBackground && !(extend_[0] && extend_[1]));
}

bool GOGradientImp::SetFunction(GOFunction& function) {
    const auto own = MakeFunctionAdapter();
    if (!own || own->GetInputCount() != function.GetInputCount() ||
        own->GetOutputCount() != function.GetOutputCount()) {
        return false;
    }
    GArray<double> domain;
    GetDomain(domain);
    const GArray<double>& other = *function.GetDomain();
    if (domain.GetCount() < 2 || other.GetCount() < 2 || domain[0] < other[0] || domain[1] > other[1]) return false;
    ReplaceFunction(function);
    return true;
}

GOShadingImpType2::GOShadingImpType2(const GAObject& object) : GOGradientImp(object.ToDict(), 4) {}

bool GOShadingImpType2::GetColorAt(const GPoint& point, GOColorValue& color, bool extend) {
    Load();
    if (IsOutside(point, GetBBox())) return false;
    const double x = coordinates_[0], y = coordinates_[1], dx = coordinates_[2] - x, dy = coordinates_[3] - y;
    return PaintAt(((point.x - x) * dx + (point.y - y) * dy) / (dx * dx + dy * dy), color, extend);
}

void GOShadingImpType2::GetAxis(GPoint& start, GPoint& end) const {
    const GArray<double> c = ReadCoordinates();
    start = {c[0], c[1]};
    end = {c[2], c[3]};
}

// Only along an upright or level axis, the stripes of a shading end in a box.
bool GOShadingImpType2::GetBounds(GRect& bounds) {
    Load();
    GPoint start, end;
    GetAxis(start, end);
    const bool isVertical = GIsClose(start.x, end.x);
    if (isVertical == GIsClose(start.y, end.y) || (extend_[0] && extend_[1])) return false;
    double low = isVertical ? start.y : start.x, high = isVertical ? end.y : end.x;
    bool extendLow = extend_[0], extendHigh = extend_[1];
    if (low > high) {
        std::swap(low, high);
        std::swap(extendLow, extendHigh);
    }
    if (extendLow) low = -kInfinity;
    if (extendHigh) high = kInfinity;
    bounds = isVertical ? GRect{-kInfinity, low, kInfinity, high} : GRect{low, -kInfinity, high, kInfinity};
    return true;
}

bool GOShadingImpType3::GetColorAt(const GPoint& point, GOColorValue& color, bool extend) {
    Load();
    double position;
    return FindPosition(point, extend, position) ? PaintAt(position, color, extend) : PaintBackground(color);
}

// The centre and the radius of the circle at s are c0 + s (c1 - c0) and r0 + s (r1 - r0). Of the circles through a
// point the one with the larger s lies on top; those without a radius or a colour don't count.
bool GOShadingImpType3::FindPosition(const GPoint& point, bool extend, double& position) const {
    const double* c = coordinates_.GetData();
    const double r0 = c[2], dr = c[5] - r0;
    const double cx = c[3] - c[0], cy = c[4] - c[1], px = point.x - c[0], py = point.y - c[1];
    if (dr == 0 && cx == 0 && cy == 0) {
        position = px * px + py * py >= r0 * r0;
        return true;
    }
    // |p - s c|^2 = (r0 + s dr)^2
    double roots[2];
    const int32_t count = GSolveQuadratic(cx * cx + cy * cy - dr * dr, -2 * (px * cx + py * cy + r0 * dr),
                                          px * px + py * py - r0 * r0, roots[0], roots[1]);
    bool found = false;
    for (int32_t i = 0; i < count; ++i) {
        if (r0 + roots[i] * dr < 0 || !Reaches(roots[i], extend) || (found && roots[i] < position)) continue;
        position = roots[i];
        found = true;
    }
    return found;
}

void GOShadingImpType3::GetCircles(GPoint& startCenter, double& startRadius, GPoint& endCenter,
                                   double& endRadius) const {
    const GArray<double> c = ReadCoordinates();
    startCenter = {c[0], c[1]};
    startRadius = c[2];
    endCenter = {c[3], c[4]};
    endRadius = c[5];
}

// Beyond the smaller circle the cone ends in its tip.
bool GOShadingImpType3::GetBounds(GRect& bounds) {
    Load();
    GPoint c0, c1;
    double r0, r1;
    GetCircles(c0, r0, c1, r1);
    const bool isFirstLarger = r0 > r1;
    if (GIsClose(r0, r1) || extend_[isFirstLarger ? 0 : 1]) return false;
    bounds = {std::min(c0.x - r0, c1.x - r1), std::min(c0.y - r0, c1.y - r1), std::max(c0.x + r0, c1.x + r1),
              std::max(c0.y + r0, c1.y + r1)};
    if (extend_[isFirstLarger ? 1 : 0]) {
        const double s = r0 / (r0 - r1);
        const GPoint tip{c0.x + s * (c1.x - c0.x), c0.y + s * (c1.y - c0.y)};
        bounds = {std::min(bounds.x0, tip.x), std::min(bounds.y0, tip.y), std::max(bounds.x1, tip.x),
                  std::max(bounds.y1, tip.y)};
    }
    return true;
}
