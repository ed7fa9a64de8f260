#pragma once

#include <cstdint>
#include <memory>

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCConverter.h"
#include "colour/management/GCICCProfile.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/containers/GHashMap.h"

// A colour space in one of its two roles. The output space of a picture takes the profiles of destinations, and always
// those for images; all others take the profiles of sources.
struct GprSpaceRole {
    GSharedObject<GOColorSpaceResource> space;
    bool isOutput = false;

    bool operator==(const GprSpaceRole&) const = default;
    uint32_t Hash() const { return GHashOf<const GOColorSpaceResource*>::Get(space.Get()) / 16 * 2 + isOutput; }
};

// From one space into another, for one kind of object. Cheap to keep, dear to make.
class GprConversion {
  public:
    GprConversion(GCConverterRef converter, int32_t inputs, int32_t outputs, GArray<double> ranges)
        : converter_(std::move(converter)), inputs_(inputs), outputs_(outputs), ranges_(std::move(ranges)) {}

    GCConverter* GetConverter() const { return converter_.Get(); }

    // One colour, clamped to the ranges of its space. Without functions, the last one is remembered: text has the same
    // colour glyph after glyph.
    const GArray<double>& ConvertColor(const GArray<double>& color, const GCConverter::Functions& transfer,
                                       GFunction* undercolorRemoval, GFunction* blackGeneration);

  private:
    GCConverterRef converter_;
    int32_t inputs_, outputs_;
    GArray<double> ranges_;
    GArray<double> last_, result_;
};

// The profiles and conversions of one rendered image. Its rasters share them, since most live too short to find any
// anew.
class GprProfileCache {
  public:
    // May be null.
    const GCICCProfile* GetProfile(const GprSpaceRole& role, int32_t kind);

    struct Request {
        GprSpaceRole from, to;
        // Of object. All but images share their conversions, unless the host converts: it may tell them apart.
        int32_t kind = 0;
        bool fill = true;
        int32_t intent = 0;
        bool managed = false;

        bool operator==(const Request&) const = default;
        uint32_t Hash() const;
    };
    // Throws GOSimpleException 1121011 to 1121014 when a managed conversion lacks a profile, and 1112023 for spaces
    // that have no conversions.
    GprConversion& GetConversion(Request request);

  private:
    struct Side {
        std::unique_ptr<GCColorSpace> space;  // null for inks and patterns
        GSharedObject<GCICCProfile> profile;
    };
    const Side& GetSide(const GprSpaceRole& role, int32_t kind);
    GCConverterRef CreateConverter(const Request& request, const Side& from, const Side& to);

    GHashMap<std::pair<GprSpaceRole, bool>, std::unique_ptr<Side>> sides_;  // the flag says: for images
    GHashMap<Request, std::unique_ptr<GprConversion>> conversions_;
};
