#pragma once

#include "fonts/formats/encodings/GFEncodingSimple.h"
#include "model/resources/fonts/GOFontLoader.h"

// How a PDF font encodes its text, read from its dictionary.

// The names that Encoding gives to single codes.
GFDifferences GOReadDifferences(const GADict& font);

// Fills the encoding of a simple font and gives it the font, if there is one.
void GOBuildEncoding(const GADict& font, bool isTrueType, const GOLoadedFont& loaded, GFEncodingSimple& encoding);

// Empty when there is none, or none that can be read.
GFDeferred<GFCMapUnicode> GOGetToUnicode(const GADict& font);
