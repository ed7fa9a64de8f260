#include "renderer/coverage/GprRules.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <utility>

namespace {

using Vertex = GprPathStorage::Vertex;

constexpr double kRoomTaken = 0.25;
// The strokes of letters, the modules of a QR code and dashes are shorter.
constexpr double kLeastSlenderness = 10;
// Thicker ones are no neighbours of rules that matter, in pixels.
constexpr double kThickest = 1;
// Programs that draw the border of each cell draw most of them twice.
constexpr double kShareOfSame = 0.9;

}  // namespace

double GprRules::ChooseThickness(const GRect& edges, double least, std::vector<Track>& tracks, int32_t begin,
                                 int32_t end) {
    // A rule in the next row reaches into the area, and has neighbours beyond.
    constexpr int32_t kMargin = 2;
    const double thickness = edges.GetHeight();
    const double place = std::floor((edges.y0 + edges.y1) / 2) - begin + kMargin;
    if (thickness > kThickest || !(place >= 0 && place < end - begin + 2 * kMargin)) return thickness;
    if (tracks.empty()) tracks.resize(static_cast<size_t>(end - begin + 2 * kMargin));

    const auto gapTo = [&](const GRect& other) { return std::max(other.y0 - edges.y1, edges.y0 - other.y1); };
    const auto isSame = [&](const GRect& other) { return gapTo(other) < -kShareOfSame * thickness; };
    const size_t own = static_cast<size_t>(place);
    double room = HUGE_VAL;
    for (size_t i = own - (own > 0); i <= std::min(own + 1, tracks.size() - 1); ++i) {
        for (const GRect& other : {tracks[i].last, tracks[i].before}) {
            const bool isBeside = edges.x0 < other.x1 && edges.x1 > other.x0 && !isSame(other);
            if (isBeside) room = std::min(room, gapTo(other));
        }
    }
    Track& track = tracks[own];
    if (!isSame(track.last)) track.before = std::exchange(track.last, {});
    track.last = GprUniteEdges(track.last, edges);
    if (thickness >= least || edges.GetWidth() < kLeastSlenderness * thickness) return thickness;
    return std::clamp((room + thickness) * kRoomTaken, thickness, least);
}

std::optional<GprPathStorage> GprRules::Widen(const GprPathStorage& outline, const GMatrix& matrix, GPoint least) {
    std::optional<GprPathStorage> widened;
    const std::span<const Vertex> vertices(outline.GetVertices());
    const auto append = [&](std::span<const Vertex> subpaths, GPoint middle, GPoint stretch) {
        for (const auto& [point, command] : subpaths) {
            const GPoint p = matrix.Transform(point);
            const GPoint moved{middle.x + (p.x - middle.x) * stretch.x, middle.y + (p.y - middle.y) * stretch.y};
            if (command == Vertex::MoveTo) widened->MoveTo(moved);
            if (command == Vertex::LineTo) widened->LineTo(moved);
            if (command == Vertex::Close) widened->Close();
        }
    };
    for (size_t first = 0, end; first < vertices.size(); first = end) {
        end = first + 1;
        while (end < vertices.size() && vertices[end].command != Vertex::MoveTo) ++end;
        const auto subpath = vertices.subspan(first, end - first);
        GRect edges;
        GPoint stretch{1, 1};
        if (GprIsRectangle(subpath, matrix, edges) && edges.GetWidth() > 0 && edges.GetHeight() > 0) {
            if (edges.GetWidth() > edges.GetHeight()) {
                stretch.y = ChooseThickness(edges, least.y, rows_, area_.y0, area_.y1) / edges.GetHeight();
            } else {
                const GRect lying{edges.y0, edges.x0, edges.y1, edges.x1};
                stretch.x = ChooseThickness(lying, least.x, columns_, area_.x0, area_.x1) / edges.GetWidth();
            }
        }
        if (!widened && stretch == GPoint{1, 1}) continue;
        if (!widened) {
            widened.emplace();
            append(vertices.first(first), {}, {1, 1});
        }
        append(subpath, {(edges.x0 + edges.x1) / 2, (edges.y0 + edges.y1) / 2}, stretch);
    }
    return widened;
}
