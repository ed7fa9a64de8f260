#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <vector>

#include "foundation/geometry/GPathData.h"
#include "renderer/coverage/GprScanlines.h"

// An outline whose curves are lines already, as the scan converter wants it.
//
// Curves are flattened in the space in which they come, for the scale at which the outline will reach the device: no
// line strays from its curve by more than a fraction of a pixel. So a glyph two pixels high costs a dozen vertices and
// a circle across the page still looks round. Points that are no numbers are left out, and the outline goes on to the
// next one; huge ones are pulled back to where nothing can see the difference.
class GprPathStorage {
  public:
    struct Vertex {
        GPoint point;
        enum Command : uint8_t { MoveTo, LineTo, Close } command;
    };

    // scale: how many device pixels one unit of the outline's space covers at most.
    explicit GprPathStorage(double scale = 1);

    void MoveTo(GPoint point);
    void LineTo(GPoint point);
    void Close();
    GPoint CurrentPoint() const;

    bool IsEmpty() const { return vertices_.empty(); }
    const std::vector<Vertex>& GetVertices() const { return vertices_; }
    // Around all points under a matrix; all 0 without any.
    GRect GetBounds(const GMatrix& matrix) const;

  private:
    friend void GprAppendCurve(GprPathStorage& out, GPoint control1, GPoint control2, GPoint end);
    friend std::optional<GprPathStorage> GprWidenRules(const GprPathStorage& outline, const GMatrix& matrix,
                                                       bool evenOdd, GPoint least);

    double scale_;
    double mostBend_;  // of a curve that is a line at this scale
    std::vector<Vertex> vertices_;
    GPoint start_;  // of the current subpath
};

// The matrix may be null.
void GprAppendPathData(const GPathData& path, const GMatrix* matrix, GprPathStorage& out);
// From the current point.
void GprAppendCurve(GprPathStorage& out, GPoint control1, GPoint control2, GPoint end);

// How many pixels of a raster make one of the device, each way. The picture of a pattern's cell is finer.
struct GprFineness {
    double x = 1, y = 1;

    bool operator==(const GprFineness&) const = default;
};

// How a line is drawn along an outline.
struct GprStrokeStyle {
    enum Cap { ButtCap, RoundCap, SquareCap };
    enum Join { MiterJoin, RoundJoin, BevelJoin };

    double width = 1;
    int32_t cap = ButtCap;
    int32_t join = MiterJoin;
    double miterLimit = 10;
    std::vector<double> dashes;
    double dashPhase = 0;
    double leastPixels = 0;  // of the device: lines that come out thinner are drawn this wide
    GprFineness fineness{};
};

// The largest factor by which a matrix stretches a length.
double GprScaleOf(const GMatrix& matrix);

// Whether an outline is one rectangle with its sides along the rows and columns of pixels, and where they are then.
bool GprIsRectangle(std::span<const GprPathStorage::Vertex> vertices, const GMatrix& matrix, GRect& edges);

// The rules of tables, forms and staves. Most programs draw them as filled rectangles, which on a thumbnail are a
// twentieth of a pixel thick and would be as good as gone; some give them no thickness at all. Answers the outline on
// the device, with rules that are at least so thick in each direction, for the nonzero rule; nothing when none is
// thinner. Where they meet, the even-odd rule would leave holes now, so a path that was under it has nothing but such
// rules, or stays as it is.
std::optional<GprPathStorage> GprWidenRules(const GprPathStorage& outline, const GMatrix& matrix, bool evenOdd,
                                            GPoint least);

// The working memory of the scan converter. Whoever paints many shapes keeps one.
class GprRasterizer {
  public:
    GprRasterizer();
    ~GprRasterizer();
    GprRasterizer(const GprRasterizer&) = delete;

    struct Engine;
    Engine& GetEngine() { return *engine_; }

  private:
    std::unique_ptr<Engine> engine_;
};

// Outlines as coverage masks. Each call rebuilds `out`.
void GprFillPath(GprRasterizer& rasterizer, const GprPathStorage& path, const GMatrix& matrix, bool evenOdd,
                 const GprPixelRect& clip, GprScanlines& out);
// By the nonzero rule. Quicker, since fonts keep the parts of a glyph in order.
void GprFillGlyph(GprRasterizer& rasterizer, const GprPathStorage& outline, const GMatrix& matrix,
                  const GprPixelRect& clip, GprScanlines& out);
// The pen is round in the outline's space. False for a line of more than kMaxStrokeDashes, which is drawn solid.
bool GprStrokePath(GprRasterizer& rasterizer, const GprPathStorage& path, const GMatrix& matrix,
                   const GprStrokeStyle& style, const GprPixelRect& clip, GprScanlines& out);
void GprTransformedRectangleMask(GprRasterizer& rasterizer, const GRect& rect, const GMatrix& matrix,
                                 const GprPixelRect& clip, GprScanlines& out);
