#pragma once

#include "fonts/formats/encodings/GFEncodingSimple.h"
#include "model/resources/fonts/GOFontLoader.h"

// How a PDF font encodes its text, read from its dictionary.

// The names that Encoding gives to single codes.
GFDifferences GOReadDifferences(const GADict& font);

// One of the three that a PDF may name.
bool GOIsNamedEncoding(const GBuffer& name);

// Whether the PDF gives Symbol or ZapfDingbats an encoding of Latin letters. Some readers then show nothing; we show
// the signs of those codes, as long as the font isn't embedded.
bool GOIsSignFontMisencoded(const GADict& font);

// Fills the encoding of a simple font and gives it the font, if there is one.
void GOBuildEncoding(const GADict& font, bool isTrueType, const GOLoadedFont& loaded, GFEncodingSimple& encoding);

// Empty when there is none, or none that can be read.
GFDeferred<GFCMapUnicode> GOGetToUnicode(const GADict& font);
