#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"

class GOCloneStrategy;

enum GOFillRule : int32_t { kNotFilled = 0, kEvenOdd = 1, kNonZero = 2 };
enum GOLineCap : int32_t { kButtCap = 0, kRoundCap = 1, kSquareCap = 2 };
enum GOLineJoin : int32_t { kMiterJoin = 0, kRoundJoin = 1, kBevelJoin = 2 };
enum GOStrokeAdjustment : int32_t { kAdjustOff = 0, kAdjustUnset = 1, kAdjustOn = 2 };

// Line parameters, and how paths and text are painted. Shared by graphics states and elements: owners take a copy of
// their own before they change a value.
class GOLineState : public GRefCount, public GFastAllocatable {
  public:
    GOLineState() = default;
    GOLineState(const GOLineState& other);

    GSharedObject<GOLineState> Clone(GOCloneStrategy&) const {
        return GSharedObject<GOLineState>(new GOLineState(*this));
    }

    // Whether both draw the same lines, whatever they paint.
    bool HasSamePen(const GOLineState& other) const;

    double GetLineWidth() const { return lineWidth_; }
    int32_t GetLineCap() const { return lineCap_; }
    int32_t GetLineJoin() const { return lineJoin_; }
    double GetMiterLimit() const { return miterLimit_; }
    double GetFlatness() const { return flatness_; }
    int32_t GetStrokeAdjustment() const { return strokeAdjustment_; }
    const GArray<double>& GetDashArray() const;
    double GetDashPhase() const { return dashPhase_; }

    void SetLineWidth(double width) { lineWidth_ = width; }
    void SetLineCap(int32_t cap) { lineCap_ = int8_t(cap); }
    void SetLineJoin(int32_t join) { lineJoin_ = int8_t(join); }
    void SetMiterLimit(double limit) { miterLimit_ = limit; }
    void SetFlatness(double flatness) { flatness_ = flatness; }
    void SetStrokeAdjustment(int32_t adjustment) { strokeAdjustment_ = int8_t(adjustment); }
    void SetDash(const GArray<double>& array, double phase);

    bool IsStroked() const { return painting_ & kStroked; }
    bool IsFilled() const { return painting_ & (kFilledEvenOdd | kFilledNonZero); }
    int32_t GetFillRule() const;
    void SetStroke(bool stroked) { Set(kStroked, stroked); }
    // Values other than the three fill rules change nothing.
    void SetFillRule(int32_t rule);

    bool IsTextStroked() const { return painting_ & kTextStroked; }
    bool IsTextFilled() const { return painting_ & kTextFilled; }
    int32_t GetTextFillRule() const { return IsTextFilled() ? 1 : 0; }
    void SetTextStroke(bool stroked) { Set(kTextStroked, stroked); }
    void SetTextFill(int32_t rule);

  private:
    enum Painting : uint8_t {
        kStroked = 0x01,
        kFilledEvenOdd = 0x02,
        kFilledNonZero = 0x04,
        kTextStroked = 0x08,
        kTextFilled = 0x10
    };

    void Set(uint8_t bit, bool on) { painting_ = uint8_t(on ? painting_ | bit : painting_ & ~bit); }

    double lineWidth_ = 1;
    double miterLimit_ = 10;
    double flatness_ = 1;
    double dashPhase_ = 0;
    std::unique_ptr<GArray<double>> dashArray_;  // none for a solid line
    int8_t lineCap_ = kButtCap;
    int8_t lineJoin_ = kMiterJoin;
    int8_t strokeAdjustment_ = kAdjustUnset;
    uint8_t painting_ = kTextFilled;
};
