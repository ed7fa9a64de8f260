#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "renderer/painting/GprPaintSettings.h"

class GCConverter;
class GCICCProfile;
class GOColorSpaceResource;
class GOColorValue;
class GprColorantMap;
class GprProfileCache;
class GprRaster;
struct GprPixelRow;

// A colour in the channels of a raster: process components in the order of its colour space, then spot channels.
struct GprPaintColor {
    std::vector<double> process;
    std::vector<double> spots;
};

// The colour side of a raster: into which channels colours go that are painted into it.
//
// The profile cache is shared by all rasters of one rendered image, since a group, pattern cell or glyph raster lives
// too short to find its profiles anew.
struct GprColorContext {
    const GprRaster* backdrop = nullptr;  // what a non-isolated group is painted over; borrowed, outlives the raster
    bool knockout = false;
    GSharedObject<GOColorSpaceResource> space;  // of the process components
    bool isOutputSpace = false;                 // takes destination profiles; other spaces take source profiles
    bool isForScreen = false;                   // what counts is the light of a picture; in others it is their ink
    GSharedObject<GprColorantMap> colorants;    // the page's spot channels; never null
    std::shared_ptr<GprProfileCache> profiles;

    // The same channels without a backdrop or knockout.
    GprColorContext Plain() const;
    // The same channels for a group painted over a raster.
    GprColorContext Over(const GprRaster& raster) const;

    // A colour of the given space in this context's channels.
    GprPaintColor ConvertPaintColor(const GOColorValue& value, const GSharedObject<GOColorSpaceResource>& from,
                                    bool fromOutputSpace, const GprPaintSettings& settings) const;

    // What brings rows of another space into this context; null when they fit as they are.
    GSharedObject<GCConverter> CreateConverter(const GSharedObject<GOColorSpaceResource>& from, bool fromOutputSpace,
                                               const GprPaintSettings& settings) const;
    void ConvertRow(GprPixelRow& row, const GprPaintSettings& settings, GCConverter* converter) const;

    // Lent by the cache; may be null.
    const GCICCProfile* GetProfile(const GSharedObject<GOColorSpaceResource>& of, bool isOutput, int32_t kind) const;
    // Whether colours of a space need no conversion into this context.
    bool SameProfile(const GSharedObject<GOColorSpaceResource>& from, bool fromOutputSpace, int32_t kind) const;
};

// The space whose components a pattern or Indexed colour is painted in.
GSharedObject<GOColorSpaceResource> GprPatternBaseSpace(const GSharedObject<GOColorSpaceResource>& space);

// Whether the space that a group names, if any, is whole and has a few process components that run from 0 to 1, as
// those of a raster do. If not, the group blends in the space around it.
bool GprCanBlendIn(GOColorSpaceResource* space);
