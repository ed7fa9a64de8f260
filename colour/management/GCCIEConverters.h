#pragma once

#include "colour/management/GCColorSpace.h"
#include "colour/management/GCConverter.h"

// Conversions by the formulas of PDF's calibrated spaces. XYZ is the hub: conversions into it adapt from the white
// point of their space to D50, conversions out of it adapt back. They ignore transfer functions. Each keeps a copy of
// its space.

GCConverterRef GCCalGrayToXYZ(const GCCalGray& space);
GCConverterRef GCCalRGBToXYZ(const GCCalRGB& space);
GCConverterRef GCLabToXYZ(const GCLab& space);
GCConverterRef GCXYZToCalGray(const GCCalGray& space);
GCConverterRef GCXYZToCalRGB(const GCCalRGB& space);
GCConverterRef GCXYZToLab(const GCLab& space);
GCConverterRef GCLabToGray(const GCLab& space);

// Copies, and says that it needn't be run.
GCConverterRef GCIdentityConverter();
