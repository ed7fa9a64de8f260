#include "renderer/coverage/GprNesting.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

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

// Where the outline of a subpath crosses one of the rows on which it is held against another.
struct Crossing {
    int32_t row;
    double x;
    bool isSecond;
    int32_t turn;
};

void AppendCrossings(const Subpath& subpath, const GRect& box, int32_t rows, bool isSecond,
                     std::vector<Crossing>& crossings) {
    const double perUnit = rows / box.GetHeight();
    const auto rowsAbove = [&](double y) { return std::clamp(std::round((y - box.y0) * perUnit), 0.0, rows * 1.0); };
    GPoint a = subpath.vertices.back().point;
    double above = rowsAbove(a.y);
    for (const auto& [b, command] : subpath.vertices) {
        const double next = rowsAbove(b.y);
        for (double row = std::min(above, next); row < std::max(above, next); ++row) {
            const double y = box.y0 + (row + 0.5) / perUnit;
            crossings.push_back({static_cast<int32_t>(row), std::lerp(a.x, b.x, (y - a.y) / (b.y - a.y)), isSecond,
                                 above < next ? 1 : -1});
        }
        a = b, above = next;
    }
}

// Whether two subpaths have more in common than a hair along their edges: those that are meant to be the same were
// rounded. The list is working memory.
bool Overlap(const Subpath& a, const Subpath& b, double hair, std::vector<Crossing>& crossings) {
    const GRect box{std::max(a.box.x0, b.box.x0), std::max(a.box.y0, b.box.y0), std::min(a.box.x1, b.box.x1),
                    std::min(a.box.y1, b.box.y1)};
    if (!(box.GetWidth() > hair && box.GetHeight() > hair)) return false;
    GWorkBudget::SpendPixels(static_cast<int64_t>(a.vertices.size() + b.vertices.size()));
    // One row finds nearly every hole.
    for (const int32_t rows : {1, 16}) {
        crossings.clear();
        AppendCrossings(a, box, rows, false, crossings);
        AppendCrossings(b, box, rows, true, crossings);
        std::ranges::sort(crossings, {}, [](const Crossing& c) { return std::pair(c.row, c.x); });
        double common = 0, last = 0;
        int32_t windings[2] = {};
        for (const Crossing& crossing : crossings) {
            if (windings[0] && windings[1]) common += crossing.x - last;
            windings[crossing.isSecond] += crossing.turn;
            last = crossing.x;
        }
        if (common * box.GetHeight() / rows > hair * (box.GetWidth() + box.GetHeight())) return true;
    }
    return false;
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

void Turn(const Subpath& subpath, const std::vector<Vertex>& outline, std::vector<Vertex>& turned) {
    if (turned.empty()) turned = outline;
    const std::span copy(&turned[static_cast<size_t>(subpath.vertices.data() - outline.data())],
                         subpath.vertices.size());
    std::ranges::reverse(copy.subspan(1));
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
        Turn(*subpath, outline, turned);
    }
    return turned;
}

std::vector<Vertex> GprTurnParts(const std::vector<Vertex>& outline, double hair) {
    const ptrdiff_t count = std::ranges::count_if(outline, IsMove);
    if (count < 2 || count > kMostSubpaths) return {};
    const std::vector<Subpath> subpaths = GetLargestFirst(outline);
    const auto runsBack = [&](const Subpath& subpath) { return subpath.area * subpaths[0].area < 0; };
    if (std::ranges::none_of(subpaths, runsBack)) return {};

    // For each subpath the largest of its part.
    std::vector<size_t> heads(subpaths.size());
    std::vector<Crossing> crossings;
    for (size_t i = 0; i < subpaths.size(); ++i) {
        heads[i] = i;
        for (size_t j = 0; j < i; ++j) {
            if (heads[i] == heads[j] || !Overlap(subpaths[j], subpaths[i], hair, crossings)) continue;
            const auto [head, joined] = std::minmax(heads[i], heads[j]);
            std::replace(heads.begin(), heads.begin() + static_cast<ptrdiff_t>(i) + 1, joined, head);
        }
    }
    std::vector<Vertex> turned;
    for (size_t i = 0; i < subpaths.size(); ++i) {
        if (runsBack(subpaths[heads[i]])) Turn(subpaths[i], outline, turned);
    }
    return turned;
}
