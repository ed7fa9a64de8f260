#include "model/content/state/GOLineState.h"

GOLineState::GOLineState(const GOLineState& other)
    : GRefCount(),
      GFastAllocatable(),
      lineWidth_(other.lineWidth_),
      miterLimit_(other.miterLimit_),
      flatness_(other.flatness_),
      dashPhase_(other.dashPhase_),
      dashArray_(other.dashArray_ ? std::make_unique<GArray<double>>(*other.dashArray_) : nullptr),
      lineCap_(other.lineCap_),
      lineJoin_(other.lineJoin_),
      strokeAdjustment_(other.strokeAdjustment_),
      painting_(other.painting_) {}

bool GOLineState::HasSamePen(const GOLineState& other) const {
    return lineWidth_ == other.lineWidth_ && miterLimit_ == other.miterLimit_ && flatness_ == other.flatness_ &&
           dashPhase_ == other.dashPhase_ && GetDashArray() == other.GetDashArray() && lineCap_ == other.lineCap_ &&
           lineJoin_ == other.lineJoin_ && strokeAdjustment_ == other.strokeAdjustment_;
}

const GArray<double>& GOLineState::GetDashArray() const {
    static const GArray<double> solid;
    return dashArray_ ? *dashArray_ : solid;
}

void GOLineState::SetDash(const GArray<double>& array, double phase) {
    dashPhase_ = phase;
    if (&array == dashArray_.get()) return;
    dashArray_ = array.IsEmpty() ? nullptr : std::make_unique<GArray<double>>(array);
}

int32_t GOLineState::GetFillRule() const {
    if (painting_ & kFilledEvenOdd) return kEvenOdd;
    return painting_ & kFilledNonZero ? kNonZero : kNotFilled;
}

void GOLineState::SetFillRule(int32_t rule) {
    if (rule < kNotFilled || rule > kNonZero) return;
    Set(kFilledEvenOdd, rule == kEvenOdd);
    Set(kFilledNonZero, rule == kNonZero);
}

void GOLineState::SetTextFill(int32_t rule) {
    if (rule < kNotFilled || rule > kNonZero) return;
    Set(kTextFilled, rule != kNotFilled);
}
