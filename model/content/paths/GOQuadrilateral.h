#pragma once

#include <cstdint>

#include "foundation/geometry/GMatrix.h"
#include "model/content/elements/GOBounds.h"

// Where coordinates of bounds and hit tests are counted: in the content that holds the element, on the page, or on the
// page as it is turned and scaled for display.
enum GOSpace : int32_t { kContentSpace = 0, kPageSpace = 1, kDeviceSpace = 2 };

// Four corners in the space of a content: the area of a hit test, or the bounds of something that may be turned.
class GOQuadrilateral {
  public:
    GOQuadrilateral() = default;
    // Counter-clockwise from the lower left.
    explicit GOQuadrilateral(const GRect& rect);

    GPoint& operator[](int corner) { return corners_[corner]; }
    const GPoint& operator[](int corner) const { return corners_[corner]; }

    friend bool operator==(const GOQuadrilateral&, const GOQuadrilateral&) = default;

    bool ContainsPoint(const GPoint& point) const;
    bool ContainsRect(const GRect& rect) const;
    // True when edges cross: not when one lies inside the other.
    bool Intersects(const GOQuadrilateral& other) const;
    void GetBoundingBox(GRect& box) const;

    void Transform(const GMatrix& matrix);
    // From the content's space, by the processing context's present matrices, and back. Content space changes nothing.
    void TransformToSpace(int32_t space);
    void TransformFromSpace(int32_t space);

  private:
    GPoint corners_[4];
};

// Whether an object meets a rectangle, given in the same space as the object's bounds: by the bounds where they tell,
// else by the object's exact test.
template <class Object>
bool GOIntersectsRect(const Object& object, const GRect& rect, int32_t space) {
    GRect bounds;
    object.GetBounds(bounds, space);
    if (GOContains(rect, bounds)) return true;
    if (!GOMeet(rect, bounds)) return false;
    GOQuadrilateral area(rect);
    area.TransformFromSpace(space);
    return object.IntersectsQuadrilateral(area);
}

// Whether a convex quadrilateral lies inside another.
bool GOQuadContainsQuad(const GOQuadrilateral& outer, const GOQuadrilateral& inner);
