#pragma once

#include "raster/shadings/Shading.h"

namespace GraphicsTools {

// Whether a triangle may cover the centre of a pixel. Its corners may be anything.
bool MayShow(const RessBounds& clip, Point a, Point b, Point c);

// Gathers the triangles of a mesh that comes in pieces, and of its points those that show.
class TriangleCollector {
  public:
    explicit TriangleCollector(const RessBounds& clip) : clip_(clip) {}

    // Points of the mesh from here on are told by their numbers. Answers that of the first one.
    uint32_t AddPoints(const Shading::Mesh& piece, const GMatrix& toDevice);
    void Add(uint32_t a, uint32_t b, uint32_t c);
    // After each piece: forgets its points that neither a triangle nor one of these lists needs, and numbers the others
    // anew, also in the lists.
    void Compact(std::initializer_list<std::vector<uint32_t>*> needed);
    bool IsFull() const;

    Shading::Mesh mesh;
    std::vector<uint32_t> corners;

  private:
    const RessBounds clip_;
    size_t firstPoint_ = 0, firstCorner_ = 0;  // of the last piece
};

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
