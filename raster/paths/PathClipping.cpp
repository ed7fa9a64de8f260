// Cuts paths to the range that scan conversion can hold, one side after the other.
//
// What lies outside a side is dropped. A filled shape then gets a line along the side, from where it left to where it
// comes back, so that nothing changes within the range. A line begins anew where it comes back.

#include "raster/paths/Path.h"

namespace GraphicsTools {

namespace {

struct Side {
    double Point::*across;  // the coordinate that the side bounds
    double Point::*along;
    double limit;
    bool keepsGreater;

    bool IsInside(Point p) const { return keepsGreater ? p.*across >= limit : p.*across <= limit; }
    // From the inner end to the outer one.
    Point Crossing(Point inner, Point outer) const {
        Point at;
        at.*across = limit;
        at.*along =
            inner.*along + (outer.*along - inner.*along) * (limit - inner.*across) / (outer.*across - inner.*across);
        return at;
    }
    LineSegment GetLine() const {
        Point a, b;
        a.*across = b.*across = limit;
        a.*along = -100'000'000, b.*along = 100'000'000;
        return {a.x, a.y, b.x, b.y};
    }
};

class SideClipper {
  public:
    SideClipper(const Side& side, bool isLine) : side_(side), isLine_(isLine) {}

    std::vector<PathElement> Clip(const std::vector<PathElement>& elements) {
        for (size_t i = 0; i < elements.size(); ++i) {
            const Point point = elements[i].GetPoint();
            switch (elements[i].kind) {
                case PathElement::MoveTo:
                    EndSubPath(false);
                    current_ = point;
                    break;
                case PathElement::LineTo:
                    BeginSubPath();
                    AddLine(point);
                    break;
                case PathElement::Bezier:
                    if (i + 2 >= elements.size()) break;
                    BeginSubPath();
                    AddCurve({current_, point, elements[i + 1].GetPoint(), elements[i + 2].GetPoint()});
                    i += 2;
                    break;
                case PathElement::ClosePath:
                    BeginSubPath();
                    EndSubPath(true);
                    current_ = point;
                    break;
            }
        }
        EndSubPath(false);
        return std::move(out_);
    }

  private:
    void Emit(PathElement::Kind kind, Point p) { out_.push_back({kind, p.x, p.y}); }

    void BeginSubPath() {
        if (open_) return;
        open_ = true;
        start_ = current_;
        startsInside_ = inside_ = side_.IsInside(start_);
        emitted_ = left_ = false;
        if (inside_) Enter(start_);
    }

    void Enter(Point at) {
        Emit(emitted_ && !isLine_ ? PathElement::LineTo : PathElement::MoveTo, at);
        if (!emitted_) firstEmitted_ = at;
        emitted_ = true;
    }

    void AddLine(Point end) {
        const bool endsInside = side_.IsInside(end);
        if (endsInside) {
            if (!inside_) Enter(side_.Crossing(end, current_));
            Emit(PathElement::LineTo, end);
        } else if (inside_) {
            Emit(PathElement::LineTo, side_.Crossing(current_, end));
            left_ = true;
        }
        inside_ = endsInside;
        current_ = end;
    }

    void AddCurve(const CubicBezier& curve) {
        double crossings[4];
        const int32_t count = curve.LineCrossings(side_.GetLine(), crossings);
        double from = 0;
        for (int32_t i = 0; i < count; ++i) {
            if (crossings[i] == 0) continue;
            if (crossings[i] == 1) break;
            if (inside_) {
                EmitCurve(curve.SubCurve(from, crossings[i]));
                left_ = true;
            } else {
                Enter(curve.PointAt(crossings[i]));
            }
            from = crossings[i];
            inside_ = !inside_;
        }
        if (inside_) EmitCurve(from == 0 ? curve : curve.SubCurve(from, 1));
        current_ = curve.p3;
        // The search for crossings can miss one.
        const bool endsInside = side_.IsInside(current_);
        if (endsInside && !inside_) Enter(current_);
        inside_ = endsInside;
    }

    void EmitCurve(const CubicBezier& curve) {
        for (const Point p : {curve.p1, curve.p2, curve.p3}) Emit(PathElement::Bezier, p);
    }

    void EndSubPath(bool closes) {
        if (!open_) return;
        open_ = false;
        if (isLine_) {
            if (!closes) return;
            startsInside_ && !left_ ? Emit(PathElement::ClosePath, start_) : AddLine(start_);
            return;
        }
        if (!emitted_) return;
        if (inside_ != startsInside_) {
            Emit(PathElement::LineTo, inside_ ? side_.Crossing(current_, start_) : side_.Crossing(start_, current_));
        }
        Emit(PathElement::ClosePath, firstEmitted_);
    }

    const Side& side_;
    const bool isLine_;
    std::vector<PathElement> out_;
    Point current_, start_, firstEmitted_;
    bool open_ = false, inside_ = false, startsInside_ = false, emitted_ = false;
    bool left_ = false;  // gone outside since the start
};

}  // namespace

void Path::ClipToRange(bool isLine) {
    const struct {
        Side side;
        double GRect::*edge;
    } kSides[] = {
        {{&Point::x, &Point::y, -kRange, true}, &GRect::x0},
        {{&Point::x, &Point::y, kRange, false}, &GRect::x1},
        {{&Point::y, &Point::x, -kRange, true}, &GRect::y0},
        {{&Point::y, &Point::x, kRange, false}, &GRect::y1},
    };
    if (!ExceedsRange()) return;
    for (const auto& [side, edge] : kSides) {
        if (!side.IsInside({box_.*edge, box_.*edge})) elements_ = SideClipper(side, isLine).Clip(elements_);
    }
    // What is left may be a rectangle, which is then filled by its box.
    const Point first = elements_.empty() ? Point{} : elements_.front().GetPoint();
    box_ = {first.x, first.y, first.x, first.y};
    for (const PathElement& element : elements_) Extend(element.GetPoint());
}

}  // namespace GraphicsTools
