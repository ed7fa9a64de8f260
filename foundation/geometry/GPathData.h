#pragma once

#include <cstdint>
#include <cstring>
#include <initializer_list>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"

// An outline as a packed string of records: one byte that names the record, then its numbers as unaligned doubles in
// the machine's byte order. Every path of every page and every glyph is kept this way.
//
//     1 moveto      x y                 5 curve with the current point as first control point   x2 y2 x3 y3
//     2 rectangle   x y width height    6 curve with its end point as second control point      x1 y1 x3 y3
//     3 lineto      x y                 7 closepath
//     4 curveto     x1 y1 x2 y2 x3 y3
//
// A rectangle is a closed subpath of its own; drawing goes on from its origin.
enum class GPathOpcode : uint8_t { None, MoveTo, Rect, LineTo, CurveTo, CurveTo5, CurveTo6, ClosePath };

// How many numbers follow the byte; 0 for a byte that names no record.
constexpr int32_t GGetPathNumberCount(uint8_t opcode) {
    constexpr uint8_t kCounts[] = {0, 2, 4, 2, 6, 4, 4, 0};
    return opcode < sizeof(kCounts) ? kCounts[opcode] : 0;
}

class GPathData {
  public:
    void MoveTo(GPoint point);
    void LineTo(GPoint point);
    void CurveTo(GPoint control1, GPoint control2, GPoint end);
    void CurveTo5(GPoint control2, GPoint end);
    void CurveTo6(GPoint control1, GPoint end);
    void ClosePath();
    void AppendRectOriginSize(GPoint origin, GPoint size);
    // An unbounded side makes width and height infinite.
    void AppendRect(const GRect& rect);
    // As lines, since a turned rectangle is none.
    void AppendTransformedRect(const GMatrix& matrix, const GRect& rect);

    // These replace the outline.
    void SetMoveTo(GPoint point);
    void SetRect(const GRect& rect);
    void SetRectOriginSize(GPoint origin, GPoint size);
    // Keeps the storage.
    void Clear() { records_.SetLength(0); }

    void Transform(const GMatrix& matrix);
    // Takes the closing of the last subpath away.
    void OpenLastSubpath();
    // Gives unused storage back.
    void Compact();

    bool IsEmpty() const { return records_.IsEmpty(); }
    GBuffer& GetBuffer() { return records_; }
    const GBuffer& GetBuffer() const { return records_; }
    int32_t CountPoints() const;
    // Both need an outline that begins with a moveto or a rectangle; without one they give (0, 0).
    void GetFirstPoint(GPoint& point) const;
    void GetCurrentPoint(GPoint& point) const;
    bool IsClosed() const;

    friend bool operator==(const GPathData&, const GPathData&) = default;

  private:
    void Append(GPathOpcode opcode, std::initializer_list<GPoint> points);

    GBuffer records_;
};

// Walks an outline that doesn't change meanwhile:
//
//     for (GPathDataIterator i(path); i.Next();) switch (i.GetOpcode()) ...
//
// A byte that names no record is passed over as GPathOpcode::None, a record that is cut short ends the walk.
class GPathDataIterator {
  public:
    explicit GPathDataIterator(const GPathData& path) : GPathDataIterator(path.GetBuffer()) {}
    explicit GPathDataIterator(const GBuffer& records)
        : position_(records.GetData()), end_(position_ + records.GetLength()) {}

    bool Next() {
        uint8_t opcode = position_ < end_ ? static_cast<uint8_t>(*position_) : 0;
        size_t size = GGetPathNumberCount(opcode) * sizeof(double);
        opcode_ = GPathOpcode::None;
        if (position_ >= end_ || size >= static_cast<size_t>(end_ - position_)) return false;
        if (opcode <= static_cast<uint8_t>(GPathOpcode::ClosePath)) opcode_ = static_cast<GPathOpcode>(opcode);
        std::memcpy(numbers_, position_ + 1, size);
        position_ += 1 + size;
        return true;
    }
    GPathOpcode GetOpcode() const { return opcode_; }
    // The first point of the record: the target of moveto and lineto, the origin of a rectangle.
    GPoint GetPoint() const { return {numbers_[0], numbers_[1]}; }
    // The further points of curves.
    GPoint GetPoint2() const { return {numbers_[2], numbers_[3]}; }
    GPoint GetPoint3() const { return {numbers_[4], numbers_[5]}; }
    void GetCurvePoints(GPoint& control1, GPoint& control2, GPoint& end) const {
        control1 = GetPoint();
        control2 = GetPoint2();
        end = GetPoint3();
    }
    void GetTwoPoints(GPoint& control, GPoint& end) const {
        control = GetPoint();
        end = GetPoint2();
    }
    GPoint GetRectSize() const { return GetPoint2(); }
    GRect GetRect() const { return {numbers_[0], numbers_[1], numbers_[0] + numbers_[2], numbers_[1] + numbers_[3]}; }

  private:
    const char* position_;
    const char* end_;
    GPathOpcode opcode_ = GPathOpcode::None;
    double numbers_[6] = {};
};
