#pragma once

class GOPath;
class GOQuadrilateral;
struct GRect;

// What a path covers: outlines turned into polygons, strokes included.
namespace GOPathGeometry {

// The area that the path paints, in the content's space.
GRect PaintedBounds(const GOPath& path);

// Whether the painted area meets a quadrilateral in the content's space. The tolerance says how far a polygon may stray
// from a curve.
bool HitTestPath(const GOQuadrilateral& area, const GOPath& path, double tolerance);

}  // namespace GOPathGeometry
