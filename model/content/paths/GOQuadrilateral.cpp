#include "model/content/paths/GOQuadrilateral.h"

#include "foundation/geometry/GGeometry.h"
#include "model/content/processing/GOProcessingContext.h"

namespace {

const GMatrix* FindSpaceMatrix(int32_t space) {
    switch (space) {
        case kPageSpace:
            return &GOProcessingContext::GetPageLevelMatrix();
        case kDeviceSpace:
            return &GOProcessingContext::GetDeviceMatrix();
        default:
            return nullptr;
    }
}

double Cross(const GPoint& origin, const GPoint& a, const GPoint& b) {
    return (a.x - origin.x) * (b.y - origin.y) - (a.y - origin.y) * (b.x - origin.x);
}

bool IsOnSegment(const GPoint& point, const GPoint& a, const GPoint& b) {
    return Cross(point, a, b) == 0 && (a.x - point.x) * (b.x - point.x) + (a.y - point.y) * (b.y - point.y) <= 0;
}

}  // namespace

void GOTransformBounds(GRect& bounds, int32_t space) {
    if (const GMatrix* matrix = FindSpaceMatrix(space)) bounds.Transform(*matrix);
}

GOQuadrilateral::GOQuadrilateral(const GRect& rect)
    : corners_{{rect.x0, rect.y0}, {rect.x1, rect.y0}, {rect.x1, rect.y1}, {rect.x0, rect.y1}} {}

bool GOQuadrilateral::ContainsPoint(const GPoint& point) const {
    // Without an area there are no sides to be on.
    if (Cross(corners_[0], corners_[1], corners_[2]) == 0 && Cross(corners_[0], corners_[2], corners_[3]) == 0) {
        for (int i = 0; i < 4; ++i) {
            if (IsOnSegment(point, corners_[i], corners_[(i + 1) % 4])) return true;
        }
        return false;
    }
    const bool side = Cross(point, corners_[3], corners_[0]) < 0;
    for (int i = 0; i < 3; ++i) {
        if ((Cross(point, corners_[i], corners_[i + 1]) < 0) != side) return false;
    }
    return true;
}

bool GOQuadrilateral::ContainsRect(const GRect& rect) const {
    return GOQuadContainsQuad(*this, GOQuadrilateral(rect));
}

bool GOQuadContainsQuad(const GOQuadrilateral& outer, const GOQuadrilateral& inner) {
    for (int i = 0; i < 4; ++i) {
        if (!outer.ContainsPoint(inner[i])) return false;
    }
    return true;
}

bool GOQuadrilateral::Intersects(const GOQuadrilateral& other) const {
    GPoint crossing;
    for (int i = 0; i < 4; ++i) {
        const GPoint &a = corners_[i], &b = corners_[(i + 1) % 4];
        for (int j = 0; j < 4; ++j) {
            const GPoint &c = other[j], &d = other[(j + 1) % 4];
            if (GIntersectSegments(a.x, a.y, b.x, b.y, c.x, c.y, d.x, d.y, crossing.x, crossing.y) == 0) return true;
        }
    }
    return false;
}

void GOQuadrilateral::GetBoundingBox(GRect& box) const {
    box = GRect();
    for (const GPoint& corner : corners_) GOAddPoint(box, corner);
}

void GOQuadrilateral::Transform(const GMatrix& matrix) {
    for (GPoint& corner : corners_) corner = matrix.Transform(corner);
}

void GOQuadrilateral::TransformToSpace(int32_t space) {
    if (const GMatrix* matrix = FindSpaceMatrix(space)) Transform(*matrix);
}

void GOQuadrilateral::TransformFromSpace(int32_t space) {
    if (const GMatrix* matrix = FindSpaceMatrix(space)) Transform(matrix->GetInverse());
}
