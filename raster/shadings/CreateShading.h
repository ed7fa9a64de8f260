#pragma once

#include <memory>

#include "raster/shadings/Shading.h"

class GOShadingResource;

namespace PDFTools {

class FunctionFactory;

struct ShadingResult {
    std::shared_ptr<GraphicsTools::Shading> shading;
    GraphicsTools::RessPtr region;  // what it paints; null for nothing
    bool isCutShort = false;        // a mesh with more points than kMaxMeshPoints
};

// Makes a shading ready for one rectangle of pixels. Its colours are those of its colour space, or of an Indexed
// space's base. Throws for a shading that can't be read.
//
// The matrix leads from the shading's space to pixels: a pixel is sampled at its centre. See GraphicsTools::Shading for
// pitch and tolerance.
ShadingResult CreateShading(const GOShadingResource& shading, FunctionFactory& factory, const GMatrix& matrix,
                            const GraphicsTools::RessBounds& clip, int32_t pitch, float tolerance);

}  // namespace PDFTools
