#include "model/resources/fonts/GOFontDescriptor.h"

#include <cmath>

#include "foundation/GGuards.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GANumber.h"

double GOGetNumber(const GADict& dict, const char* key, double fallback) {
    return GAAsReal(dict.Get(GNameKey(key)), fallback);
}

GOFontDescriptor::GOFontDescriptor(const GADict& font) {
    const GAObject descriptor = font.Get(GNameKey("FontDescriptor"));
    if (descriptor.GetType() != GAType::Dict) return;
    dict = descriptor.ToDict();
    flags = GToInt32(GOGetNumber(dict, "Flags", 0));
    weight = GOGetNumber(dict, "FontWeight", 0);
    missingWidth = GOGetNumber(dict, "MissingWidth", 0);
    if (const double height = GOGetNumber(dict, "CapHeight", 0); height > 0) capHeight = height;
    // Many writers leave zeros where they know nothing, and some forget the sign. Others count in another unit: then
    // the two are too close for a line of text.
    constexpr double kLowestLine = 100;
    const double above = GOGetNumber(dict, "Ascent", 0), below = -std::fabs(GOGetNumber(dict, "Descent", 0));
    if (above - below < kLowestLine) return;
    if (above > 0) ascent = above;
    if (below != 0) descent = below;
}
