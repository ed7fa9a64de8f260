#include "raster/TriangleMesh.h"

#include <algorithm>
#include <cmath>

#include "foundation/GGuards.h"
#include "raster/RegionBuilder.h"

namespace GraphicsTools {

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
    const double centre = y + 0.5;
    for (; next_ < triangles_.size() && triangles_[next_].top <= centre; ++next_) {
        active_.push_back(static_cast<uint32_t>(next_));
    }
    std::erase_if(active_, [&](uint32_t i) { return triangles_[i].bottom <= centre; });
    GWorkBudget::SpendOperations(static_cast<int64_t>(active_.size()));

    slices_.clear();
    for (const uint32_t i : active_) {
        const Slice slice = CutTriangle(triangles_[i].index, centre);
        if (slice.first < slice.end) slices_.push_back(slice);
    }
    std::sort(slices_.begin(), slices_.end(), [](const Slice& a, const Slice& b) { return a.index < b.index; });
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
    // From the last one down, so that what is hidden costs nothing.
    for (auto slice = slices_.rbegin(); slice != slices_.rend() && open > 0; ++slice) {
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
    std::vector<RessSpan> spans;
    for (int32_t y = clip.y0; y < clip.y1; ++y) {
        GoToRow(y);
        spans.clear();
        for (const Slice& slice : slices_) {
            const double first = std::max<double>(std::ceil(slice.first - 0.5), clip.x0);
            const double end = std::min<double>(std::ceil(slice.end - 0.5), clip.x1);
            if (first < end) spans.push_back({static_cast<int32_t>(first), static_cast<int32_t>(end)});
        }
        std::sort(spans.begin(), spans.end(), [](const RessSpan& a, const RessSpan& b) { return a.x0 < b.x0; });
        const size_t before = region.GetSpans().size();
        for (const RessSpan& span : spans) {
            auto& joined = region.GetSpans();
            if (joined.size() > before && span.x0 <= joined.back().x1) {
                joined.back().x1 = std::max(joined.back().x1, span.x1);
            } else {
                joined.push_back(span);
            }
        }
        region.FinishBand(y, y + 1);
    }
    RessPtr result = region.Take();
    if (result) result->CloseGaps();
    return result;
}

}  // namespace GraphicsTools
