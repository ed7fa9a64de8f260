#include "raster/paths/StrokePath.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "foundation/GGuards.h"
#include "raster/functions/Function.h"
#include "raster/paths/Path.h"

namespace GraphicsTools::Private {

namespace {

using std::numbers::pi;

constexpr double kMillimetresPerInch = 25.4;
constexpr double kShortestSegment = 1.75e-4;  // millimetres
constexpr double kFlatness = 1.0 / 3;         // pixels by which a chord may cut off an arc or a corner
constexpr double kStraight = 2e-6;            // what the cosine of a corner lacks of 1 when it is none

constexpr char kIllegalLineTo[] = "Illegal lineto in StrokePath::Lineto()";

Point operator+(Point a, Point b) {
    return {a.x + b.x, a.y + b.y};
}
Point operator-(Point a, Point b) {
    return {a.x - b.x, a.y - b.y};
}
Point operator-(Point a) {
    return {-a.x, -a.y};
}
Point operator*(Point a, double factor) {
    return {a.x * factor, a.y * factor};
}

Point TurnLeft(Point v) {
    return {-v.y, v.x};
}

double Cosine(Point from, Point to) {
    return from.x * to.x + from.y * to.y;
}

// From -pi to pi; to the left is positive.
double TurnAngle(Point from, Point to) {
    return std::atan2(Cosine(TurnLeft(from), to), Cosine(from, to));
}

LineSegment Between(Point a, Point b) {
    return {a.x, a.y, b.x, b.y};
}

GMatrix ToMillimetres(const GMatrix& matrix, double resolutionX, double resolutionY) {
    const auto pixelSize = [](double resolution) {
        return kMillimetresPerInch / (std::isnormal(resolution) ? resolution : 72);
    };
    return matrix * GMatrix{pixelSize(resolutionX), 0, 0, pixelSize(resolutionY), 0, 0};
}

double StepAngle(double radius) {
    return std::min(pi / 3, 2 * std::acos(1 - kFlatness / (radius > 1 ? std::min(radius, Path::kRange) : 1)));
}

}  // namespace

StrokePath::Segment StrokePath::Segment::Reversed() const {
    return {end, start, -direction, length, drawBody};
}

StrokePath::StrokePath(const GMatrix& matrix, double resolutionX, double resolutionY, double halfWidth, LineCap cap,
                       LineJoin join, double miterLimit, SimplePathInterface& sink)
    : matrix_{matrix.a, matrix.b, matrix.c, matrix.d, 0, 0},
      inverse_(matrix_.GetInverse()),
      toMillimetres_(ToMillimetres(matrix_, resolutionX, resolutionY)),
      halfWidth_(halfWidth),
      radius_(std::sqrt(std::abs(matrix.a * matrix.d - matrix.c * matrix.b)) * halfWidth),
      cap_(cap),
      join_(join),
      miterLimit_(miterLimit),
      stepAngle_(StepAngle(radius_)),
      sink_(sink) {}

void StrokePath::MoveTo(double x, double y) {
    StartSubpath(inverse_.TransformVector({x, y}));
}

void StrokePath::LineTo(double x, double y) {
    RequireSubpath(kIllegalLineTo);
    AddPoint(inverse_.TransformVector({x, y}));
}

void StrokePath::CurveTo(Point, Point, Point) {
    throw Exception("Unflattened path escaped into StrokePath");
}

void StrokePath::ClosePath() {
    RequireSubpath("Illegal closepath in StrokePath::Closepath()");
    phase_ = CurvePhase::Outside;
    if (state_ == State::OneSegment) return StartSubpath(start_);
    if (state_ == State::Segments) {
        AddPoint(start_);
        Body(previous_);
        Join(start_, previous_.direction, first_.direction, join_);
    } else if (join_ == LineJoin::Round) {
        Dot(start_);
    }
    state_ = State::Started;
}

void StrokePath::Finish() {
    StartSubpath({});
    state_ = State::NoSubpath;
}

void StrokePath::BeginCurve(const CubicBezier& curve) {
    const Point p0 = inverse_.TransformVector(curve.p0), p1 = inverse_.TransformVector(curve.p1);
    const Point p2 = inverse_.TransformVector(curve.p2), p3 = inverse_.TransformVector(curve.p3);
    startTangent_ = FindTangent(p0, {p1, p2, p3});
    endTangent_ = FindTangent(p3, {p2, p1, p0});
    if (endTangent_) endTangent_ = endTangent_->Reversed();
    phase_ = CurvePhase::BeforeFirstPiece;
}

void StrokePath::EndCurve() {
    RequireSubpath(kIllegalLineTo);
    if (HasSegment() && phase_ != CurvePhase::Outside && endTangent_) {
        PieceBody(previous_, endTangent_->direction);
        Join(endTangent_->end, previous_.direction, endTangent_->direction, LineJoin::Round);
        previous_ = *endTangent_;
    }
    phase_ = CurvePhase::Outside;
}

void StrokePath::RequireSubpath(const char* complaint) const {
    if (state_ == State::NoSubpath) throw Exception(complaint);
}

std::optional<StrokePath::Segment> StrokePath::MakeSegment(Point start, Point end) const {
    const Point step = end - start, onPaper = toMillimetres_.TransformVector(step);
    const double length = std::hypot(step.x, step.y);
    if (!std::isnormal(length) || !(std::hypot(onPaper.x, onPaper.y) > kShortestSegment)) return std::nullopt;
    return Segment{start, end, {step.x / length, step.y / length}, length, true};
}

std::optional<StrokePath::Segment> StrokePath::FindTangent(Point end, std::initializer_list<Point> others) const {
    for (const Point other : others) {
        std::optional<Segment> tangent = MakeSegment(end, other);
        if (!tangent) continue;
        tangent->drawBody = false;
        return tangent;
    }
    return std::nullopt;
}

Point StrokePath::GetOffset(const Segment& segment) const {
    return TurnLeft(segment.direction) * halfWidth_;
}

void StrokePath::StartSubpath(Point point) {
    if (HasSegment()) {
        Body(previous_);
        Cap(previous_);
        Cap(first_.Reversed());
    } else if (state_ == State::OnlyPoints && cap_ == LineCap::Round) {
        Dot(start_);
    }
    start_ = point;
    state_ = State::Started;
}

// A point too close to the last one is dropped, and the next is measured from the same place.
void StrokePath::AddPoint(Point point) {
    const std::optional<Segment> segment = MakeSegment(HasSegment() ? previous_.end : start_, point);
    if (!segment) {
        if (!HasSegment()) state_ = State::OnlyPoints;
        return;
    }
    HasSegment() ? AddNextSegment(*segment) : AddFirstSegment(*segment);
    previous_ = *segment;
    if (phase_ == CurvePhase::Outside) return;
    phase_ = phase_ == CurvePhase::BeforeFirstPiece ? CurvePhase::AfterFirstPiece : CurvePhase::AfterLaterPiece;
}

void StrokePath::AddFirstSegment(const Segment& segment) {
    first_ = segment;
    state_ = State::OneSegment;
    if (phase_ != CurvePhase::BeforeFirstPiece || !startTangent_) return;
    first_ = *startTangent_;
    Join(segment.start, first_.direction, segment.direction, LineJoin::Round);
}

void StrokePath::AddNextSegment(const Segment& segment) {
    if (phase_ == CurvePhase::AfterFirstPiece && startTangent_) {
        PieceBody(previous_.Reversed(), -startTangent_->direction);
    } else {
        Body(previous_);
    }
    if (phase_ == CurvePhase::BeforeFirstPiece) {
        JoinCurve(startTangent_.value_or(segment), segment);
    } else {
        Join(segment.start, previous_.direction, segment.direction,
             phase_ == CurvePhase::Outside ? join_ : LineJoin::Round);
    }
    state_ = State::Segments;
}

void StrokePath::JoinCurve(const Segment& tangent, const Segment& piece) {
    const double corner = TurnAngle(previous_.direction, tangent.direction);
    const double bend = TurnAngle(tangent.direction, piece.direction);
    if (std::abs(bend) <= pi / 2 || std::abs(corner + bend) <= pi) {
        Join(piece.start, previous_.direction, tangent.direction, join_);
        Join(piece.start, tangent.direction, piece.direction, LineJoin::Round);
        return;
    }
    // The curve hooks back at once: its tangent says nothing about what is seen.
    Join(piece.start, previous_.direction, piece.direction, LineJoin::Round);
    phase_ = CurvePhase::AfterFirstPiece;
}

void StrokePath::Body(const Segment& segment) {
    if (!segment.drawBody) return;
    const Point n = GetOffset(segment);
    EmitQuad(segment.start + n, segment.start - n, segment.end - n, segment.end + n);
}

// The body of a piece that ends where its curve does. Under a wide pen its inner corner would stick out beyond the
// curve's end, and is cut off at a right angle to the tangent.
void StrokePath::PieceBody(const Segment& piece, Point tangent) {
    if (!piece.drawBody) return;
    if (halfWidth_ <= 2 * piece.length || Cosine(piece.direction, tangent) <= 0) return Body(piece);

    const bool turnsLeft = TurnAngle(piece.direction, tangent) > 0;
    const Point inwards = turnsLeft ? GetOffset(piece) : -GetOffset(piece);
    const LineSegment cut = Between(piece.end, piece.end + TurnLeft(tangent) * (turnsLeft ? halfWidth_ : -halfWidth_));
    polygon_ = {piece.start - inwards, piece.end - inwards, piece.end};
    const double atStart = cut.LineParameter(Between(piece.start, piece.start + inwards));
    if (atStart >= 0 && atStart <= 1) {
        polygon_.push_back(cut.PointAt(atStart));
    } else {
        polygon_.push_back(cut.PointAt(1 / Cosine(piece.direction, tangent)));
        polygon_.push_back(piece.start + inwards);
    }
    if (!turnsLeft) std::reverse(polygon_.begin(), polygon_.end());
    EmitPolygon({});
}

// The wedge on the outer side of a turn from one direction to another.
void StrokePath::Join(Point at, Point from, Point to, LineJoin style) {
    const double turn = TurnAngle(from, to), cosine = Cosine(from, to);
    const bool reverses = std::abs(turn) == pi;
    if (turn == 0 || (reverses && style != LineJoin::Round)) return;
    const Point first = TurnLeft(turn > 0 ? -from : to) * halfWidth_;
    const Point last = TurnLeft(turn > 0 ? -to : from) * halfWidth_;
    polygon_ = {{}, first};
    if (style == LineJoin::Round) AppendArc(first, std::abs(turn));
    if (style == LineJoin::Miter && HasMiter(cosine)) polygon_.push_back((first + last) * (1 / (1 + cosine)));
    polygon_.push_back(last);
    EmitPolygon(at);
}

// A turn is bevelled when its tip would be too long. So is one that is as close to straight on as that is to straight
// back, unless the missing tip could be seen.
bool StrokePath::HasMiter(double cosine) const {
    const auto isWithinLimit = [this](double c) { return miterLimit_ * miterLimit_ * c >= 2; };
    if (1 - std::abs(cosine) < kStraight || !isWithinLimit(1 + cosine)) return false;
    const double toBevel = std::sqrt((1 + cosine) / 2);
    return isWithinLimit(1 - cosine) || radius_ * (1 / toBevel - toBevel) > kFlatness;
}

// At the segment's end.
void StrokePath::Cap(const Segment& segment) {
    const Point n = GetOffset(segment), end = segment.end;
    if (cap_ == LineCap::Square) {
        const Point ahead = segment.direction * halfWidth_;
        EmitQuad(end + n, end - n, end - n + ahead, end + n + ahead);
    } else if (cap_ == LineCap::Round) {
        polygon_ = {-n};
        AppendArc(-n, pi);
        polygon_.push_back(n);
        EmitPolygon(end);
    }
}

void StrokePath::Dot(Point at) {
    polygon_.clear();
    for (const Point side : {Point{halfWidth_, 0}, Point{-halfWidth_, 0}}) {
        polygon_.push_back(side);
        AppendArc(side, pi);
    }
    EmitPolygon(at);
}

// The points between the ends of an arc around the origin that turns to the left.
void StrokePath::AppendArc(Point from, double sweep) {
    const int32_t steps = GToInt32(std::ceil(sweep / stepAngle_));
    if (steps < 2) return;
    const double cosine = std::cos(sweep / steps), sine = std::sin(sweep / steps);
    for (int32_t i = 1; i < steps; ++i) {
        from = from * cosine + TurnLeft(from) * sine;
        polygon_.push_back(from);
    }
}

void StrokePath::EmitQuad(Point q1, Point q2, Point q3, Point q4) {
    polygon_ = {q1, q2, q3, q4};
    EmitPolygon({});
}

void StrokePath::EmitPolygon(Point origin) {
    GWorkBudget::SpendPixels(static_cast<int64_t>(polygon_.size()));
    for (size_t i = 0; i < polygon_.size(); ++i) {
        const Point p = matrix_.TransformVector(origin + polygon_[i]);
        i == 0 ? sink_.MoveTo(p.x, p.y) : sink_.LineTo(p.x, p.y);
    }
    sink_.ClosePath();
}

}  // namespace GraphicsTools::Private
