#pragma once

#include "raster/shadings/Shading.h"

namespace GraphicsTools {

// Triangles whose colours run evenly between their corners, in device space. Where they overlap, the last one shows.
//
// Rows are asked for from top to bottom as a rule. The triangles that reach the row at hand are kept from one row to
// the next, so that each is touched only while it is in reach; going back up begins anew.
class TriangleMeshShadingResolver : public ShadingResolver {
  public:
    // Three points for each triangle, in the order of painting. All points are finite.
    TriangleMeshShadingResolver(Shading::Mesh mesh, std::vector<uint32_t> triangles);

    // Pixels between triangles get what lies between the colours to both sides; beyond all of them, the nearest colour.
    void Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) override;
    bool ConvertColours(const ColourConverter& converter) override;
    // What the triangles cover, without the hairlines between them.
    RessPtr GetRegion(const RessBounds& clip);

  private:
    struct Triangle {
        double top, bottom;
        uint32_t index;
    };
    // What a triangle covers of the row at hand: from first up to end. The shares of its corners' colours run evenly
    // from the one to the other.
    struct Slice {
        double first, end;
        double left[3], right[3];
        uint32_t index;
    };

    void GoToRow(int32_t y);
    // The slices of a row from the last triangle to the first; null at the end. They are cut when they are first
    // wanted, so that what lies hidden under many others costs next to nothing.
    const Slice* GetSlice(size_t i);
    Slice CutTriangle(uint32_t index, double y) const;
    void AddColour(const Slice& slice, double x, size_t components, float* out) const;
    void FillGaps(size_t count, size_t components, float* out) const;

    Shading::Mesh mesh_;
    const std::vector<uint32_t> corners_;
    std::vector<Triangle> triangles_;  // by their tops
    size_t next_ = 0;                  // the first triangle that lies below the row
    std::vector<Triangle> active_;     // those that reach the row, in the order of painting
    int32_t row_ = INT32_MIN;
    std::vector<Slice> slices_;
    size_t cut_ = 0;                // active triangles that were cut, from the last one on
    std::vector<uint8_t> covered_;  // of the samples at hand
};

}  // namespace GraphicsTools
