// The points of mesh shadings become triangles in device space.

#include <algorithm>
#include <cmath>
#include <utility>

#include "raster/shadings/PatchMesh.h"
#include "raster/shadings/TriangleMesh.h"

namespace GraphicsTools {

namespace {

// Files may leave anything in the upper bits.
constexpr uint8_t kFlagBits = 3;

}  // namespace

// What a mesh spans in its own space, and of the numbers for its colours.
struct Shading::MeshExtent {
    void Add(const Mesh& piece) {
        for (const Point p : piece.points) {
            x0 = std::min(x0, p.x), x1 = std::max(x1, p.x);
            y0 = std::min(y0, p.y), y1 = std::max(y1, p.y);
        }
        for (const float colour : piece.colours) low = std::min(low, colour), high = std::max(high, colour);
    }

    double x0 = HUGE_VAL, y0 = HUGE_VAL, x1 = -HUGE_VAL, y1 = -HUGE_VAL;
    float low = HUGE_VALF, high = -HUGE_VALF;
};

// As if the part of the interval that the mesh uses ran from one corner of it to the other.
void Shading::SetLength(const MeshExtent& extent) {
    if (!table_ || !(extent.high > extent.low)) return;
    SetLength(std::hypot(extent.x1 - extent.x0, extent.y1 - extent.y0) * GetColourWidth(0) /
              (extent.high - extent.low));
}

RessPtr Shading::SetTriangles(Mesh mesh, std::vector<uint32_t> triangles) {
    if (triangles.empty()) return nullptr;
    auto resolver = std::make_unique<TriangleMeshShadingResolver>(std::move(mesh), std::move(triangles));
    RessPtr region = resolver->GetRegion(clip_);
    resolver_ = std::move(resolver);
    return region;
}

RessPtr Shading::SetFreeFormMesh(MeshSourcePtr source) {
    TriangleCollector triangles(clip_);
    MeshExtent extent;
    std::vector<uint32_t> last, next;  // the corners of a triangle, and of one that isn't complete
    for (Mesh piece; !(piece = source->ReadPiece()).points.empty();) {
        if ((isMeshCutShort_ = triangles.IsFull())) break;
        extent.Add(piece);
        uint32_t point = triangles.AddPoints(piece, matrix_);
        for (size_t i = 0; i < piece.points.size(); ++i, ++point) {
            const uint8_t flag = piece.flags[i] & kFlagBits;
            if (flag == 0 || !next.empty()) {
                next.push_back(point);
                if (next.size() < 3) continue;
                last = std::exchange(next, {});
            } else if (last.empty()) {
                continue;  // there is nothing to go on from
            } else {
                last = {flag == 1 ? last[1] : last[0], last[2], point};
            }
            triangles.Add(last[0], last[1], last[2]);
        }
        triangles.Compact({&last, &next});
    }
    SetLength(extent);
    return SetTriangles(std::move(triangles.mesh), std::move(triangles.corners));
}

RessPtr Shading::SetLatticeMesh(MeshSourcePtr source, int32_t verticesPerRow) {
    if (verticesPerRow < 2) return nullptr;
    const size_t columns = static_cast<size_t>(verticesPerRow);
    TriangleCollector triangles(clip_);
    MeshExtent extent;
    std::vector<uint32_t> above, row;
    for (Mesh piece; !(piece = source->ReadPiece()).points.empty();) {
        if ((isMeshCutShort_ = triangles.IsFull())) break;
        extent.Add(piece);
        uint32_t point = triangles.AddPoints(piece, matrix_);
        for (size_t i = 0; i < piece.points.size(); ++i) {
            row.push_back(point++);
            if (row.size() < columns) continue;
            for (size_t j = 0; j + 1 < above.size(); ++j) {
                triangles.Add(above[j], row[j], above[j + 1]);
                triangles.Add(row[j + 1], row[j], above[j + 1]);
            }
            above = std::exchange(row, {});
        }
        triangles.Compact({&above, &row});
    }
    SetLength(extent);
    return SetTriangles(std::move(triangles.mesh), std::move(triangles.corners));
}

RessPtr Shading::SetPatchMesh(MeshSource& source, size_t pointsPerPatch) {
    std::vector<float> widths;
    for (size_t j = 0; j < (table_ ? 1 : ranges_.size()); ++j) widths.push_back(GetColourWidth(j));
    PatchMesher mesher(clip_, std::move(widths));
    MeshExtent extent;
    do {
        source.Restart();
        AddPatches(source, pointsPerPatch, mesher, extent);
    } while (mesher.BeginAgainIfFull());
    isMeshCutShort_ = mesher.IsCutShort();
    SetLength(extent);
    return SetTriangles(std::move(mesher.GetMesh()), std::move(mesher.GetTriangles()));
}

void Shading::AddPatches(MeshSource& source, size_t pointsPerPatch, PatchMesher& mesher, MeshExtent& extent) const {
    // Around the edge from the first corner, then inwards.
    static constexpr int kPlaces[] = {0, 1, 2, 3, 7, 11, 15, 14, 13, 12, 8, 4, 5, 6, 10, 9};
    static constexpr int kSharedPlaces[][4] = {{3, 7, 11, 15}, {15, 14, 13, 12}, {12, 8, 4, 0}};

    PatchMesher::Patch patch, previous;
    for (Mesh piece; !(piece = source.ReadPiece()).points.empty();) {
        extent.Add(piece);
        const size_t components = piece.components;
        patch.colours.resize(4 * components);
        size_t point = 0, colour = 0;
        for (uint8_t flag : piece.flags) {
            flag &= kFlagBits;
            const size_t shared = flag ? 4 : 0, sharedColours = flag ? 2 : 0;
            const bool isLost = flag != 0 && previous.colours.empty();
            if (flag != 0 && !isLost) {
                for (int k = 0; k < 4; ++k) patch.shape.points[k] = previous.shape.points[kSharedPlaces[flag - 1][k]];
                for (size_t k = 0; k < 2; ++k) {
                    std::copy_n(&previous.colours[(flag + k) % 4 * components], components,
                                &patch.colours[k * components]);
                }
            }
            for (size_t k = shared; k < pointsPerPatch; ++k) {
                patch.shape.points[kPlaces[k]] = matrix_.Transform(piece.points[point++]);
            }
            for (size_t k = sharedColours * components; k < 4 * components; ++k) {
                patch.colours[k] = piece.colours[colour++];
            }
            if (isLost) continue;  // there is nothing to go on from
            if (pointsPerPatch == 12) patch.shape.SetCoonsInterior();
            if (!mesher.Add(patch)) return;
            previous = patch;
        }
    }
}

}  // namespace GraphicsTools
