#pragma once

#include <cstdint>
#include <vector>

#include "foundation/geometry/GMatrix.h"

namespace GraphicsTools {

enum class LineCap : int16_t { Butt, Round, Square };
enum class LineJoin : int16_t { Miter, Round, Bevel };

// How a path in device space is stroked. Lengths are those of user space, where the pen is a circle.
struct StrokeStyle {
    GMatrix matrix = {};                        // from user space to pixels
    double resolutionX = 72, resolutionY = 72;  // in dots per inch
    double halfWidth = 0.5;
    LineCap cap = LineCap::Butt;
    LineJoin join = LineJoin::Miter;
    double miterLimit = 10;
    double dashPhase = 0;
    std::vector<double> dashes = {};  // empty for a solid line
    // Lets the thinnest lines become hairlines, and moves thin ones to where all of one width come out alike.
    bool adjustsThinLines = false;

    // False when the matrix squeezes the pen flat, or holds what is no number.
    bool HasPen() const;
};

}  // namespace GraphicsTools
