#include "raster/shadings/TriangleMesh.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "raster/paths/RegionBuilder.h"

namespace GraphicsTools {

// In operations of the work budget. Triangles lie scattered in memory.
static constexpr int64_t kCostOfCut = 4;

// Whether one of the places 0.5, 1.5 and so on lies between the three, within the limits.
static bool HasCentre(double a, double b, double c, int32_t low, int32_t high) {
    const double first = std::max(std::ceil(std::min({a, b, c}) - 0.5), static_cast<double>(low));
    return first < high && first + 0.5 <= std::max({a, b, c});
}

bool MayShow(const RessBounds& clip, Point a, Point b, Point c) {
    return std::isfinite(a.x + b.x + c.x + a.y + b.y + c.y) && HasCentre(a.x, b.x, c.x, clip.x0, clip.x1) &&
           HasCentre(a.y, b.y, c.y, clip.y0, clip.y1);
}

uint32_t TriangleCollector::AddPoints(const Shading::Mesh& piece, const GMatrix& toDevice) {
    mesh.components = piece.components;
    for (const Point point : piece.points) mesh.points.push_back(toDevice.Transform(point));
    mesh.colours.insert(mesh.colours.end(), piece.colours.begin(), piece.colours.end());
    return static_cast<uint32_t>(firstPoint_);
}

void TriangleCollector::Add(uint32_t a, uint32_t b, uint32_t c) {
    if (MayShow(clip_, mesh.points[a], mesh.points[b], mesh.points[c])) corners.insert(corners.end(), {a, b, c});
}

void TriangleCollector::Compact(std::initializer_list<std::vector<uint32_t>*> needed) {
    constexpr uint32_t kUnused = UINT32_MAX;
    std::vector<uint32_t> places(mesh.points.size() - firstPoint_, kUnused);
    size_t end = firstPoint_;
    const auto visit = [&](auto&& action) {
        for (size_t i = firstCorner_; i < corners.size(); ++i) {
            if (corners[i] >= firstPoint_) action(corners[i]);
        }
        for (std::vector<uint32_t>* list : needed) {
            for (uint32_t& point : *list) {
                if (point >= firstPoint_) action(point);
            }
        }
    };
    visit([&](uint32_t point) { places[point - firstPoint_] = 0; });
    for (size_t i = 0; i < places.size(); ++i) {
        if (places[i] == kUnused) continue;
        places[i] = static_cast<uint32_t>(end);
        mesh.points[end] = mesh.points[firstPoint_ + i];
        std::copy_n(&mesh.colours[(firstPoint_ + i) * mesh.components], mesh.components,
                    &mesh.colours[end * mesh.components]);
        ++end;
    }
    visit([&](uint32_t& point) { point = places[point - firstPoint_]; });
    mesh.points.resize(end);
    mesh.colours.resize(end * mesh.components);
    firstPoint_ = end;
    firstCorner_ = corners.size();
}

bool TriangleCollector::IsFull() const {
    return mesh.points.size() >= kMaxMeshPoints;
}

TriangleMeshShadingResolver::TriangleMeshShadingResolver(Shading::Mesh mesh, std::vector<uint32_t> triangles)
    : mesh_(std::move(mesh)), corners_(std::move(triangles)) {
    triangles_.reserve(corners_.size() / 3);
    for (uint32_t i = 0; i < corners_.size() / 3; ++i) {
        const auto y = [&](size_t corner) { return mesh_.points[corners_[3 * i + corner]].y; };
        const auto [top, bottom] = std::minmax({y(0), y(1), y(2)});
        triangles_.push_back({top, bottom, i});
    }
    std::sort(triangles_.begin(), triangles_.end(),
              [](const Triangle& a, const Triangle& b) { return a.top != b.top ? a.top < b.top : a.index < b.index; });
}

void TriangleMeshShadingResolver::GoToRow(int32_t y) {
    if (y == row_) return;
    if (y < row_) {
        next_ = 0;
        active_.clear();
    }
    row_ = y;
    slices_.clear();
    cut_ = 0;

    const double centre = y + 0.5;
    const auto isBefore = [](const Triangle& a, const Triangle& b) { return a.index < b.index; };
    std::erase_if(active_, [&](const Triangle& triangle) { return triangle.bottom <= centre; });
    const auto kept = static_cast<ptrdiff_t>(active_.size());
    for (; next_ < triangles_.size() && triangles_[next_].top <= centre; ++next_) {
        if (triangles_[next_].bottom > centre) active_.push_back(triangles_[next_]);
    }
    std::sort(active_.begin() + kept, active_.end(), isBefore);
    std::inplace_merge(active_.begin(), active_.begin() + kept, active_.end(), isBefore);
    GWorkBudget::SpendOperations(static_cast<int64_t>(active_.size()) / 4);
}

const TriangleMeshShadingResolver::Slice* TriangleMeshShadingResolver::GetSlice(size_t i) {
    while (i >= slices_.size() && cut_ < active_.size()) {
        const Slice slice = CutTriangle(active_[active_.size() - ++cut_].index, row_ + 0.5);
        if (slice.first < slice.end) slices_.push_back(slice);
        GWorkBudget::SpendOperations(kCostOfCut);
    }
    return i < slices_.size() ? &slices_[i] : nullptr;
}

// The two edges that cross the row's middle bound the slice. An edge includes its upper end, so that of the triangles
// around a point only some cover the row.
TriangleMeshShadingResolver::Slice TriangleMeshShadingResolver::CutTriangle(uint32_t index, double y) const {
    Slice slice{0, 0, {}, {}, index};
    double x[2] = {};
    int found = 0;
    for (int i = 0; i < 3 && found < 2; ++i) {
        const int j = (i + 1) % 3;
        // Both triangles at an edge see it in the same direction, and cut it at the same place.
        const bool down = mesh_.points[corners_[3 * index + i]].y < mesh_.points[corners_[3 * index + j]].y;
        const int from = down ? i : j, to = down ? j : i;
        const Point a = mesh_.points[corners_[3 * index + from]], b = mesh_.points[corners_[3 * index + to]];
        if (!(a.y <= y && y < b.y)) continue;
        const double t = (y - a.y) / (b.y - a.y);
        double* shares = found == 0 ? slice.left : slice.right;
        shares[from] = 1 - t;
        shares[to] = t;
        x[found++] = a.x + (b.x - a.x) * t;
    }
    if (found < 2) return slice;
    if (x[0] > x[1]) {
        std::swap(x[0], x[1]);
        std::swap(slice.left, slice.right);
    }
    slice.first = x[0], slice.end = x[1];
    return slice;
}

void TriangleMeshShadingResolver::Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components,
                                          float* out) {
    GoToRow(y);
    covered_.assign(count, 0);
    const double start = x + 0.5, last = static_cast<double>(count);
    size_t open = count;
    for (size_t i = 0; open > 0; ++i) {
        const Slice* slice = GetSlice(i);
        if (!slice) break;
        const double first = std::ceil((slice->first - start) / pitch), end = std::ceil((slice->end - start) / pitch);
        if (!(end > 0 && first < last && first < end)) continue;
        const size_t from = static_cast<size_t>(std::max(first, 0.0)), to = static_cast<size_t>(std::min(end, last));
        GWorkBudget::SpendPixels(static_cast<int64_t>(to - from));
        for (size_t k = from; k < to; ++k) {
            if (covered_[k]) continue;
            covered_[k] = 1;
            --open;
            AddColour(*slice, start + static_cast<double>(k) * pitch, components, out + k * components);
        }
    }
    if (open > 0) FillGaps(count, components, out);
}

bool TriangleMeshShadingResolver::ConvertColours(const ColourConverter& converter) {
    std::vector<float> colours = mesh_.colours;
    converter(colours);
    if (colours.size() % mesh_.points.size() != 0) throw Exception("Mesh colours don't fit their points");
    mesh_.components = colours.size() / mesh_.points.size();
    mesh_.colours = std::move(colours);
    return true;
}

void TriangleMeshShadingResolver::AddColour(const Slice& slice, double x, size_t components, float* out) const {
    const double t = (x - slice.first) / (slice.end - slice.first);
    std::fill_n(out, components, 0.0f);
    for (int i = 0; i < 3; ++i) {
        const float share = static_cast<float>(slice.left[i] + (slice.right[i] - slice.left[i]) * t);
        const float* colour = &mesh_.colours[corners_[3 * slice.index + i] * components];
        for (size_t j = 0; j < components; ++j) out[j] += share * colour[j];
    }
}

void TriangleMeshShadingResolver::FillGaps(size_t count, size_t components, float* out) const {
    const auto next = [&](size_t from, uint8_t state) {
        return static_cast<size_t>(std::find(covered_.begin() + static_cast<ptrdiff_t>(from),
                                             covered_.begin() + static_cast<ptrdiff_t>(count), state) -
                                   covered_.begin());
    };
    for (size_t gap = next(0, 0), end; gap < count; gap = next(end, 0)) {
        end = next(gap, 1);
        const float* before = gap > 0 ? out + (gap - 1) * components : nullptr;
        const float* after = end < count ? out + end * components : nullptr;
        for (size_t k = gap; k < end; ++k) {
            const float t = !before  ? 1
                            : !after ? 0
                                     : static_cast<float>(k - gap + 1) / static_cast<float>(end - gap + 1);
            for (size_t j = 0; j < components; ++j) {
                out[k * components + j] = (t < 1 ? before[j] * (1 - t) : 0) + (t > 0 && after ? after[j] * t : 0);
            }
        }
    }
}

RessPtr TriangleMeshShadingResolver::GetRegion(const RessBounds& clip) {
    RegionBuilder region;
    const size_t width = static_cast<size_t>(clip.x1 - clip.x0);
    for (int32_t y = clip.y0; y < clip.y1; ++y) {
        GoToRow(y);
        covered_.assign(width, 0);
        size_t open = width;
        for (size_t i = 0; open > 0; ++i) {
            const Slice* slice = GetSlice(i);
            if (!slice) break;
            const double first = std::max(std::ceil(slice->first - 0.5) - clip.x0, 0.0);
            const double end = std::min(std::ceil(slice->end - 0.5) - clip.x0, static_cast<double>(width));
            if (!(first < end)) continue;
            const auto from = covered_.begin() + static_cast<ptrdiff_t>(first);
            const auto to = covered_.begin() + static_cast<ptrdiff_t>(end);
            open -= static_cast<size_t>(std::count(from, to, 0));
            std::fill(from, to, uint8_t{1});
        }
        for (auto from = covered_.begin(); (from = std::find(from, covered_.end(), 1)) != covered_.end();) {
            const auto to = std::find(from, covered_.end(), 0);
            region.GetSpans().push_back({clip.x0 + static_cast<int32_t>(from - covered_.begin()),
                                         clip.x0 + static_cast<int32_t>(to - covered_.begin())});
            from = to;
        }
        region.FinishBand(y, y + 1);
    }
    RessPtr result = region.Take();
    if (result) result->CloseGaps();
    return result;
}

}  // namespace GraphicsTools
