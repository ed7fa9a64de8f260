#pragma once

#include <memory>
#include <optional>
#include <vector>

#include "colour/spaces/GOColor.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "model/content/forms/GOSharedForms.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "renderer/coverage/GprCoverageSum.h"
#include "renderer/coverage/GprGlyphCache.h"
#include "renderer/coverage/GprRasterizer.h"
#include "renderer/images/GprImageStore.h"
#include "renderer/inks/GprColorantMap.h"
#include "renderer/painting/GprPatternCell.h"
#include "renderer/painting/GprShadingCache.h"
#include "renderer/pixels/GprRaster.h"

// The soft mask painted last. Neighbouring elements share it as a rule.
struct GprSoftMask {
    GSharedObject<GOSoftMaskDict> dict;
    GMatrix matrix;  // under which the mask was painted
    GprPixelRect area;
    const void* space = nullptr;  // the blending space that it inherits
    bool toShape = false;

    std::shared_ptr<const GprRaster> raster;  // null: a mask that hides nothing or, outside its group, all alike
    double outside = 1;                       // its value outside the raster
};

// A pattern's cell, painted for one size on the device.
struct GprKeptCell {
    GSharedObject<GOTilingColorSpace> pattern;
    GprPixelRect size;
    GprFineness fineness;
    GSharedObject<GOColorSpaceResource> space;  // of its picture
    GSharedObject<GprColorantMap> colorants;
    std::optional<GOColor> ink;  // of an uncoloured pattern
    std::shared_ptr<const GprPatternCell> cell;
};

// What all blenders of one rendered image share: working memory and everything that is worth keeping from one element,
// group, pattern cell or glyph to the next.
struct GprPaintTools {
    GprRasterizer rasterizer;
    GprCoverageSum glyphs;
    GprGlyphCache glyphCache;
    bool tolerateMissingGlyphs = false;
    // Whether anything on the page mixes with what lies beneath. Otherwise it doesn't matter in which colour spaces
    // groups blend, and colours don't take the way through them.
    bool blends = true;
    GprSoftMask softMask;
    // Of the groups of soft masks. They give off light, not ink, so their spot colours go through alternate spaces.
    GSharedObject<GprColorantMap> maskColorants = GMakeShared<GprColorantMap>();
    GprImageStore images;
    GprShadingCache shadings;
    std::vector<GprKeptCell> patternCells;
    GOSharedForms forms;
    int32_t nestedForms = 0;  // that were painted inside others since the page began
    int32_t depth = 0;        // of contents painted inside contents
    int32_t patternDepth = 0;
    bool hasReportedDepth = false;
    bool hasReportedDashes = false;
    bool hasLeftOutForm = false;
    bool hasLeftOutMesh = false;   // a part of one
    bool hasLeftOutImage = false;  // one beyond the limits of its codec
};
