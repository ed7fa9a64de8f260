#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GRefCount.h"

class GOElement;
class GOFunction;

// How the colours of one painted object are converted.
struct GprPaintSettings {
    enum Kind : int32_t { kNoKind = 0, kPath = 1, kText = 2, kImage = 3, kImageMask = 4 };

    int32_t kind = kNoKind;
    bool fill = true;
    bool managed = false;  // conversions go through profiles
    int32_t intent = 0;    // 1 perceptual, 2 saturation, 3 relative, 4 absolute, 0 not set
    std::vector<GSharedObject<GOFunction>> transfer;
    GSharedObject<GOFunction> undercolorRemoval;
    GSharedObject<GOFunction> blackGeneration;

    // Of nothing in particular: finished groups and other rasters on their way into their parent.
    GprPaintSettings();
    GprPaintSettings(const GOElement& element, bool forFill);
    GprPaintSettings(const GprPaintSettings&);
    GprPaintSettings& operator=(const GprPaintSettings&);
    ~GprPaintSettings();

    // Of the page on its background.
    static GprPaintSettings ForBackground();
};
