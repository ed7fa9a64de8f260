#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <vector>

#include "raster/Geometry.h"
#include "raster/functions/Function.h"
#include "raster/paths/Path.h"

namespace GraphicsTools {

// The colours of a stretch of pixels: runs of one colour each, from left to right.
struct ColourValue {
    std::vector<float> colours;  // of one run after the other
    std::vector<int32_t> runs;   // lengths in pixels
    uint32_t components = 0;     // of one colour

    bool IsValid() const;
};

// The pixels whose centres lie in the outline of a shading. One too thin for any gets those that it touches.
RessPtr ShadingPathToRegion(const Path& path, const RessBounds& clip);

// Evaluates one kind of shading at the pixels of a row.
class ShadingResolver {
  public:
    virtual ~ShadingResolver() = default;

    // Writes the samples at x, x + pitch and so on, `count` in all, each of `components` numbers: the components of a
    // colour, or the one number from which the shading's functions make it.
    virtual void Resolve(int32_t y, int32_t x, int32_t pitch, size_t count, size_t components, float* out) = 0;

    // Colours one after the other, changed in place. Their count stays; that of their components may change.
    using ColourConverter = std::function<void(std::vector<float>& colours)>;
    // False for shadings that hold no colours of their own.
    virtual bool ConvertColours(const ColourConverter&) { return false; }
};

class PatchMesher;

struct ComponentRange {
    float min, max;
};

// A shading on its way to one rectangle of pixels.
//
// It is given its geometry once, and with that answers which pixels it paints; null when there are none. Then it is
// asked for the colours of any stretch of them. Colours are found for one pixel in every `pitch`, and neighbours that
// differ by less than the tolerance become one run, so that what comes out is small.
//
// The matrix leads from the shading's space to one in which the pixel (x, y) is sampled at the point (x, y); for meshes
// at its centre, (x + 0.5, y + 0.5).
class Shading {
  public:
    Shading(std::vector<ComponentRange> ranges, const GMatrix& matrix, const RessBounds& clip, int32_t pitch,
            float tolerance);
    ~Shading();

    // Before the geometry, where there are any. The functions must fit: one for all components or one for each, with
    // one input; two for SetFunctionBased. Else these throw Exception.
    void SetFunctions(std::vector<FunctionPtr> functions, double t0, double t1);
    RessPtr SetFunctionBased(const GMatrix& matrix, const GRect& domain, std::vector<FunctionPtr> functions);
    RessPtr SetAxial(Point p0, Point p1, double t0, double t1, bool extend0, bool extend1);
    RessPtr SetRadial(const Circle& first, const Circle& last, double t0, double t1, bool extend0, bool extend1);

    // Meshes. Points that are no numbers take their triangles or patches with them. Each point has `components` numbers
    // for its colour: as many as the shading has, or one with functions.
    struct Mesh {
        std::vector<Point> points;
        std::vector<float> colours;
        std::vector<uint8_t> flags;  // of a vertex or patch, where the kind has them
        size_t components = 0;
    };
    // A plot has millions of points, most of them between pixels. So a mesh is read in pieces of whole vertices or
    // patches, and only what shows is kept.
    class MeshSource {
      public:
        virtual ~MeshSource() = default;
        // Empty at the end.
        virtual Mesh ReadPiece() = 0;
        virtual void Restart() = 0;
    };
    using MeshSourcePtr = std::unique_ptr<MeshSource>;
    RessPtr SetFreeFormMesh(MeshSourcePtr source);
    RessPtr SetLatticeMesh(MeshSourcePtr source, int32_t verticesPerRow);
    // Four colours and 12 or 16 points for a patch; two colours and 8 or 12 points where it continues the last one.
    RessPtr SetCoonsPatchMesh(MeshSourcePtr source) { return SetPatchMesh(*source, 12); }
    RessPtr SetTensorPatchMesh(MeshSourcePtr source) { return SetPatchMesh(*source, 16); }
    // Whether more of the mesh shows than kMaxMeshPoints; then only so much is painted.
    bool IsMeshCutShort() const { return isMeshCutShort_; }

    size_t GetComponentCount() const { return ranges_.size(); }

    // Pixels x0 up to x1, which must lie within the rectangle's columns. Nothing comes out for a shading without
    // geometry.
    void Resolve(ColourValue& out, int32_t y, int32_t x0, int32_t x1);

  private:
    class ColourTable;

    struct MeshExtent;
    RessPtr SetPatchMesh(MeshSource& source, size_t pointsPerPatch);
    void AddPatches(MeshSource& source, size_t pointsPerPatch, PatchMesher& mesher, MeshExtent& extent) const;
    RessPtr GetDot(const Circle& circle) const;
    double GetScale() const;  // pixels for a unit of the shading's space, along the longer axis
    // How long the functions' interval is in the shading's space.
    void SetLength(double length);
    void SetLength(const MeshExtent& extent);
    RessPtr SetTriangles(Mesh mesh, std::vector<uint32_t> triangles);
    float GetColourWidth(size_t component) const;  // of a mesh's numbers
    void CheckFunctions(const std::vector<FunctionPtr>& functions, int32_t inputs) const;
    void BuildRuns(const float* samples, size_t count, ColourValue& out) const;
    bool IsSameColour(const float* run, const float* next) const;

    std::vector<ComponentRange> ranges_;
    GMatrix matrix_;
    RessBounds clip_;
    int32_t pitch_;
    float tolerance_;
    bool isMeshCutShort_ = false;
    std::unique_ptr<ShadingResolver> resolver_;
    std::unique_ptr<ColourTable> table_;  // null without functions
    std::vector<float> samples_;
};

}  // namespace GraphicsTools
