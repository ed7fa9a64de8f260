#pragma once

#include <initializer_list>
#include <optional>
#include <vector>

#include "raster/paths/SimplePathInterface.h"
#include "raster/paths/StrokeStyle.h"

namespace GraphicsTools::Private {

// Turns a flattened centre line into the pieces of its stroke.
//
// Points are taken back into the space in which the pen is a circle. There each segment gets a rectangle for its body,
// each corner a wedge on its outer side and each open end a cap, and all of these go to the sink as small closed
// polygons in device space. They all turn the same way, so the stroke is what non-zero winding fills.
//
// The chords of a curve are joined round. At its ends the curve's own tangents stand in for them, as segments without
// a body: caps and corners then point where the curve does, however coarsely it was flattened.
//
// LineTo, ClosePath and EndCurve throw Exception when no MoveTo came since the start or since Finish; CurveTo always.
class StrokePath : public SimplePathInterface {
  public:
    // The matrix must have an inverse; its translation plays no part. Resolutions are in dots per inch.
    StrokePath(const GMatrix& matrix, double resolutionX, double resolutionY, double halfWidth, LineCap cap,
               LineJoin join, double miterLimit, SimplePathInterface& sink);

    void MoveTo(double x, double y) override;
    void LineTo(double x, double y) override;
    void CurveTo(Point control1, Point control2, Point end) override;
    void ClosePath() override;
    // Completes the open subpath. The sink isn't finished.
    void Finish() override;

    // Around the LineTo calls that stand for a curve.
    void BeginCurve(const CubicBezier& curve);
    void EndCurve();

  private:
    enum class State { NoSubpath, Started, OnlyPoints, OneSegment, Segments };
    enum class CurvePhase { Outside, BeforeFirstPiece, AfterFirstPiece, AfterLaterPiece };

    struct Segment {
        Point start, end;
        Point direction;  // of length 1
        double length = 0;
        bool drawBody = false;

        Segment Reversed() const;
    };

    bool HasSegment() const { return state_ == State::OneSegment || state_ == State::Segments; }
    void RequireSubpath(const char* complaint) const;
    // Nothing for one that is too short to have a direction.
    std::optional<Segment> MakeSegment(Point start, Point end) const;
    // At a curve's end, towards the first of its other control points that lies apart from it.
    std::optional<Segment> FindTangent(Point end, std::initializer_list<Point> others) const;
    // From the centre line to the outline on its left.
    Point GetOffset(const Segment& segment) const;

    void StartSubpath(Point point);
    void AddPoint(Point point);
    void AddFirstSegment(const Segment& segment);
    void AddNextSegment(const Segment& segment);
    void JoinCurve(const Segment& tangent, const Segment& piece);

    void Body(const Segment& segment);
    void PieceBody(const Segment& piece, Point tangent);
    void Join(Point at, Point from, Point to, LineJoin style);
    bool HasMiter(double cosine) const;
    void Cap(const Segment& segment);
    void Dot(Point at);

    void AppendArc(Point from, double sweep);
    void EmitQuad(Point q1, Point q2, Point q3, Point q4);
    void EmitPolygon(Point origin);

    const GMatrix matrix_, inverse_;
    const GMatrix toMillimetres_;
    const double halfWidth_;
    const double radius_;  // of the pen in pixels, on average
    const LineCap cap_;
    const LineJoin join_;
    const double miterLimit_;
    const double stepAngle_;  // between the points of an arc, at most
    SimplePathInterface& sink_;

    State state_ = State::NoSubpath;
    Point start_;
    Segment first_, previous_;  // the body of the previous one waits for what follows
    CurvePhase phase_ = CurvePhase::Outside;
    std::optional<Segment> startTangent_, endTangent_;  // of the curve at hand, in its direction
    std::vector<Point> polygon_;
};

}  // namespace GraphicsTools::Private
