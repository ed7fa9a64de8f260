// Cuts a path into dashes. The path stays in device space; only its lengths are measured in user space, since a share
// of a line is the same in both.

#include <algorithm>
#include <cmath>
#include <limits>
#include <numeric>
#include <optional>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "raster/paths/ScanConversion.h"
#include "raster/paths/StrokeConversion.h"

namespace GraphicsTools {

namespace {

// A pattern that repeats within fewer pixels looks like a solid line.
constexpr double kFinestPattern = 1.0 / 16;

// A place in the pattern.
struct DashPosition {
    size_t index = 0;
    double used = 0;  // of that element
    bool isOn = true;

    void Advance(size_t count) { *this = {(index + 1) % count, 0, !isOn}; }
};

// An element that the phase uses up exactly is still the current one.
DashPosition FindStart(const std::vector<double>& dashes, double total, double phase) {
    // The second time through an odd number of elements, dashes and gaps have changed places.
    const double period = dashes.size() % 2 ? 2 * total : total;
    double rest = std::isfinite(phase) ? std::fmod(phase, period) : 0;
    if (rest < 0 || (rest == 0 && phase > 0 && std::isfinite(phase))) rest += period;
    DashPosition position;
    for (size_t i = 0; i < 2 * dashes.size() && rest > dashes[position.index]; ++i) {
        rest -= dashes[position.index];
        position.Advance(dashes.size());
    }
    position.used = std::min(rest, dashes[position.index]);
    return position;
}

class Dasher : public PathCallbacks {
  public:
    Dasher(const StrokeStyle& style, DashPosition start, double tolerance, double elements)
        : dashes_(style.dashes),
          toUser_(style.matrix.GetInverse()),
          start_(start),
          tolerance_(tolerance),
          elementsLeft_(GToInt32(elements)) {}

    bool HasTooMany() const { return elementsLeft_ < 0; }
    Path TakeDashes() { return std::move(out_); }

    void Begin(Point start) override {
        position_ = start_;
        subpathStart_ = start;
        firstDash_.reset();
        isContinuing_ = false;
    }

    void Line(Point from, Point to) override {
        if (HasTooMany()) return;
        if (from == to) {
            if (position_.isOn && !isContinuing_) AddPiece(from, to);
            return;
        }
        const Point origin = from;
        const Point step = toUser_.TransformVector({to.x - from.x, to.y - from.y});
        const double length = FastHypot(step.x, step.y);
        double done = 0;
        while (length - done > dashes_[position_.index] - position_.used) {
            if (--elementsLeft_ < 0) return;
            GWorkBudget::SpendOperations();
            done += std::max(dashes_[position_.index] - position_.used, 0.0);
            const Point end{std::lerp(origin.x, to.x, done / length), std::lerp(origin.y, to.y, done / length)};
            if (position_.isOn) AddPiece(from, end);
            isContinuing_ = false;
            position_.Advance(dashes_.size());
            from = end;
        }
        position_.used += length - done;
        if (!position_.isOn) return;
        AddPiece(from, to);
        isContinuing_ = true;
    }

    void Curve(const CubicBezier& curve) override {
        constexpr double kEverywhere = std::numeric_limits<double>::infinity();
        if (!HasTooMany()) FlattenCurve(curve, tolerance_, -kEverywhere, kEverywhere, *this);
    }

    // A dash that reaches the start runs on a little into one that begins there, and so the corner gets its join.
    void Close(Point from, Point to) override {
        Line(from, to);
        if (firstDash_ && position_.isOn) AddPiece(to, firstDash_->PointAt(0.1));
    }

  private:
    void AddPiece(Point from, Point to) {
        if (!isContinuing_) out_.MoveTo(from);
        out_.LineTo(to);
        if (!firstDash_ && from == subpathStart_ && from != to) firstDash_ = LineSegment{from.x, from.y, to.x, to.y};
    }

    const std::vector<double>& dashes_;
    const GMatrix toUser_;
    const DashPosition start_;
    const double tolerance_;
    int32_t elementsLeft_;

    DashPosition position_;
    Point subpathStart_;
    std::optional<LineSegment> firstDash_;  // its first straight piece, when it begins with the subpath
    bool isContinuing_ = false;             // the last dash ends where the dasher stands
    Path out_;
};

}  // namespace

Path DashPath(const Path& path, const StrokeStyle& style, double tolerance) {
    const std::vector<double>& dashes = style.dashes;
    const double total = std::accumulate(dashes.begin(), dashes.end(), 0.0);
    const bool isValid = std::isfinite(2 * total) && std::ranges::all_of(dashes, [](double d) { return d >= 0; });
    const GMatrix& m = style.matrix;
    const double scale = std::max(std::hypot(m.a, m.b), std::hypot(m.c, m.d));
    if (!isValid || !style.HasPen() || total * scale < kFinestPattern) return path;

    const double elements = 2 * kMaxRegionDashes / (1 + std::abs(style.halfWidth) * scale);
    Dasher dasher(style, FindStart(dashes, total, style.dashPhase), tolerance, elements);
    WalkPath(path, dasher);
    return dasher.HasTooMany() ? path : dasher.TakeDashes();
}

}  // namespace GraphicsTools
