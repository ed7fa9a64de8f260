#include "model/content/paths/GOStrokeOutline.h"

#include <algorithm>
#include <cmath>

#include "foundation/containers/GArray.h"
#include "foundation/geometry/GGeometry.h"
#include "model/content/state/GOLineState.h"

namespace {

constexpr double kCircle = 0.552;       // length of a quarter circle's control arms, times the radius
constexpr int kMaxSegments = 1000;      // for one curve
constexpr double kMaxDashes = 100'000;  // for one path; beyond this the gaps can't be seen
constexpr double kShortestDash = 1e-6;  // of no length, but with caps
constexpr double kLeadIn = 1e-5;

GPoint operator+(const GPoint& a, const GPoint& b) {
    return {a.x + b.x, a.y + b.y};
}
GPoint operator-(const GPoint& a, const GPoint& b) {
    return {a.x - b.x, a.y - b.y};
}
GPoint operator*(double factor, const GPoint& a) {
    return {factor * a.x, factor * a.y};
}
double GetLength(const GPoint& a) {
    return std::hypot(a.x, a.y);
}
bool IsSame(const GPoint& a, const GPoint& b) {
    return GIsClose(a.x, b.x) && GIsClose(a.y, b.y);
}

int CountSegments(const GPoint& p0, const GPoint& p1, const GPoint& p2, const GPoint& p3, double tolerance) {
    const GPoint bend1 = p0 - 2 * p1 + p2, bend2 = p1 - 2 * p2 + p3;
    const double bend =
        std::max(std::fabs(bend1.x), std::fabs(bend2.x)) + std::max(std::fabs(bend1.y), std::fabs(bend2.y));
    const double count = std::sqrt(bend * 0.75 / tolerance) + 1;
    return count < kMaxSegments ? std::max(2, static_cast<int>(count)) : kMaxSegments;
}

GOPolygon MakeCircle(double radius, double tolerance) {
    const double arm = kCircle * radius;
    GOPolygon circle{{{radius, 0}}, true};
    circle.AddCurve({radius, arm}, {arm, radius}, {0, radius}, tolerance);
    circle.AddCurve({-arm, radius}, {-radius, arm}, {-radius, 0}, tolerance);
    circle.AddCurve({-radius, -arm}, {-arm, -radius}, {0, -radius}, tolerance);
    circle.AddCurve({arm, -radius}, {radius, -arm}, {radius, 0}, tolerance);
    return circle;
}

GOPolygon Move(GOPolygon polygon, const GPoint& by) {
    for (GPoint& point : polygon.points) point = point + by;
    return polygon;
}

void RemoveEmptyEdges(GOPolygon& polygon) {
    auto& points = polygon.points;
    points.erase(std::unique(points.begin(), points.end(), IsSame), points.end());
}

// Cuts polygons into dashes: open polygons where the line is seen.
class Dasher {
  public:
    // False when the line is to be drawn whole: for no lengths, none but zeros, and what is no length at all.
    bool SetPattern(const GArray<double>& lengths, double phase) {
        for (double length : lengths) {
            if (!(length >= 0) || !std::isfinite(length)) return false;
            lengths_.push_back(length);
            period_ += length;
        }
        if (!(period_ > 0)) return false;
        if (lengths_.size() % 2 != 0) {
            lengths_.insert(lengths_.end(), lengths_.begin(), lengths_.end());
            period_ *= 2;
        }
        for (size_t i = 0; i < lengths_.size(); i += 2) lengths_[i] = std::max(lengths_[i], kShortestDash);
        phase_ = std::isfinite(phase) ? std::fmod(phase, period_) : 0;
        if (phase_ < 0) phase_ += period_;
        return true;
    }

    bool WouldCutTooMuch(const GOPolygons& polygons) const {
        double length = 0;
        for (const GOPolygon& polygon : polygons) {
            for (size_t i = 1; i < polygon.points.size(); ++i) {
                length += GetLength(polygon.points[i] - polygon.points[i - 1]);
            }
        }
        return !(length / period_ * (lengths_.size() / 2.0) < kMaxDashes);
    }

    void Cut(const GOPolygon& polygon, GOPolygons& dashes) {
        std::vector<GPoint> points = polygon.points;
        if (polygon.closed && !IsSame(points.back(), points.front())) points.push_back(points.front());
        if (points.size() < 2) return;
        Restart();
        const size_t first = dashes.size();
        const bool startsSeen = IsSeen();
        if (startsSeen) dashes.push_back({{points.front()}});
        for (size_t i = 1; i < points.size(); ++i) CutEdge(points[i - 1], points[i], dashes);
        if (!polygon.closed || !startsSeen) return;
        // The corner where a closed line begins is a join, not an end: the first dash comes in from the last edge.
        const GPoint back = points[points.size() - 2] - points.back();
        const double length = GetLength(back);
        if (length > 0)
            dashes[first].points.insert(dashes[first].points.begin(), points[0] + (kLeadIn / length) * back);
    }

  private:
    bool IsSeen() const { return entry_ % 2 == 0; }

    void Restart() {
        entry_ = 0;
        double phase = phase_;
        while (phase > lengths_[entry_]) {
            phase -= lengths_[entry_];
            entry_ = (entry_ + 1) % lengths_.size();
        }
        rest_ = lengths_[entry_] - phase;
    }

    void CutEdge(const GPoint& from, const GPoint& to, GOPolygons& dashes) {
        const double length = GetLength(to - from);
        double done = 0;
        while (length - done > rest_) {
            done += rest_;
            const GPoint cut = from + (done / length) * (to - from);
            if (IsSeen()) {
                dashes.back().points.push_back(cut);
            } else {
                dashes.push_back({{cut}});
            }
            entry_ = (entry_ + 1) % lengths_.size();
            rest_ = lengths_[entry_];
        }
        rest_ -= length - done;
        if (IsSeen()) dashes.back().points.push_back(to);
    }

    std::vector<double> lengths_;  // seen and unseen in turn
    double period_ = 0;
    double phase_ = 0;
    size_t entry_ = 0;
    double rest_ = 0;
};

class Stroker {
  public:
    Stroker(const GOLineState& line, double tolerance)
        : half_(line.GetLineWidth() / 2),
          cap_(line.GetLineCap()),
          join_(line.GetLineJoin()),
          miterLimit_(line.GetMiterLimit()),
          tolerance_(tolerance) {
        if (cap_ == kRoundCap || join_ == kRoundJoin) circle_ = MakeCircle(half_, tolerance);
    }

    void Stroke(const GOPolygon& polygon) {
        std::vector<GPoint> points = polygon.points;
        if (points.size() < 2) return;
        if (std::all_of(points.begin(), points.end(), [&](const GPoint& p) { return p == points[0]; })) {
            if (cap_ == kRoundCap) outline.push_back(Move(circle_, points[0]));
            return;
        }
        if (polygon.closed && !IsSame(points.back(), points.front())) points.push_back(points.front());
        FindOffsets(points);
        const size_t edges = points.size() - 1;
        for (size_t i = 0; i < edges; ++i) {
            const GPoint &start = points[i], &end = points[i + 1], &offset = offsets_[i];
            Add({start + offset, start - offset, end - offset, end + offset});
            if (i > 0) AddJoin(points[i - 1], start, end, offsets_[i - 1], offset);
        }
        if (polygon.closed) return AddJoin(points[edges - 1], points[0], points[1], offsets_[edges - 1], offsets_[0]);
        AddCap(points[0], offsets_[0]);
        AddCap(points[edges], -1 * offsets_[edges - 1]);
    }

    GOPolygons outline;

  private:
    void Add(std::vector<GPoint> points) { outline.push_back({std::move(points), true}); }

    // Half the width to the right of each edge. One without length at an end points the way its neighbour does.
    void FindOffsets(const std::vector<GPoint>& points) {
        offsets_.assign(points.size() - 1, GPoint());
        for (size_t i = 0; i < offsets_.size(); ++i) {
            const GPoint along = points[i + 1] - points[i];
            const double length = GetLength(along);
            if (length > 0) offsets_[i] = (half_ / length) * GPoint{along.y, -along.x};
        }
        const auto hasLength = [](const GPoint& offset) { return !(offset == GPoint()); };
        const auto first = std::find_if(offsets_.begin(), offsets_.end(), hasLength);
        if (first == offsets_.end()) return;
        offsets_.front() = *first;
        offsets_.back() = *std::find_if(offsets_.rbegin(), offsets_.rend(), hasLength);
    }

    // The line leaves the end point with the offset to its right.
    void AddCap(const GPoint& end, const GPoint& offset) {
        const GPoint back{offset.y, -offset.x};  // out of the line, half a width long
        const GPoint right = end + offset, left = end - offset, tip = end + back;
        if (cap_ == kSquareCap) {
            Add({right, right + back, left + back, left});
        } else if (cap_ == kRoundCap) {
            GOPolygon cap{{right}, true};
            cap.AddCurve(right + kCircle * back, tip + kCircle * offset, tip, tolerance_);
            cap.AddCurve(tip - kCircle * offset, left + kCircle * back, left, tolerance_);
            outline.push_back(std::move(cap));
        }
    }

    void AddJoin(const GPoint& previous, const GPoint& corner, const GPoint& next, const GPoint& offsetIn,
                 const GPoint& offsetOut) {
        const GPoint in = previous - corner, out = next - corner;
        const double outside = in.x * out.y - in.y * out.x >= 0 ? -1 : 1;
        const GPoint a = corner + outside * offsetIn, b = corner + outside * offsetOut;
        if (join_ == kRoundJoin) {
            outline.push_back(Move(circle_, corner));
        } else if (join_ == kBevelJoin) {
            Add({corner, a, b});
        } else if (join_ == kMiterJoin) {
            GPoint tip;
            FindMiter(corner, a, b, tip) ? Add({corner, a, tip, b}) : Add({corner, a, b});
        }
    }

    // Where the outer sides of both edges meet: on the line that halves the angle between the two offsets.
    bool FindMiter(const GPoint& corner, const GPoint& a, const GPoint& b, GPoint& tip) const {
        const GPoint middle = 0.5 * ((a - corner) + (b - corner));
        const double square = middle.x * middle.x + middle.y * middle.y;
        if (!(miterLimit_ > 1) || !(square > 0)) return false;
        const double factor = half_ * half_ / square;
        if (!(factor * std::sqrt(square) < miterLimit_ * half_)) return false;
        tip = corner + factor * middle;
        return true;
    }

    const double half_;
    const int32_t cap_;
    const int32_t join_;
    const double miterLimit_;
    const double tolerance_;
    GOPolygon circle_;
    std::vector<GPoint> offsets_;
};

}  // namespace

void GOPolygon::AddCurve(const GPoint& control1, const GPoint& control2, const GPoint& end, double tolerance) {
    const GPoint start = points.back();
    const int count = CountSegments(start, control1, control2, end, tolerance);
    const GPoint linear = 3 * (control1 - start);
    const GPoint square = 3 * (start - 2 * control1 + control2);
    const GPoint cubic = end - start - 3 * (control2 - control1);
    for (int i = 1; i < count; ++i) {
        const double t = static_cast<double>(i) / count;
        points.push_back(start + t * (linear + t * (square + t * cubic)));
    }
    points.push_back(end);
}

GOPolygons GOMakeStrokeOutline(const GOPolygons& polygons, const GOLineState& line, double tolerance) {
    GOPolygons lines = polygons;
    if (line.GetLineCap() != kRoundCap) {
        for (GOPolygon& polygon : lines) RemoveEmptyEdges(polygon);
    }
    Dasher dasher;
    if (dasher.SetPattern(line.GetDashArray(), line.GetDashPhase()) && !dasher.WouldCutTooMuch(lines)) {
        GOPolygons dashes;
        for (const GOPolygon& polygon : lines) dasher.Cut(polygon, dashes);
        lines = std::move(dashes);
    }
    Stroker stroker(line, tolerance);
    for (const GOPolygon& polygon : lines) stroker.Stroke(polygon);
    return std::move(stroker.outline);
}
