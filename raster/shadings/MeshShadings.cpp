// The points of mesh shadings become triangles in device space.

#include <algorithm>
#include <cmath>

#include "raster/shadings/PatchMesh.h"
#include "raster/shadings/TriangleMesh.h"

namespace GraphicsTools {

namespace {

// Files may leave anything in the upper bits.
constexpr uint8_t kFlagBits = 3;

}  // namespace

bool Shading::MayShow(std::initializer_list<Point> corners) const {
    const auto [left, right] = std::minmax(corners, [](Point a, Point b) { return a.x < b.x; });
    const auto [top, bottom] = std::minmax(corners, [](Point a, Point b) { return a.y < b.y; });
    return right.x > clip_.x0 && left.x < clip_.x1 && bottom.y > clip_.y0 && top.y < clip_.y1 &&
           std::all_of(corners.begin(), corners.end(),
                       [](Point p) { return std::isfinite(p.x) && std::isfinite(p.y); });
}

RessPtr Shading::SetTriangles(Mesh mesh, const std::vector<uint32_t>& triangles) {
    std::vector<uint32_t> visible;
    for (size_t i = 0; i + 2 < triangles.size(); i += 3) {
        const uint32_t* corner = &triangles[i];
        if (!MayShow({mesh.points[corner[0]], mesh.points[corner[1]], mesh.points[corner[2]]})) continue;
        visible.insert(visible.end(), corner, corner + 3);
    }
    if (visible.empty()) return nullptr;
    auto resolver = std::make_unique<TriangleMeshShadingResolver>(std::move(mesh), std::move(visible));
    RessPtr region = resolver->GetRegion(clip_);
    resolver_ = std::move(resolver);
    return region;
}

RessPtr Shading::SetFreeFormMesh(Mesh mesh) {
    SetLength(mesh);
    for (Point& point : mesh.points) point = matrix_.Transform(point);
    std::vector<uint32_t> triangles;
    uint32_t a = 0, b = 0, c = 0;
    const uint32_t count = static_cast<uint32_t>(std::min(mesh.points.size(), mesh.flags.size()));
    for (uint32_t i = 0; i < count; ++i) {
        const uint8_t flag = mesh.flags[i] & kFlagBits;
        if (flag == 0) {
            if (i + 2 >= count) break;
            a = i, b = i + 1, c = i + 2;
            i += 2;
        } else if (triangles.empty()) {
            continue;  // there is nothing to go on from
        } else {
            if (flag == 1) a = b;
            b = c;
            c = i;
        }
        triangles.insert(triangles.end(), {a, b, c});
    }
    return SetTriangles(std::move(mesh), triangles);
}

RessPtr Shading::SetLatticeMesh(Mesh mesh, int32_t verticesPerRow) {
    if (verticesPerRow < 2) return nullptr;
    SetLength(mesh);
    for (Point& point : mesh.points) point = matrix_.Transform(point);
    const uint32_t columns = static_cast<uint32_t>(verticesPerRow);
    std::vector<uint32_t> triangles;
    for (uint32_t row = 0; (row + 2) * uint64_t{columns} <= mesh.points.size(); ++row) {
        for (uint32_t here = row * columns; here + 1 < (row + 1) * columns; ++here) {
            const uint32_t below = here + columns;
            triangles.insert(triangles.end(), {here, below, here + 1, below + 1, below, here + 1});
        }
    }
    return SetTriangles(std::move(mesh), triangles);
}

RessPtr Shading::SetPatchMesh(Mesh mesh, size_t pointsPerPatch) {
    SetLength(mesh);
    std::vector<float> widths;
    for (size_t j = 0; j < mesh.components; ++j) widths.push_back(GetColourWidth(j));
    PatchMesher mesher(clip_, std::move(widths));
    do {
        AddPatches(mesh, pointsPerPatch, mesher);
    } while (mesher.BeginAgainIfFull());
    return SetTriangles(std::move(mesher.GetMesh()), mesher.GetTriangles());
}

void Shading::AddPatches(const Mesh& mesh, size_t pointsPerPatch, PatchMesher& mesher) const {
    // Around the edge from the first corner, then inwards.
    static constexpr int kPlaces[] = {0, 1, 2, 3, 7, 11, 15, 14, 13, 12, 8, 4, 5, 6, 10, 9};
    static constexpr int kSharedPlaces[][4] = {{3, 7, 11, 15}, {15, 14, 13, 12}, {12, 8, 4, 0}};

    const size_t components = mesh.components;
    PatchMesher::Patch patch{{}, std::vector<float>(4 * components)}, previous;
    size_t point = 0, colour = 0;
    for (size_t i = 0; i < mesh.flags.size(); ++i) {
        const uint8_t flag = mesh.flags[i] & kFlagBits;
        const size_t shared = flag ? 4 : 0, sharedColours = flag ? 2 : 0;
        if (point + pointsPerPatch - shared > mesh.points.size() ||
            colour + (4 - sharedColours) * components > mesh.colours.size()) {
            break;
        }
        const bool isLost = flag != 0 && previous.colours.empty();
        if (flag != 0 && !isLost) {
            for (int k = 0; k < 4; ++k) patch.shape.points[k] = previous.shape.points[kSharedPlaces[flag - 1][k]];
            for (size_t k = 0; k < 2; ++k) {
                std::copy_n(&previous.colours[(flag + k) % 4 * components], components, &patch.colours[k * components]);
            }
        }
        for (size_t k = shared; k < pointsPerPatch; ++k) {
            patch.shape.points[kPlaces[k]] = matrix_.Transform(mesh.points[point++]);
        }
        for (size_t k = sharedColours * components; k < 4 * components; ++k) patch.colours[k] = mesh.colours[colour++];
        if (isLost) continue;  // there is nothing to go on from
        if (pointsPerPatch == 12) patch.shape.SetCoonsInterior();
        mesher.Add(patch);
        previous = patch;
    }
}

}  // namespace GraphicsTools
