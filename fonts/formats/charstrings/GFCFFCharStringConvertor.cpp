#include "fonts/formats/charstrings/GFCFFCharStringConvertor.h"

#include <cmath>
#include <utility>

#include "foundation/geometry/GGeometry.h"

namespace {

using enum GFCFFOp::Code;
using Operands = GFCFFCharStringMachine;

bool IsZero(double value) {
    return GIsClose(value, 0);
}

bool IsMove(uint16_t code) {
    return code == kRMoveTo || code == kHMoveTo || code == kVMoveTo;
}

// Whether a path operator's first step goes along x, of those that begin along an axis.
bool StartsAlongX(uint16_t code) {
    return code == kHMoveTo || code == kHLineTo || code == kHHCurveTo || code == kHVCurveTo;
}

GPoint Turn(bool isAlongX, double along, double across) {
    return isAlongX ? GPoint{along, across} : GPoint{across, along};
}

// Whether there are neither too few nor too many, given the fewest that the processor asks for.
// clang-format off
bool FitsCount(uint16_t code, int32_t count) {
    switch (code) {
        case kRLineTo: case kRLineCurve:                                        return count % 2 == 0;
        case kRRCurveTo:                                                        return count % 6 == 0;
        case kRCurveLine:                                                       return count % 6 == 2;
        case kVVCurveTo: case kHHCurveTo: case kVHCurveTo: case kHVCurveTo:     return count % 4 < 2;
        case kHFlex:                                                            return count == 7;
        case kHFlex1:                                                           return count == 9;
        case kFlex1:                                                            return count == 11;
        case kFlex:                                                             return count == 13;
        default:                                                                return true;
    }
}
// clang-format on

template <class Step>
void ForEachCurveStep(uint16_t code, const Operands& v, Step step) {
    const int32_t count = v.GetCount();
    const bool hasExtra = count % 4 == 1;
    bool isAlongX = StartsAlongX(code);
    if (code == kHHCurveTo || code == kVVCurveTo) {
        for (int32_t i = hasExtra; i < count; i += 4) {
            step(Turn(isAlongX, v[i], i == 1 ? v[0] : 0));
            step({v[i + 1], v[i + 2]});
            step(Turn(isAlongX, v[i + 3], 0));
        }
        return;
    }
    for (int32_t i = 0; i + 4 <= count; i += 4, isAlongX = !isAlongX) {
        step(Turn(isAlongX, v[i], 0));
        step({v[i + 1], v[i + 2]});
        step(Turn(!isAlongX, v[i + 3], i + 5 == count ? v[i + 4] : 0));
    }
}

// The short forms of flex end at the height, or at the x, at which they began.
template <class Step>
void ForEachFlexStep(uint16_t code, const Operands& v, Step step) {
    const auto all = [&](std::initializer_list<GPoint> steps) {
        for (const GPoint one : steps) step(one);
    };
    if (code == kHFlex) return all({{v[0], 0}, {v[1], v[2]}, {v[3], 0}, {v[4], 0}, {v[5], -v[2]}, {v[6], 0}});
    if (code == kHFlex1)
        return all({{v[0], v[1]}, {v[2], v[3]}, {v[4], 0}, {v[5], 0}, {v[6], v[7]}, {v[8], -(v[1] + v[3] + v[7])}});
    GPoint sum;
    for (int32_t i = 0; i < 10; i += 2) {
        step({v[i], v[i + 1]});
        sum = {sum.x + v[i], sum.y + v[i + 1]};
    }
    step(std::fabs(sum.x) > std::fabs(sum.y) ? GPoint{v[10], -sum.y} : GPoint{-sum.x, v[10]});
}

// Calls step with the way from each point of a move or path operator to the next, control points included.
template <class Step>
void ForEachStep(uint16_t code, const Operands& v, Step step) {
    if (code == kRMoveTo) return step({v.GetTop(1), v.GetTop()});
    if (IsMove(code)) return step(Turn(StartsAlongX(code), v.GetTop(), 0));
    if (code == kHHCurveTo || code == kVVCurveTo || code == kHVCurveTo || code == kVHCurveTo)
        return ForEachCurveStep(code, v, step);
    if (code == kHFlex || code == kHFlex1 || code == kFlex1) return ForEachFlexStep(code, v, step);
    if (code == kHLineTo || code == kVLineTo) {
        for (int32_t i = 0; i < v.GetCount(); ++i) step(Turn(StartsAlongX(code) == (i % 2 == 0), v[i], 0));
        return;
    }
    for (int32_t i = 0; i + 1 < v.GetCount(); i += 2) step({v[i], v[i + 1]});
}

}  // namespace

bool GFCFFCharStringConvertor::Run(const GFCFFIndex& index, int32_t item, int32_t fdIndex) {
    if (GetNestingLevel() == 0) {
        width_.reset();
        current_ = pending_ = sideBearing_ = accentOrigin_ = {};
        isPathOpen_ = false;
    }
    return GFCFFCharStringProcessor::Run(index, item, fdIndex);
}

// clang-format off
void GFCFFCharStringConvertor::OnOperator(uint16_t code) {
    const Operands& v = GetOperands();
    switch (code) {
        case kRMoveTo: case kHMoveTo: case kVMoveTo: case kRLineTo: case kHLineTo: case kVLineTo:
        case kRRCurveTo: case kRCurveLine: case kRLineCurve: case kVVCurveTo: case kHHCurveTo:
        case kVHCurveTo: case kHVCurveTo: case kHFlex: case kFlex: case kHFlex1: case kFlex1:
            if (CheckNumbers() && TrackCurrentPoint(code)) EmitStep(code);
            return;
        case kHStem: case kVStem: case kHStem3: case kVStem3: case kHStemHM: case kVStemHM:
            if (CheckNumbers()) EmitOperator(code == kHStemHM ? uint16_t{kHStem} : code == kVStemHM ? uint16_t{kVStem} : code);
            return;
        case kHintMask: case kCntrMask: case kDotSection:
            return Emit(code, {});
        case kHSBW:
            if (CheckNumbers()) Begin({v[0], 0}, {v[1], 0});
            return;
        case kSBW:
            if (CheckNumbers()) Begin({v[0], v[1]}, {v[2], v[3]});
            return;
        case kSetCurrentPoint:  // behind a flex, its height still lies below the two
            if (CheckNumbers()) SetCurrentPoint({v.GetTop(1), v.GetTop()});
            return;
        case kSeac: case kEndChar:
            if (v.GetCount() >= 4 && CheckNumbers()) PlaceAccent(v.GetCount() > 4 ? v.GetTop(4) : 0);
            return;
        case kClosePath:
            isPathOpen_ = false;
            return;
        case kCallOtherSubr:
            return OnOtherSubr();
        default:
            return;
    }
}
// clang-format on

bool GFCFFCharStringConvertor::CheckNumbers() {
    return GetOperands().AreNumbers() || Fail(nullptr, kGFCFFCorruptCharString);
}

void GFCFFCharStringConvertor::SetCurrentPoint(GPoint point) {
    if (GetComponent() == Component::Accent) point = {point.x + accentOrigin_.x, point.y + accentOrigin_.y};
    pending_ = {pending_.x + (point.x - current_.x), pending_.y + (point.y - current_.y)};
    current_ = point;
}

void GFCFFCharStringConvertor::Begin(GPoint sideBearing, GPoint width) {
    if (!width_) width_ = width;
    SetCurrentPoint(sideBearing);
    sideBearing_ = current_;
    isPathOpen_ = false;
    // The stems of the base would overlap those of the accent.
    if (GetComponent() == Component::Accent) Emit(kCallOtherSubr, {0, GFCFFOtherSubr::kReplaceHints});
}

// The operands give the way from the sidebearing of the whole glyph to that of its accent.
void GFCFFCharStringConvertor::PlaceAccent(double accentSideBearing) {
    const Operands& v = GetOperands();
    accentOrigin_ = {sideBearing_.x + v.GetTop(3) - accentSideBearing, sideBearing_.y + v.GetTop(2)};
}

void GFCFFCharStringConvertor::OnOtherSubr() {
    using enum GFCFFOtherSubr::Number;
    const auto number = static_cast<int32_t>(GetOperands().GetTop());
    if (number > kReplaceHints && number != kCounterData && number != kEndCounterData) return;
    if (number == kBeginFlex) OpenPath();
    if (CheckNumbers()) EmitOperator(kCallOtherSubr);
}

void GFCFFCharStringConvertor::OpenPath() {
    if (!std::exchange(isPathOpen_, true)) EmitMove(std::exchange(pending_, {}));
}

bool GFCFFCharStringConvertor::TrackCurrentPoint(uint16_t code) {
    if (!FitsCount(code, GetOperands().GetCount())) return Fail(nullptr, kGFCFFCorruptCharString);
    ForEachStep(code, GetOperands(), [&](GPoint step) { current_ = {current_.x + step.x, current_.y + step.y}; });
    return true;
}

void GFCFFCharStringConvertor::EmitStep(uint16_t code) {
    if (IsMove(code)) isPathOpen_ = true;
    OpenPath();
    const GPoint offset = std::exchange(pending_, {});
    if (offset == GPoint{}) return EmitOperator(code);
    if (IsMove(code))
        return ForEachStep(code, GetOperands(), [&](GPoint step) { EmitMove({step.x + offset.x, step.y + offset.y}); });

    GArray<double> values;
    for (int32_t i = 0; i < GetOperands().GetCount(); ++i) values.Append(GetOperands()[i]);
    if (code == kHLineTo || code == kVLineTo) return EmitLines(code, values, offset);
    if (code == kHHCurveTo || code == kVVCurveTo) return EmitParallelCurves(code, values, offset);
    if (code == kHVCurveTo || code == kVHCurveTo) return SplitCurves(code, values, offset);
    if (code == kHFlex || code == kHFlex1 || code == kFlex1) {
        // These would end where they began, without the offset.
        constexpr double kUsualHeight = 50;
        values = GetSteps(code, offset);
        values.Append(kUsualHeight);
        return Emit(kFlex, values);
    }
    values[0] += offset.x;
    values[1] += offset.y;
    Emit(code, values);
}

void GFCFFCharStringConvertor::EmitMove(GPoint step) {
    if (IsZero(step.y)) return Emit(kHMoveTo, {step.x});
    if (IsZero(step.x)) return Emit(kVMoveTo, {step.y});
    Emit(kRMoveTo, {step.x, step.y});
}

void GFCFFCharStringConvertor::EmitLines(uint16_t code, GArray<double>& values, GPoint offset) {
    const auto [along, across] = Turn(StartsAlongX(code), offset.x, offset.y);
    values[0] += along;
    if (IsZero(across)) return Emit(code, values);
    const GPoint first = Turn(StartsAlongX(code), values[0], across);
    Emit(kRLineTo, {first.x, first.y});
    if (values.GetCount() > 1) Emit(code == kHLineTo ? kVLineTo : kHLineTo, std::span(values).subspan(1));
}

// An operand before their fours takes the first curve across.
void GFCFFCharStringConvertor::EmitParallelCurves(uint16_t code, GArray<double>& values, GPoint offset) {
    const auto [along, across] = Turn(StartsAlongX(code), offset.x, offset.y);
    if (values.GetCount() % 2 == 0 && !IsZero(across)) values.Insert(0, 0.0);
    const int32_t extra = values.GetCount() % 2;
    if (extra) values[0] += across;
    values[extra] += along;
    Emit(code, values);
}

// These can't begin aslant: then their first curve becomes an rrcurveto.
void GFCFFCharStringConvertor::SplitCurves(uint16_t code, GArray<double>& values, GPoint offset) {
    const auto [along, across] = Turn(StartsAlongX(code), offset.x, offset.y);
    if (IsZero(across)) {
        values[0] += along;
        return Emit(code, values);
    }
    const GArray<double> steps = GetSteps(code, offset);
    Emit(kRRCurveTo, std::span(steps).first(6));
    if (values.GetCount() >= 8) Emit(code == kHVCurveTo ? kVHCurveTo : kHVCurveTo, std::span(values).subspan(4));
}

// Each as x and y.
GArray<double> GFCFFCharStringConvertor::GetSteps(uint16_t code, GPoint offset) {
    GArray<double> steps;
    ForEachStep(code, GetOperands(), [&](GPoint step) {
        steps.Append(step.x + offset.x);
        steps.Append(step.y + offset.y);
        offset = {};
    });
    return steps;
}

void GFCFFCharStringConvertor::Emit(uint16_t code, std::span<const double> values) {
    Operands& machine = GetOperands();
    machine.SwapOperands(spareOperands_);
    machine.Clear();
    for (const double value : values) machine.Push(value);
    EmitOperator(code);
    machine.SwapOperands(spareOperands_);
}
