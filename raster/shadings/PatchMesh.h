#pragma once

#include "raster/shadings/Shading.h"

namespace GraphicsTools {

// Turns patches into triangles that are fine enough for their curves and colours.
//
// A patch becomes a grid of cells with two triangles each. One that would need too fine a grid is quartered first, and
// quarters that lie outside the picture are left out: of a patch that was magnified a thousand times, only what is
// seen costs anything. Where all grids together have more than kMaxFineMeshPoints, the patches are added again and get
// coarser ones, at last a single cell each.
class PatchMesher {
  public:
    // Where a colour stands: corners in the order (0, 0), (1, 0), (1, 1) and (0, 1) of (u, v).
    struct Patch {
        TensorPatch shape;
        std::vector<float> colours;
    };

    // widths: the range of each colour number.
    PatchMesher(const RessBounds& clip, std::vector<float> widths);

    // False when there is no room for more.
    bool Add(const Patch& patch);
    // After the last patch. True when there was no room for all: the mesh is empty again, and will be coarser.
    bool BeginAgainIfFull();

    // Even with single cells there was no room for all.
    bool IsCutShort() const { return IsFull(); }

    Shading::Mesh& GetMesh() { return mesh_; }
    std::vector<uint32_t>& GetTriangles() { return triangles_; }

  private:
    bool IsFull() const;
    void AddPart(const Patch& patch, int32_t depth);
    bool IsVisible(const TensorPatch& shape) const;
    int32_t GetColourDepth(const Patch& patch) const;
    void Quarter(const Patch& patch, int32_t depth);
    void AddGrid(const Patch& patch, int32_t uDepth, int32_t vDepth);
    void AddColour(const std::vector<float>& corners, double u, double v, std::vector<float>& out) const;

    const RessBounds clip_;
    const std::vector<float> widths_;
    int32_t coarseness_ = 0;  // about how often all grids are halved
    Shading::Mesh mesh_;
    std::vector<uint32_t> triangles_;
};

}  // namespace GraphicsTools
