#pragma once

#include "raster/paths/Path.h"
#include "raster/paths/StrokeStyle.h"

// Strokes as regions. Paths lie within Path::kRange; regions are null when nothing is covered, and are only complete
// within the clip.

namespace GraphicsTools {

// A line without a width, or under a pen that is squeezed flat, is a hairline.
RessPtr StrokeToRegion(const Path& path, const RessBounds& clip, const StrokeStyle& style, double tolerance);

// The thinnest line that can be seen: one pixel for each row or column along the path. Points leave nothing.
RessPtr HairlineToRegion(const Path& path, const RessBounds& clip, double tolerance);

// The dashes as open subpaths without curves. The path as it is when the pattern makes no sense, is too fine to be
// seen, or gives more than kMaxRegionDashes.
Path DashPath(const Path& path, const StrokeStyle& style, double tolerance);

}  // namespace GraphicsTools
