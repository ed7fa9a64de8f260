#include "raster/shadings/PatchMesh.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "raster/shadings/TriangleMesh.h"

namespace GraphicsTools {

namespace {

constexpr double kFlatness = 0.5;   // pixels
constexpr int32_t kFinestGrid = 5;  // 32 x 32 cells
constexpr int32_t kMostQuarterings = 24;
constexpr int32_t kCoarsest = 6;
// What a triangle may differ from the evenly blended colours of its cell, of the colours' range.
constexpr float kColourError = 0.01f;

// How often a curve must be halved until its parts are straight.
int32_t CurveDepth(const CubicBezier& curve, double flatness, int32_t depth = 0) {
    const auto isOff = [flatness](Point a, Point b) { return std::hypot(a.x - b.x, a.y - b.y) > flatness; };
    const LineSegment chord{curve.p0.x, curve.p0.y, curve.p3.x, curve.p3.y};
    const bool firstIsOff = isOff(curve.PointAt(1.0 / 3), chord.PointAt(1.0 / 3));
    const bool secondIsOff = isOff(curve.PointAt(2.0 / 3), chord.PointAt(2.0 / 3));
    if (!firstIsOff && !secondIsOff) return depth + isOff(curve.Midpoint(), chord.PointAt(0.5));
    if (depth > kFinestGrid) return depth;
    CubicBezier halves[2];
    curve.SplitHalf(halves[0], halves[1]);
    const int32_t first = firstIsOff ? CurveDepth(halves[0], flatness, depth + 1) : depth;
    return std::max(first, secondIsOff ? CurveDepth(halves[1], flatness, depth + 1) : depth);
}

CubicBezier Row(const TensorPatch& shape, int i) {
    return {shape.points[4 * i], shape.points[4 * i + 1], shape.points[4 * i + 2], shape.points[4 * i + 3]};
}
CubicBezier Column(const TensorPatch& shape, int i) {
    return {shape.points[i], shape.points[4 + i], shape.points[8 + i], shape.points[12 + i]};
}

GRect BoxOf(const TensorPatch& shape) {
    GRect box{shape.points[0].x, shape.points[0].y, shape.points[0].x, shape.points[0].y};
    for (const Point p : shape.points) {
        box = {std::min(box.x0, p.x), std::min(box.y0, p.y), std::max(box.x1, p.x), std::max(box.y1, p.y)};
    }
    return box;
}

// The part of a patch between two pairs of parameters.
TensorPatch SubPatch(const TensorPatch& shape, double u0, double u1, double v0, double v1) {
    TensorPatch narrow, result;
    for (int i = 0; i < 4; ++i) {
        const CubicBezier part = Row(shape, i).SubCurve(u0, u1);
        for (int j = 0; const Point p : {part.p0, part.p1, part.p2, part.p3}) narrow.points[4 * i + j++] = p;
    }
    for (int i = 0; i < 4; ++i) {
        const CubicBezier part = Column(narrow, i).SubCurve(v0, v1);
        for (int j = 0; const Point p : {part.p0, part.p1, part.p2, part.p3}) result.points[4 * j++ + i] = p;
    }
    return result;
}

}  // namespace

PatchMesher::PatchMesher(const RessBounds& clip, std::vector<float> widths) : clip_(clip), widths_(std::move(widths)) {
    mesh_.components = widths_.size();
}

// All control points count: an edge can reach into the picture when no corner does.
bool PatchMesher::IsVisible(const TensorPatch& shape) const {
    for (const Point p : shape.points) {
        if (!std::isfinite(p.x) || !std::isfinite(p.y)) return false;
    }
    const GRect box = BoxOf(shape);
    return box.x0 < clip_.x1 && clip_.x0 < box.x1 && box.y0 < clip_.y1 && clip_.y0 < box.y1;
}

bool PatchMesher::IsFull() const {
    return static_cast<int64_t>(mesh_.points.size()) > (coarseness_ < kCoarsest ? kMaxFineMeshPoints : kMaxMeshPoints);
}

bool PatchMesher::BeginAgainIfFull() {
    if (!IsFull() || coarseness_ == kCoarsest) return false;
    ++coarseness_;
    mesh_.points.clear();
    mesh_.colours.clear();
    triangles_.clear();
    return true;
}

bool PatchMesher::Add(const Patch& patch) {
    AddPart(patch, 0);
    return !IsFull();
}

void PatchMesher::AddPart(const Patch& patch, int32_t depth) {
    if (!IsVisible(patch.shape) || IsFull()) return;
    GWorkBudget::SpendOperations();
    if (coarseness_ == kCoarsest) return AddGrid(patch, 0, 0);
    // Half as many chords stray four times as far.
    const double flatness = std::ldexp(kFlatness, 2 * coarseness_);
    int32_t uDepth = std::max(GetColourDepth(patch) - coarseness_, 0), vDepth = uDepth;
    for (int i = 0; i < 4; ++i) {
        uDepth = std::max(uDepth, CurveDepth(Row(patch.shape, i), flatness));
        vDepth = std::max(vDepth, CurveDepth(Column(patch.shape, i), flatness));
    }
    if (std::max(uDepth, vDepth) > kFinestGrid && depth < kMostQuarterings) return Quarter(patch, depth + 1);
    AddGrid(patch, std::min(uDepth, kFinestGrid), std::min(vDepth, kFinestGrid));
}

void PatchMesher::Quarter(const Patch& patch, int32_t depth) {
    for (const double v : {0.0, 0.5}) {
        for (const double u : {0.0, 0.5}) {
            Patch part{SubPatch(patch.shape, u, u + 0.5, v, v + 0.5), {}};
            AddColour(patch.colours, u, v, part.colours);
            AddColour(patch.colours, u + 0.5, v, part.colours);
            AddColour(patch.colours, u + 0.5, v + 0.5, part.colours);
            AddColour(patch.colours, u, v + 0.5, part.colours);
            AddPart(part, depth);
        }
    }
}

// Two triangles can't bend: what they are off in the middle of a cell shrinks to a quarter with every halving. Cells of
// a few pixels are fine enough for any colours.
int32_t PatchMesher::GetColourDepth(const Patch& patch) const {
    const size_t n = widths_.size();
    float error = 0;
    for (size_t j = 0; j < n; ++j) {
        const float* c = patch.colours.data() + j;
        error = std::max(error, std::abs(c[0] - c[n] + c[2 * n] - c[3 * n]) / 4 / widths_[j]);
    }
    const GRect box = BoxOf(patch.shape);
    double side = std::max(box.GetWidth(), box.GetHeight());
    int32_t depth = 0;
    for (; error > kColourError && side > 8 && depth < 3; error /= 4, side /= 2) ++depth;
    return depth;
}

void PatchMesher::AddColour(const std::vector<float>& corners, double u, double v, std::vector<float>& out) const {
    const size_t n = widths_.size();
    const float shares[] = {static_cast<float>((1 - u) * (1 - v)), static_cast<float>(u * (1 - v)),
                            static_cast<float>(u * v), static_cast<float>((1 - u) * v)};
    for (size_t j = 0; j < n; ++j) {
        out.push_back(shares[0] * corners[j] + shares[1] * corners[n + j] + shares[2] * corners[2 * n + j] +
                      shares[3] * corners[3 * n + j]);
    }
}

void PatchMesher::AddGrid(const Patch& patch, int32_t uDepth, int32_t vDepth) {
    const uint32_t columns = 1u << uDepth, rows = 1u << vDepth, first = static_cast<uint32_t>(mesh_.points.size());
    for (uint32_t i = 0; i <= rows; ++i) {
        for (uint32_t j = 0; j <= columns; ++j) {
            const double u = static_cast<double>(j) / columns, v = static_cast<double>(i) / rows;
            mesh_.points.push_back(patch.shape.PointAt(u, v));
            AddColour(patch.colours, u, v, mesh_.colours);
        }
    }
    const size_t before = triangles_.size();
    const auto addTriangle = [&](uint32_t a, uint32_t b, uint32_t c) {
        const std::vector<Point>& points = mesh_.points;
        if (MayShow(clip_, points[a], points[b], points[c])) triangles_.insert(triangles_.end(), {a, b, c});
    };
    for (uint32_t i = 0; i < rows; ++i) {
        for (uint32_t j = 0; j < columns; ++j) {
            const uint32_t here = first + i * (columns + 1) + j, below = here + columns + 1;
            addTriangle(here, below, here + 1);
            addTriangle(below + 1, below, here + 1);
        }
    }
    if (triangles_.size() > before) return;
    mesh_.points.resize(first);
    mesh_.colours.resize(first * widths_.size());
}

}  // namespace GraphicsTools
