#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "raster/Geometry.h"
#include "raster/paths/RessImpl.h"
#include "raster/paths/StrokeStyle.h"

namespace GraphicsTools {

// How a path becomes a region. The touch rules mark every pixel that an edge passes, so that thin shapes stay; the
// others mark pixels whose centres lie inside.
enum class ScanRule : int32_t {
    NonZero = 0,
    EvenOdd = 1,
    NonZeroAlias = 2,
    EvenOddAlias = 3,
    Stroke = 4,
    Centres = 5,
    CentresRepaired = 6,  // with pixels for what is too thin for centres
};

struct ScanOptions {
    ScanRule rule = ScanRule::NonZero;
    double tolerance = 1;  // by which curves may be off, in pixels; Centres always takes 1
    std::shared_ptr<const StrokeStyle> strokeStyle = nullptr;  // Stroke fails without one
};

struct PathElement {
    enum Kind : int32_t { MoveTo, LineTo, Bezier, ClosePath } kind;  // Bézier points come in threes
    double x, y;

    Point GetPoint() const { return {x, y}; }
    bool operator==(const PathElement&) const = default;
};

// An outline in device space, on its way to becoming a region. Points that are no numbers are left out.
class Path {
  public:
    // What the scan converters' fixed point numbers hold.
    static constexpr double kRange = 524187;

    void MoveTo(Point point);
    void LineTo(Point point);
    void CurveTo(Point control1, Point control2, Point end);
    // The first control point is where the path stands.
    void CurveTo(Point control2, Point end);
    void ClosePath();

    const std::vector<PathElement>& GetElements() const { return elements_; }
    const GRect& GetBox() const { return box_; }

    // The pixels that the path covers, null when there are none. The region is complete within the clip; pixels outside
    // it may be in it or not. Throws Exception.
    RessPtr ToRegion(const RessBounds& clip, const ScanOptions& options) const;

    void Translate(double dx, double dy);
    bool ExceedsRange() const;
    bool FitsRange() const;
    // A rectangle along the pixel grid, or one that covers the same pixels.
    bool IsPixelRectangle() const;
    // Cuts off what lies beyond the range. Filled shapes are led along its border; of lines, pieces remain.
    void ClipToRange(bool isLine);

  private:
    bool Add(PathElement::Kind kind, Point point);
    void Extend(Point point);

    Point start_;
    GRect box_;
    std::vector<PathElement> elements_;
};

}  // namespace GraphicsTools
