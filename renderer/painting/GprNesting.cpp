#include "renderer/painting/GprNesting.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "foundation/GGuards.h"

namespace {

using Vertex = GprPathStorage::Vertex;

// Each is held against all others.
constexpr ptrdiff_t kMostSubpaths = 64;

struct Subpath {
    std::span<const Vertex> vertices;  // without a closing one
    GRect box;
    double area = 0;  // twice, and signed
};

bool IsMove(const Vertex& vertex) {
    return vertex.command == Vertex::MoveTo;
}

Subpath Measure(std::span<const Vertex> vertices) {
    if (vertices.back().command == Vertex::Close) vertices = vertices.first(vertices.size() - 1);
    GPoint a = vertices.back().point;
    Subpath subpath{vertices, {a.x, a.y, a.x, a.y}};
    GRect& box = subpath.box;
    for (const auto& [b, command] : vertices) {
        box = {std::min(box.x0, b.x), std::min(box.y0, b.y), std::max(box.x1, b.x), std::max(box.y1, b.y)};
        subpath.area += (a.x + b.x) * (b.y - a.y);
        a = b;
    }
    return subpath;
}

std::vector<Subpath> GetLargestFirst(const std::vector<Vertex>& outline) {
    std::vector<Subpath> subpaths;
    for (auto first = outline.begin(); first != outline.end();) {
        const auto end = std::find_if(first + 1, outline.end(), IsMove);
        subpaths.push_back(Measure({first, end}));
        first = end;
    }
    std::ranges::stable_sort(subpaths, std::greater(), [](const Subpath& subpath) { return std::abs(subpath.area); });
    return subpaths;
}

bool Surrounds(const Subpath& outer, const Subpath& inner) {
    const GRect& box = inner.box;
    if (box.x0 < outer.box.x0 || box.y0 < outer.box.y0 || box.x1 > outer.box.x1 || box.y1 > outer.box.y1) return false;
    GWorkBudget::SpendPixels(static_cast<int64_t>(outer.vertices.size()));
    // A hair off the first corner, which may lie on the other's edge.
    GPoint p = inner.vertices[0].point;
    p = {std::lerp(p.x, (box.x0 + box.x1) / 2, 1e-4), std::lerp(p.y, (box.y0 + box.y1) / 2, 1e-4)};
    bool inside = false;
    GPoint a = outer.vertices.back().point;
    for (const auto& [b, command] : outer.vertices) {
        if ((a.y > p.y) != (b.y > p.y) && p.x < a.x + (b.x - a.x) * (p.y - a.y) / (b.y - a.y)) inside = !inside;
        a = b;
    }
    return inside;
}

}  // namespace

std::vector<Vertex> GprTurnHoles(const std::vector<Vertex>& outline) {
    const ptrdiff_t count = std::ranges::count_if(outline, IsMove);
    if (count < 2 || count > kMostSubpaths) return {};
    const std::vector<Subpath> subpaths = GetLargestFirst(outline);
    std::vector<Vertex> turned;
    for (auto subpath = subpaths.begin(); subpath != subpaths.end(); ++subpath) {
        const auto surrounds = [&](const Subpath& other) { return Surrounds(other, *subpath); };
        const bool isHole = std::count_if(subpaths.begin(), subpath, surrounds) % 2;
        if (isHole != (subpath->area * subpaths[0].area > 0)) continue;
        if (turned.empty()) turned = outline;
        const std::span copy(&turned[static_cast<size_t>(subpath->vertices.data() - outline.data())],
                             subpath->vertices.size());
        std::ranges::reverse(copy.subspan(1));
    }
    return turned;
}
