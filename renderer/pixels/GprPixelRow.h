#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GRefCount.h"

class GOColorSpaceResource;
class GprColorantMap;
struct GprColorContext;

// One row span taken out of a raster, with the colour terms it is in, so that it can be converted and composited into
// another raster while its own stays as it is.
struct GprPixelRow {
    int32_t x0 = -1, x1 = -1;
    GSharedObject<GOColorSpaceResource> space;
    GSharedObject<GprColorantMap> colorants;
    bool isOutputSpace = false;
    int32_t processCount = 0, spotCount = 0;
    std::vector<double> samples;  // all channels of a pixel side by side
    std::vector<double> shape, opacity;

    GprPixelRow();
    GprPixelRow(const GprPixelRow&) = delete;
    ~GprPixelRow();

    size_t Width() const { return static_cast<size_t>(x1 - x0); }
    size_t Channels() const { return static_cast<size_t>(processCount + spotCount); }

    // Takes the span and the context's colour terms; the caller then writes every value.
    void Prepare(int32_t from, int32_t to, const GprColorContext& context);

    // Takes the share of the backdrop out of a finished non-isolated group.
    void RemoveBackdrop(const GprPixelRow& backdrop);
};
