#pragma once

#include <memory>
#include <vector>

#include "foundation/geometry/GMatrix.h"

class GOSubPath;

// Collects the sub-paths that the path operators of a content describe, up to the operator that paints them.
//
// A rectangle and a closed sub-path end where they began: the next segment starts a sub-path there without a moveto of
// its own. A content may also begin with a segment; its sub-path then has no moveto at all.
class GOPathBuilder {
  public:
    using SubPaths = std::vector<std::unique_ptr<GOSubPath>>;

    GOPathBuilder();
    ~GOPathBuilder();

    void MoveTo(GPoint point);
    void LineTo(GPoint point);
    void CurveTo(GPoint control1, GPoint control2, GPoint end);
    // The first control point is the current point.
    void CurveToV(GPoint control2, GPoint end);
    // The second control point is the end.
    void CurveToY(GPoint control1, GPoint end);
    void AddRect(GPoint origin, GPoint size);
    void Close();

    // The sub-paths so far; the next path begins without any.
    SubPaths Take();

  private:
    GOSubPath& GetOpenSubPath();
    void Flush();

    SubPaths subPaths_;
    std::unique_ptr<GOSubPath> open_;
    GPoint current_;
    bool closed_ = false;
};

// How many sub-paths are left without the movetos at the end that nothing follows. The first one always stays.
size_t GOCountWithoutTrailingMoves(const GOPathBuilder::SubPaths& subPaths);
// Whether a line along the sub-path has no length, so that only round caps would show.
bool GOIsDegenerate(const GOSubPath& subPath);
