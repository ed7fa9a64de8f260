#pragma once

#include <cstdint>

#include "colour/management/GCConverter.h"

// Conversions between the device spaces by fixed formulas, without profiles. Each first applies the transfer functions
// of its source.

enum class GCDeviceFamily : int32_t { Gray = 1, RGB = 3, CMYK = 4 };

// Output may be the input. Functions of ink take and give the complement.
void GCApplyTransfer(GCDeviceFamily family, const GArray<double>& input, const GCConverter::Functions& transfer,
                     GArray<double>& output);

GCConverterRef GCCreateDeviceConverter(GCDeviceFamily from, GCDeviceFamily to);
