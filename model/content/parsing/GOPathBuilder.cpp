#include "model/content/parsing/GOPathBuilder.h"

#include <cmath>

#include "foundation/geometry/GGeometry.h"
#include "foundation/geometry/GPathData.h"
#include "model/content/paths/GOSubPath.h"

GOPathBuilder::GOPathBuilder() = default;
GOPathBuilder::~GOPathBuilder() = default;

void GOPathBuilder::MoveTo(GPoint point) {
    Flush();
    current_ = point;
    closed_ = false;
    GetOpenSubPath().SetMoveTo(point);
}

void GOPathBuilder::LineTo(GPoint point) {
    GetOpenSubPath().LineTo(point);
    current_ = point;
}

void GOPathBuilder::CurveTo(GPoint control1, GPoint control2, GPoint end) {
    GetOpenSubPath().CurveTo(control1, control2, end);
    current_ = end;
}

void GOPathBuilder::CurveToV(GPoint control2, GPoint end) {
    GetOpenSubPath().CurveToV(control2, end);
    current_ = end;
}

void GOPathBuilder::CurveToY(GPoint control1, GPoint end) {
    GetOpenSubPath().CurveToY(control1, end);
    current_ = end;
}

void GOPathBuilder::AddRect(GPoint origin, GPoint size) {
    Flush();
    closed_ = false;
    GetOpenSubPath().SetRectOriginSize(origin, size);
    Flush();
    current_ = origin;
    closed_ = true;
}

void GOPathBuilder::Close() {
    if (closed_ || !open_) return;
    open_->GetFirstPoint(current_);
    open_->ClosePath();
    closed_ = true;
    Flush();
}

GOPathBuilder::SubPaths GOPathBuilder::Take() {
    Flush();
    return std::exchange(subPaths_, {});
}

GOSubPath& GOPathBuilder::GetOpenSubPath() {
    if (!open_) {
        open_ = std::make_unique<GOSubPath>();
        if (closed_) open_->SetMoveTo(current_);
        closed_ = false;
    }
    return *open_;
}

void GOPathBuilder::Flush() {
    if (open_) subPaths_.push_back(std::move(open_));
}

static bool IsMoveAlone(const GOSubPath& subPath) {
    GPathDataIterator records(subPath.GetPathData());
    return records.Next() && records.GetOpcode() == GPathOpcode::MoveTo && !records.Next();
}

size_t GOCountWithoutTrailingMoves(const GOPathBuilder::SubPaths& subPaths) {
    size_t count = subPaths.size();
    while (count > 1 && IsMoveAlone(*subPaths[count - 1])) --count;
    return count;
}

// Coordinates beyond all numbers are close to nothing.
static bool IsSamePoint(GPoint a, GPoint b) {
    return std::isfinite(a.x) && std::isfinite(a.y) && GIsClose(a.x, b.x) && GIsClose(a.y, b.y);
}

bool GOIsDegenerate(const GOSubPath& subPath) {
    GPathDataIterator records(subPath.GetPathData());
    if (!records.Next()) return true;
    const GPoint start = records.GetPoint();
    if (records.GetOpcode() == GPathOpcode::Rect) {
        const GPoint size = records.GetRectSize();
        return std::isfinite(start.x) && std::isfinite(start.y) && size.x == 0 && size.y == 0;
    }
    if (records.GetOpcode() != GPathOpcode::MoveTo) return false;
    while (records.Next()) {
        switch (records.GetOpcode()) {
            case GPathOpcode::ClosePath:
                return true;
            case GPathOpcode::CurveTo:
                if (!IsSamePoint(records.GetPoint3(), start)) return false;
                [[fallthrough]];
            case GPathOpcode::CurveTo5:
            case GPathOpcode::CurveTo6:
                if (!IsSamePoint(records.GetPoint2(), start)) return false;
                [[fallthrough]];
            default:
                if (!IsSamePoint(records.GetPoint(), start)) return false;
        }
    }
    return true;
}
