#pragma once

#include <cstdint>
#include <memory>

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCICCProfile.h"
#include "colour/spaces/GOColor.h"

class GCConversionInfo;
class GCConversionKey;
class GException;
class GFunction;
class GOFunction;

// From the colours of PDF to conversions: which conversion space stands for a colour space, which profile each side
// has, and one colour at a time. For many colours, take spaces and profiles from here once and keep a converter.

// How a colour is converted. All functions are borrowed; single transfer functions may be null.
struct GOConversionSettings {
    int32_t objectKind = 1;  // 1 path, 2 text, 3 image, 4 image mask, 6 shading
    bool fill = true;
    bool managed = false;  // through profiles
    int32_t intent = 0;    // 0 not set, 1 perceptual, 2 saturation, 3 relative, 4 absolute colorimetric
    GArray<GOFunction*> transfer;
    GFunction* undercolorRemoval = nullptr;
    GFunction* blackGeneration = nullptr;
};

// Null for Indexed spaces, inks and patterns, and for null.
std::unique_ptr<GCColorSpace> GOCreateGCColorSpace(const GOColorSpaceResource* space);

// The profile of one side: the space's own, else that of the document's output intent where the colour settings want
// it, else the default one. May be empty. A key that isn't null is told the side.
GSharedObject<GCICCProfile> GOGetConversionProfile(const GCColorSpace& space, int32_t objectKind, bool isSource,
                                                   GCConversionKey* key = nullptr);

// A conversion with its profiles, that lacks only the colours. Throws GOSimpleException 1121011 to 1121014 when a
// managed one lacks a profile; where both sides do, the code is that of the side named.
enum class GOConversionSide { Source, Target };
GCConversionInfo GOPrepareConversion(const GCColorSpace& from, const GCColorSpace& to,
                                     const GOConversionSettings& settings,
                                     GOConversionSide missedFirst = GOConversionSide::Target);

// Null when there is no way from the one to the other. The target may be an ink, which then shows how dark the colour
// is. Throws like GOPrepareConversion.
std::unique_ptr<GOColor> GOConvertColor(const GOColor& color, GOColorSpaceResource& target,
                                        const GOConversionSettings& settings);

// By way of XYZ, relative to a white of 1, 1, 1: light that goes through several inks is the product of what each lets
// through. The first answers null, the second false when there is no way.
std::unique_ptr<GOColorNValue> GOConvertXYZToColor(const GOColorValue& xyz, GOColorSpaceResource& target);
bool GOConvertColorToXYZ(const GOColor& color, GOColorNValue& xyz);

[[noreturn]] void GOThrowMissingProfile(GCSpaceKind kind);
// A fault of the installation, not of a document.
bool GOIsMissingProfile(const GException& failure);
