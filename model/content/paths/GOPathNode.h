#pragma once

#include <cstdint>

#include "foundation/geometry/GMatrix.h"
#include "model/content/elements/GOSelectable.h"
#include "model/content/elements/GOUserFlags.h"

// A point of a sub-path that is being edited. The control points of a curve stand around its end point: the first right
// before it, the second right after it.
class GOPathNode : public GOSelectable, public GOUserFlags {
  public:
    enum Kind : int32_t {
        kMoveTo = 1,
        kLineTo = 2,
        kCurve = 4,            // with both control points
        kCurveToEnd = 8,       // the second control point is the end
        kCurveFromStart = 16,  // the first control point is the start
        kControl = 32
    };
    // The user flag of nodes that the last edit added or changed.
    static constexpr int32_t kTouched = 2;

    GOPathNode() = default;
    GOPathNode(int32_t kind, const GPoint& point, bool closed) : point_(point), kind_(kind), closed_(closed) {}

    int32_t GetKind() const { return kind_; }
    void SetKind(int32_t kind) { kind_ = kind; }
    const GPoint& GetPoint() const { return point_; }
    void CopyPoint(GPoint& point) const { point = point_; }
    void SetPoint(double x, double y) { point_ = {x, y}; }
    // Whether the sub-path is closed after this node.
    bool IsClosed() const { return closed_; }
    void SetClosed(bool closed) { closed_ = closed; }

    bool IsOnCurve() const { return kind_ & (kControl - 1); }
    bool HasControlBefore() const { return kind_ & (kCurve | kCurveToEnd); }
    bool HasControlAfter() const { return kind_ & (kCurve | kCurveFromStart); }

  private:
    GPoint point_;
    int32_t kind_ = kMoveTo;
    bool closed_ = false;
};
