#pragma once

#include "fonts/access/programs/GFFont.h"
#include "model/document/GOObjectFactory.h"
#include "model/resources/fonts/GOFontDescriptor.h"

// A font to draw the text of a PDF font with.
struct GOLoadedFont {
    GFFont font;  // empty when there is none
    bool isEmbedded = false;
    bool isAlias = false;    // another maker's version of a standard font
    bool isStandIn = false;  // for a font that nobody has
};

// Takes the program in the PDF, or else an installed font of that name or an alias, or else the standard font that
// comes closest. dict has BaseFont and FontDescriptor: it is the descendant of a composite font.
GOLoadedFont GOLoadFont(const GADict& dict, GOFontKind kind);

// The glyph of a font that stands in for another, made as wide as the PDF lays out the text: letters of a narrow font
// would run into each other, and those of a wide one would fall apart.
GFGlyph GOFitGlyph(const GFGlyph& glyph, double width);
