#include "renderer/coverage/GprRasterizer.h"

#include <agg_conv_dash.h>
#include <agg_conv_stroke.h>
#include <agg_conv_transform.h>
#include <agg_rasterizer_scanline_aa_nogamma.h>

#include <algorithm>
#include <cmath>
#include <numeric>
#include <span>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "renderer/coverage/GprGeometry.h"
#include "renderer/coverage/GprNesting.h"

namespace {

using Vertex = GprPathStorage::Vertex;

// No flattened curve strays further from the true one, in device pixels.
constexpr double kFlatness = 0.1;
constexpr int kMaxSegments = 500;
// The stroker strays an eighth of a pixel from round caps, divided by this. Small dots are all cap.
constexpr double kRoundness = 3;

// An outline of so many vertices, as most glyphs have, is one small allocation.
constexpr size_t kUsualVertices = 40;

// Beyond these a shape looks the same and only costs time. An honest page stays within a few thousand pixels.
constexpr double kMaxCoordinate = 1e9;
constexpr double kMaxStrokePixels = 65536;
constexpr double kMinDashPeriodPixels = 1.0 / 16;
constexpr size_t kDashEntries = 32;  // the generator takes no more
// Edges no further apart are the same, in device pixels.
constexpr double kHair = 0.02;
constexpr uint32_t kVerticesPaidAtOnce = 4096;
// Of rules. The strokes of letters, the modules of a QR code and dashes are shorter.
constexpr double kLeastSlenderness = 10;

// The scan converter keeps a cell for every pixel that a line crosses and drops the shape, without a word, when there
// are too many. A page full of hatching has hundreds of millions. So what may have more than this is converted in
// bands, each with about as many at a time.
constexpr double kCellsOfABand = 2'000'000;
constexpr unsigned kCellBlocks = 2048;  // of 4096 cells

bool IsUsable(GPoint p) {
    return std::isfinite(p.x) && std::isfinite(p.y);
}

GPoint Pulled(GPoint p) {
    return {std::clamp(p.x, -kMaxCoordinate, kMaxCoordinate), std::clamp(p.y, -kMaxCoordinate, kMaxCoordinate)};
}

bool IsFinite(const GMatrix& m) {
    return std::isfinite(m.a + m.b + m.c + m.d + m.e + m.f);
}

// Vertices as the stroker reads them. It drops subpaths that never leave their point, which with round caps are dots.
class VertexSource {
  public:
    VertexSource(const std::vector<Vertex>& vertices, bool hasDots) : vertices_(vertices), hasDots_(hasDots) {}

    void rewind(unsigned) { next_ = 0; }
    unsigned vertex(double* x, double* y) {
        if (next_ == vertices_.size()) return agg::path_cmd_stop;
        const Vertex& vertex = vertices_[next_++];
        *x = vertex.point.x, *y = vertex.point.y;
        if (hasDots_ && EndsDot(vertex)) {
            *x += 1e-9 * (1 + std::abs(*x));
            return agg::path_cmd_line_to;
        }
        switch (vertex.command) {
            case Vertex::MoveTo:
                return agg::path_cmd_move_to;
            case Vertex::LineTo:
                return agg::path_cmd_line_to;
            default:
                return unsigned{agg::path_cmd_end_poly} | unsigned{agg::path_flags_close};
        }
    }

  private:
    bool EndsDot(const Vertex& vertex) {
        const bool starts = vertex.command == Vertex::MoveTo;
        stands_ = starts || (stands_ && vertex.point == vertices_[next_ - 2].point);
        return stands_ && !starts && (next_ == vertices_.size() || vertices_[next_].command == Vertex::MoveTo);
    }

    const std::vector<Vertex>& vertices_;
    bool hasDots_;
    size_t next_ = 0;
    bool stands_ = false;  // the subpath at hand, so far
};

double LengthOf(const std::vector<Vertex>& vertices) {
    double length = 0;
    for (size_t i = 1; i < vertices.size(); ++i) {
        if (vertices[i].command != Vertex::LineTo) continue;
        const GPoint a = vertices[i - 1].point, b = vertices[i].point;
        length += std::hypot(b.x - a.x, b.y - a.y);
    }
    return length;
}

// Dashes of length 0 show as dots, so each takes a hair of what follows it.
void GiveDotsLength(std::vector<double>& dashes, double total, int32_t cap) {
    const double shortest =
        cap == GprStrokeStyle::ButtCap ? std::min(total / 10, 0.1) : std::min(1e-10, total / 100000);
    double carry = 0;
    size_t last = 0;
    for (size_t i = 0; i < dashes.size(); ++i) {
        double& entry = dashes[i];
        if (entry == 0) {
            if (i % 2 == 0 && (i == 0 || dashes[i - 1] != 0)) entry = shortest, carry += shortest;
        } else if (carry == 0) {
            last = i;
        } else if (entry > carry + shortest) {
            entry -= carry, carry = 0, last = i;
        } else if (entry > shortest) {
            carry -= entry - shortest, entry = shortest;
        }
    }
    if (carry != 0) dashes[last] = std::max(dashes[last] - carry, shortest);
}

// The dash pattern as the generator takes it; empty for a solid line, which is also what a pattern looks like that is
// too fine to see.
std::vector<double> PrepareDashes(const GprStrokeStyle& style, double scale, double& total) {
    std::vector<double> dashes = style.dashes;
    const bool valid = std::all_of(dashes.begin(), dashes.end(), [](double d) { return d >= 0 && std::isfinite(d); });
    if (dashes.size() % 2) dashes.insert(dashes.end(), style.dashes.begin(), style.dashes.end());
    if (dashes.size() > kDashEntries) dashes.resize(kDashEntries);
    total = std::accumulate(dashes.begin(), dashes.end(), 0.0);
    if (!valid || total * scale < kMinDashPeriodPixels) return {};
    GiveDotsLength(dashes, total, style.cap);
    return dashes;
}

double DashStart(double phase, double total) {
    if (!std::isfinite(phase)) return 0;
    const double rest = std::fmod(phase, total);
    return rest < 0 ? rest + total : rest;
}

agg::line_cap_e CapOf(int32_t cap) {
    return cap == GprStrokeStyle::RoundCap    ? agg::round_cap
           : cap == GprStrokeStyle::SquareCap ? agg::square_cap
                                              : agg::butt_cap;
}

agg::line_join_e JoinOf(int32_t join) {
    return join == GprStrokeStyle::RoundJoin   ? agg::round_join
           : join == GprStrokeStyle::BevelJoin ? agg::bevel_join
                                               : agg::miter_join_revert;
}

// The pen, and the space in which it is round.
struct Pen {
    double width;
    GMatrix fromOutline, toDevice;
};

// A matrix that squeezes one direction makes the pen flat, and lines along it too thin where those across it are not.
// Then the pen is widened in that direction alone.
Pen ChoosePen(const GprStrokeStyle& style, const GMatrix& m, double scale) {
    const double width = std::isfinite(style.width) ? std::abs(style.width) : 0, least = style.leastPixels;
    const double widest = std::clamp(width * scale, least, kMaxStrokePixels);
    const double narrowest = widest * std::abs(m.a * m.d - m.b * m.c) / scale / scale;
    if (!(narrowest < least / 2)) return {widest / scale, {}, m};
    const double angle = std::atan2(2 * (m.a * m.b + m.c * m.d), m.a * m.a + m.c * m.c - m.b * m.b - m.d * m.d) / 2;
    const double cos = std::cos(angle), sin = std::sin(angle);
    const GMatrix toDevice{widest * cos, widest * sin, -least * sin, least * cos, 0, 0};
    return {1, m * toDevice.GetInverse(), toDevice};
}

// Counts the cells of the lines that it is fed with, as far as they lie beside the clip.
class CellCounter {
  public:
    explicit CellCounter(const GprPixelRect& clip) : width_(clip.Width()), height_(clip.Height()) {}

    void Add(GPoint p, bool starts) {
        if (!starts) {
            count_ += 1 + std::min(width_, std::abs(p.x - last_.x)) + std::min(height_, std::abs(p.y - last_.y));
        }
        last_ = p;
    }
    double GetCount() const { return count_; }

  private:
    double width_, height_;
    double count_ = 0;
    GPoint last_;
};

}  // namespace

double GprScaleOf(const GMatrix& m) {
    // The larger singular value.
    const double sum = m.a * m.a + m.b * m.b + m.c * m.c + m.d * m.d;
    const double determinant = m.a * m.d - m.b * m.c;
    return std::sqrt((sum + std::sqrt(std::max(0.0, sum * sum - 4 * determinant * determinant))) / 2);
}

bool GprIsRectangle(std::span<const Vertex> vertices, const GMatrix& matrix, GRect& edges) {
    size_t count = vertices.size();
    if (count > 0 && vertices[count - 1].command == Vertex::Close) --count;
    if (count < 4 || count > 5 || vertices[0].command != Vertex::MoveTo) return false;
    GPoint p[5];
    for (size_t i = 0; i < count; ++i) {
        if (i > 0 && vertices[i].command != Vertex::LineTo) return false;
        p[i] = matrix.Transform(vertices[i].point);
    }
    if (count == 5 && !(p[4].x == p[0].x && p[4].y == p[0].y)) return false;
    const bool upright = p[0].x == p[1].x && p[1].y == p[2].y && p[2].x == p[3].x && p[3].y == p[0].y;
    const bool lying = p[0].y == p[1].y && p[1].x == p[2].x && p[2].y == p[3].y && p[3].x == p[0].x;
    edges = {std::min(p[0].x, p[2].x), std::min(p[0].y, p[2].y), std::max(p[0].x, p[2].x), std::max(p[0].y, p[2].y)};
    return upright || lying;
}

std::optional<GprPathStorage> GprWidenRules(const GprPathStorage& outline, const GMatrix& matrix, bool evenOdd,
                                            GPoint least) {
    std::optional<GprPathStorage> widened;
    const std::span<const Vertex> vertices(outline.vertices_);
    for (size_t first = 0, end; first < vertices.size(); first = end) {
        end = first + 1;
        while (end < vertices.size() && vertices[end].command != Vertex::MoveTo) ++end;
        GRect edges;
        if (!GprIsRectangle(vertices.subspan(first, end - first), matrix, edges)) edges = {};
        const double width = edges.GetWidth(), height = edges.GetHeight();
        const double dx = width * kLeastSlenderness < height ? std::max(least.x - width, 0.0) / 2 : 0;
        const double dy = height * kLeastSlenderness < width ? std::max(least.y - height, 0.0) / 2 : 0;
        const bool isRule = dx > 0 || dy > 0;
        if (!isRule && evenOdd) return {};
        if (!isRule) continue;
        if (!widened) {
            widened = outline;
            for (Vertex& vertex : widened->vertices_) vertex.point = matrix.Transform(vertex.point);
        }
        const auto [x0, y0, x1, y1] = GRect{edges.x0 - dx, edges.y0 - dy, edges.x1 + dx, edges.y1 + dy};
        GPoint corners[] = {{x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}};
        // One that ran the other way would cut what it crosses. The even-odd rule didn't care.
        Vertex* const rule = &widened->vertices_[first];
        const GPoint a = rule[0].point, b = rule[1].point, c = rule[2].point;
        if (!evenOdd && (b.x - a.x) * (c.y - b.y) < (b.y - a.y) * (c.x - b.x)) std::swap(corners[1], corners[3]);
        for (size_t i = 0; i < end - first; ++i) rule[i].point = corners[i % 4];
    }
    return widened;
}

GprPathStorage::GprPathStorage(double scale) : scale_(std::isfinite(scale) ? std::abs(scale) : 1) {
    const double bend = kFlatness / 0.75 / scale_;
    mostBend_ = bend * bend;
    vertices_.reserve(kUsualVertices);
}

GRect GprPathStorage::GetBounds(const GMatrix& matrix) const {
    if (vertices_.empty()) return {};
    GRect box{HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
    for (const Vertex& vertex : vertices_) {
        const GPoint p = vertex.point;
        box = {std::min(box.x0, p.x), std::min(box.y0, p.y), std::max(box.x1, p.x), std::max(box.y1, p.y)};
    }
    box.Transform(matrix);
    return box;
}

void GprAppendPathData(const GPathData& path, const GMatrix* matrix, GprPathStorage& out) {
    const auto map = [matrix](GPoint p) { return matrix ? matrix->Transform(p) : p; };
    for (GPathDataIterator i(path); i.Next();) {
        switch (i.GetOpcode()) {
            case GPathOpcode::MoveTo:
                out.MoveTo(map(i.GetPoint()));
                break;
            case GPathOpcode::Rect: {
                const GRect r = i.GetRect();
                out.MoveTo(map({r.x0, r.y0}));
                out.LineTo(map({r.x1, r.y0}));
                out.LineTo(map({r.x1, r.y1}));
                out.LineTo(map({r.x0, r.y1}));
                out.Close();
                break;
            }
            case GPathOpcode::LineTo:
                out.LineTo(map(i.GetPoint()));
                break;
            case GPathOpcode::CurveTo:
                GprAppendCurve(out, map(i.GetPoint()), map(i.GetPoint2()), map(i.GetPoint3()));
                break;
            case GPathOpcode::CurveTo5:
                GprAppendCurve(out, out.CurrentPoint(), map(i.GetPoint()), map(i.GetPoint2()));
                break;
            case GPathOpcode::CurveTo6:
                GprAppendCurve(out, map(i.GetPoint()), map(i.GetPoint2()), map(i.GetPoint2()));
                break;
            case GPathOpcode::ClosePath:
                out.Close();
                break;
            case GPathOpcode::None:
                break;
        }
    }
}

void GprPathStorage::MoveTo(GPoint point) {
    if (!IsUsable(point)) return;
    start_ = Pulled(point);
    vertices_.push_back({start_, Vertex::MoveTo});
}

void GprPathStorage::LineTo(GPoint point) {
    if (!IsUsable(point)) return;
    // An outline may go on after a closepath without a moveto, from where the closed subpath began.
    if (vertices_.empty() || vertices_.back().command == Vertex::Close) MoveTo(vertices_.empty() ? point : start_);
    vertices_.push_back({Pulled(point), Vertex::LineTo});
}

void GprAppendCurve(GprPathStorage& out, GPoint control1, GPoint control2, GPoint end) {
    if (!IsUsable(control1) || !IsUsable(control2)) return out.LineTo(end);
    if (!IsUsable(end)) return;
    const GPoint start = out.CurrentPoint();
    const auto square = [](double x, double y) { return x * x + y * y; };
    const double bend = std::max(square(start.x - 2 * control1.x + control2.x, start.y - 2 * control1.y + control2.y),
                                 square(control1.x - 2 * control2.x + end.x, control1.y - 2 * control2.y + end.y));
    // Chords of n equal steps stay within 6 sqrt(bend) / 8 n^2 of the curve. Most curves of small text are one.
    if (bend <= out.mostBend_) return out.LineTo(end);
    const double wanted = std::ceil(std::sqrt(0.75 * std::sqrt(bend) * out.scale_ / kFlatness));
    const int segments = wanted < kMaxSegments ? std::max(1, static_cast<int>(wanted)) : kMaxSegments;
    for (int i = 1; i < segments; ++i) {
        const double t = static_cast<double>(i) / segments, s = 1 - t;
        const double w0 = s * s * s, w1 = 3 * s * s * t, w2 = 3 * s * t * t, w3 = t * t * t;
        out.LineTo({w0 * start.x + w1 * control1.x + w2 * control2.x + w3 * end.x,
                    w0 * start.y + w1 * control1.y + w2 * control2.y + w3 * end.y});
    }
    out.LineTo(end);
}

void GprPathStorage::Close() {
    if (vertices_.empty() || vertices_.back().command == Vertex::Close) return;
    vertices_.push_back({start_, Vertex::Close});
}

GPoint GprPathStorage::CurrentPoint() const {
    return vertices_.empty() ? GPoint{} : vertices_.back().point;
}

struct GprRasterizer::Engine {
    agg::rasterizer_scanline_aa_nogamma<agg::rasterizer_sl_clip_int_sat> scan{kCellBlocks};
    GRect edges;  // around the points that were added

    // feed(sink) hands over each point with sink.Add; it may be called several times. vertices: about how many points.
    template <class Feed>
    void Convert(const Feed& feed, double vertices, bool evenOdd, const GprPixelRect& clip, GprScanlines& out) try {
        GWorkBudget::SpendPaintedPixels(GToInt32(vertices) + 16);
        const int32_t rows = GetRowsOfABand(feed, vertices, clip);
        GprScanline writer(out);
        edges = {HUGE_VAL, HUGE_VAL, -HUGE_VAL, -HUGE_VAL};
        scan.filling_rule(evenOdd ? agg::fill_even_odd : agg::fill_non_zero);
        for (int32_t y = clip.y0; y < clip.y1; y += rows) {
            scan.reset();
            scan.clip_box(clip.x0, y, clip.x1, std::min(y + rows, clip.y1));
            feed(*this);
            if (!scan.rewind_scanlines()) continue;
            while (scan.sweep_scanline(writer)) {
            }
        }
        out.UpdateBounds(edges);
    } catch (const std::bad_alloc&) {
        // AGG frees and counts before it allocates, and would free again what it doesn't have: its cells are given up.
        std::construct_at(&scan, kCellBlocks);
        throw;
    }

    template <class Feed>
    static int32_t GetRowsOfABand(const Feed& feed, double vertices, const GprPixelRect& clip) {
        if (vertices * (clip.Width() + clip.Height()) < kCellsOfABand) return clip.Height();
        CellCounter counter(clip);
        feed(counter);
        GWorkBudget::SpendPaintedPixels(GToInt32(counter.GetCount()));
        return std::max(1, GToInt32(clip.Height() / std::max(1.0, counter.GetCount() / kCellsOfABand)));
    }

    void Add(GPoint p, bool starts) {
        starts ? scan.move_to_d(p.x, p.y) : scan.line_to_d(p.x, p.y);
        edges = {std::min(edges.x0, p.x), std::min(edges.y0, p.y), std::max(edges.x1, p.x), std::max(edges.y1, p.y)};
    }
};

GprRasterizer::GprRasterizer() : engine_(std::make_unique<Engine>()) {}
GprRasterizer::~GprRasterizer() = default;

namespace {

// The vertices are the path's own, or the same with some subpaths turned.
void FillOutline(GprRasterizer& rasterizer, const std::vector<Vertex>& vertices, const GMatrix& matrix, bool evenOdd,
                 const GprPixelRect& clip, GprScanlines& out) {
    const auto feed = [&](auto& sink) {
        for (const Vertex& vertex : vertices) {
            if (vertex.command == Vertex::Close) continue;
            const GPoint p = matrix.Transform(vertex.point);
            if (IsUsable(p)) sink.Add(p, vertex.command == Vertex::MoveTo);
        }
    };
    rasterizer.GetEngine().Convert(feed, static_cast<double>(vertices.size()), evenOdd, clip, out);
}

// False when there is more to do than a rectangle or nothing.
bool FillAtOnce(const GprPathStorage& path, const GMatrix& matrix, const GprPixelRect& clip, GprScanlines& out) {
    out.Clear();
    if (path.IsEmpty() || clip.IsEmpty() || !IsFinite(matrix)) return true;
    GRect edges;
    if (!GprIsRectangle(path.GetVertices(), matrix, edges)) return false;
    out.SetRectangle(GprIntersectEdges(edges, GprToRect(clip)));
    return true;
}

}  // namespace

void GprFillPath(GprRasterizer& rasterizer, const GprPathStorage& path, const GMatrix& matrix, bool evenOdd,
                 const GprPixelRect& clip, GprScanlines& out) {
    if (FillAtOnce(path, matrix, clip, out)) return;
    const auto& vertices = path.GetVertices();
    const std::vector<Vertex> turned =
        evenOdd ? GprTurnHoles(vertices) : GprTurnParts(vertices, kHair / GprScaleOf(matrix));
    FillOutline(rasterizer, turned.empty() ? vertices : turned, matrix, evenOdd, clip, out);
}

void GprFillGlyph(GprRasterizer& rasterizer, const GprPathStorage& outline, const GMatrix& matrix,
                  const GprPixelRect& clip, GprScanlines& out) {
    if (!FillAtOnce(outline, matrix, clip, out)) {
        FillOutline(rasterizer, outline.GetVertices(), matrix, false, clip, out);
    }
}

void GprTransformedRectangleMask(GprRasterizer& rasterizer, const GRect& rect, const GMatrix& matrix,
                                 const GprPixelRect& clip, GprScanlines& out) {
    GPathData path;
    path.AppendRect(rect);
    GprPathStorage storage;
    GprAppendPathData(path, nullptr, storage);
    GprFillPath(rasterizer, storage, matrix, false, clip, out);
}

bool GprStrokePath(GprRasterizer& rasterizer, const GprPathStorage& path, const GMatrix& matrix,
                   const GprStrokeStyle& style, const GprPixelRect& clip, GprScanlines& out) {
    out.Clear();
    const double scale = GprScaleOf(matrix);
    if (path.IsEmpty() || clip.IsEmpty() || !IsFinite(matrix) || scale == 0) return true;

    const GMatrix onDevice = matrix * GMatrix{1 / style.fineness.x, 0, 0, 1 / style.fineness.y, 0, 0};
    Pen pen = ChoosePen(style, onDevice, GprScaleOf(onDevice));
    pen.toDevice = pen.toDevice * GMatrix{style.fineness.x, 0, 0, style.fineness.y, 0, 0};
    const auto stroke = [&](auto& source, auto& sink) {
        const auto& [a, b, c, d, e, f] = pen.fromOutline;
        agg::trans_affine toPen(a, b, c, d, e, f);
        agg::conv_transform moved(source, toPen);
        agg::conv_stroke line(moved);
        line.width(pen.width);
        line.line_cap(CapOf(style.cap));
        line.line_join(JoinOf(style.join));
        line.inner_join(agg::inner_jag);  // of short lines, the others add what no line covers
        line.miter_limit(style.miterLimit);
        line.approximation_scale(kRoundness * GprScaleOf(pen.toDevice));
        line.rewind(0);
        GPoint p;
        for (uint32_t count = 1; const unsigned command = line.vertex(&p.x, &p.y); ++count) {
            // Round caps of a wide pen have a thousand vertices each, which nobody has paid for.
            if (count % kVerticesPaidAtOnce == 0) GWorkBudget::SpendPixels(kVerticesPaidAtOnce);
            p = pen.toDevice.Transform(p);
            if (agg::is_vertex(command) && IsUsable(p)) sink.Add(p, agg::is_move_to(command));
        }
    };

    const double length = LengthOf(path.GetVertices());
    double total = 0;
    std::vector<double> dashes = PrepareDashes(style, scale, total);
    const bool hasTooManyDashes = !dashes.empty() && length / total > kMaxStrokeDashes;
    if (hasTooManyDashes) dashes.clear();
    const auto feed = [&](auto& sink) {
        VertexSource source(path.GetVertices(), style.cap == GprStrokeStyle::RoundCap);
        if (dashes.empty()) return stroke(source, sink);
        agg::conv_dash dash(source);
        for (size_t i = 1; i < dashes.size(); i += 2) dash.add_dash(dashes[i - 1], dashes[i]);
        dash.dash_start(DashStart(style.dashPhase, total));
        stroke(dash, sink);
    };
    // Both sides of each line, with a corner.
    const double lines = static_cast<double>(path.GetVertices().size()) +
                         (dashes.empty() ? 0 : length / total * static_cast<double>(dashes.size()));
    rasterizer.GetEngine().Convert(feed, 4 * lines, false, clip, out);
    return !hasTooManyDashes;
}
