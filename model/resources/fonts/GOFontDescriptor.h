#pragma once

#include <cstdint>

#include "foundation/geometry/GGeometry.h"
#include "pdf/objects/values/GADict.h"

// What a PDF says about the looks of a font. Everything in it may be missing or wrong.
struct GOFontDescriptor {
    enum Flag : int32_t {
        kFixedPitch = 1,
        kSerif = 2,
        kSymbolic = 4,
        kScript = 8,
        kNonsymbolic = 32,
        kItalic = 64,
        kSmallCap = 1 << 17,
        kForceBold = 1 << 18,
    };

    // The entries that may hold the program.
    static constexpr const char* kProgramKeys[] = {"FontFile", "FontFile2", "FontFile3"};

    // From the dictionary of a font, or of the descendant of a composite one.
    explicit GOFontDescriptor(const GADict& font);

    bool Has(Flag flag) const { return flags & flag; }
    bool IsBold() const { return Has(kForceBold) || weight >= 600; }
    // The box of a glyph of that width, high enough for all glyphs.
    GRect GetGlyphBox(double width) const { return {0, descent, width, ascent}; }

    GADict dict;  // not set when there is none
    int32_t flags = 0;
    double weight = 0;
    double ascent = 1000;
    double descent = -300;
    double capHeight = 700;
    double missingWidth = 0;
};

// The entry as a number; fallback for anything else.
double GOGetNumber(const GADict& dict, const char* key, double fallback);
