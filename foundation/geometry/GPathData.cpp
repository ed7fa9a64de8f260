#include "foundation/geometry/GPathData.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"

void GPathData::Append(GPathOpcode opcode, std::initializer_list<GPoint> points) {
    static_assert(sizeof(GPoint) == 2 * sizeof(double));
    constexpr int32_t kFirstCapacity = 126;
    int32_t length = records_.GetLength();
    int64_t needed = int64_t{length} + 1 + static_cast<int64_t>(points.size() * sizeof(GPoint));
    if (needed > records_.GetCapacity()) {
        records_.Reserve(GToInt32(std::max({needed, int64_t{kFirstCapacity}, int64_t{2} * records_.GetCapacity()})));
    }
    records_.SetLength(GToInt32(needed));
    char* record = const_cast<char*>(records_.GetData()) + length;
    *record = static_cast<char>(opcode);
    if (points.size() > 0) std::memcpy(record + 1, points.begin(), points.size() * sizeof(GPoint));
}

void GPathData::MoveTo(GPoint point) {
    Append(GPathOpcode::MoveTo, {point});
}

void GPathData::LineTo(GPoint point) {
    Append(GPathOpcode::LineTo, {point});
}

void GPathData::CurveTo(GPoint control1, GPoint control2, GPoint end) {
    Append(GPathOpcode::CurveTo, {control1, control2, end});
}

void GPathData::CurveTo5(GPoint control2, GPoint end) {
    Append(GPathOpcode::CurveTo5, {control2, end});
}

void GPathData::CurveTo6(GPoint control1, GPoint end) {
    Append(GPathOpcode::CurveTo6, {control1, end});
}

void GPathData::ClosePath() {
    Append(GPathOpcode::ClosePath, {});
}

void GPathData::AppendRectOriginSize(GPoint origin, GPoint size) {
    Append(GPathOpcode::Rect, {origin, size});
}

void GPathData::AppendRect(const GRect& rect) {
    bool unbounded = rect.x0 == -INFINITY || rect.y0 == -INFINITY || rect.x1 == INFINITY || rect.y1 == INFINITY;
    GPoint size = unbounded ? GPoint{INFINITY, INFINITY} : GPoint{rect.GetWidth(), rect.GetHeight()};
    AppendRectOriginSize({rect.x0, rect.y0}, size);
}

void GPathData::AppendTransformedRect(const GMatrix& matrix, const GRect& rect) {
    MoveTo(matrix.Transform({rect.x0, rect.y0}));
    LineTo(matrix.Transform({rect.x1, rect.y0}));
    LineTo(matrix.Transform({rect.x1, rect.y1}));
    LineTo(matrix.Transform({rect.x0, rect.y1}));
    ClosePath();
}

void GPathData::SetMoveTo(GPoint point) {
    Clear();
    MoveTo(point);
}

void GPathData::SetRect(const GRect& rect) {
    Clear();
    AppendRect(rect);
}

void GPathData::SetRectOriginSize(GPoint origin, GPoint size) {
    Clear();
    AppendRectOriginSize(origin, size);
}

void GPathData::Transform(const GMatrix& matrix) {
    GPathData transformed;
    transformed.records_.Reserve(records_.GetLength());
    for (GPathDataIterator i(*this); i.Next();) {
        GPathOpcode opcode = i.GetOpcode();
        GPoint p = matrix.Transform(i.GetPoint());
        // An outline begins with a point; whatever comes before it is damage.
        if (transformed.IsEmpty() && opcode != GPathOpcode::MoveTo && opcode != GPathOpcode::Rect) continue;
        switch (opcode) {
            case GPathOpcode::None:
                break;
            case GPathOpcode::ClosePath:
                transformed.ClosePath();
                break;
            case GPathOpcode::Rect:
                transformed.AppendTransformedRect(matrix, i.GetRect());
                break;
            case GPathOpcode::MoveTo:
            case GPathOpcode::LineTo:
                transformed.Append(opcode, {p});
                break;
            case GPathOpcode::CurveTo5:
            case GPathOpcode::CurveTo6:
                transformed.Append(opcode, {p, matrix.Transform(i.GetPoint2())});
                break;
            case GPathOpcode::CurveTo:
                transformed.CurveTo(p, matrix.Transform(i.GetPoint2()), matrix.Transform(i.GetPoint3()));
                break;
        }
    }
    records_.Swap(transformed.records_);
}

void GPathData::OpenLastSubpath() {
    // Records can only be read forwards: find where the closing ones at the end begin.
    int32_t position = 0;
    int32_t openEnd = 0;
    GRect rect;
    bool isRect = false;
    for (GPathDataIterator i(*this); i.Next();) {
        int32_t start = position;
        position += 1 + GGetPathNumberCount(records_[position]) * static_cast<int32_t>(sizeof(double));
        if (i.GetOpcode() == GPathOpcode::ClosePath) continue;
        isRect = i.GetOpcode() == GPathOpcode::Rect;
        openEnd = isRect ? start : position;
        if (isRect) rect = i.GetRect();
    }
    if (openEnd == 0 && !isRect) return;
    records_.SetLength(openEnd);
    if (!isRect) return;
    MoveTo({rect.x0, rect.y0});
    LineTo({rect.x1, rect.y0});
    LineTo({rect.x1, rect.y1});
    LineTo({rect.x0, rect.y1});
}

void GPathData::Compact() {
    if (records_.GetCapacity() <= records_.GetLength()) return;
    GBuffer exact(records_.GetData(), records_.GetLength());
    records_.Swap(exact);
}

int32_t GPathData::CountPoints() const {
    int32_t count = 0;
    for (GPathDataIterator i(*this); i.Next();) {
        if (i.GetOpcode() == GPathOpcode::Rect) {
            count += 4;
        } else if (i.GetOpcode() != GPathOpcode::None && i.GetOpcode() != GPathOpcode::ClosePath) {
            ++count;
        }
    }
    return count;
}

void GPathData::GetFirstPoint(GPoint& point) const {
    GPathDataIterator first(*this);
    point = first.Next() ? first.GetPoint() : GPoint();
}

void GPathData::GetCurrentPoint(GPoint& point) const {
    GPoint start;
    GetFirstPoint(start);
    point = start;
    for (GPathDataIterator i(*this); i.Next();) {
        switch (i.GetOpcode()) {
            case GPathOpcode::None:
                break;
            case GPathOpcode::MoveTo:
            case GPathOpcode::Rect:
                point = start = i.GetPoint();
                break;
            case GPathOpcode::LineTo:
                point = i.GetPoint();
                break;
            case GPathOpcode::CurveTo:
                point = i.GetPoint3();
                break;
            case GPathOpcode::CurveTo5:
            case GPathOpcode::CurveTo6:
                point = i.GetPoint2();
                break;
            case GPathOpcode::ClosePath:
                point = start;
                break;
        }
    }
}

bool GPathData::IsClosed() const {
    GPathOpcode last = GPathOpcode::None;
    for (GPathDataIterator i(*this); i.Next();) last = i.GetOpcode();
    return last == GPathOpcode::ClosePath || last == GPathOpcode::Rect;
}
