#pragma once

#include "renderer/coverage/GprRasterizer.h"

class GOPaintedElement;
class GOPathBase;
class GOTextBase;
class GOTextIterator;

// The outlines of page content, in the space of the element that they belong to.

void GprAppendSubPaths(const GOPathBase& path, GprPathStorage& out);

// Glyphs without an outline are left out.
void GprAppendClipTextOutlines(const GOTextBase& text, GprPathStorage& out);

// The glyph on which the iterator stands. For one that can't be drawn: a frame in its place when missing glyphs are
// tolerated, otherwise GprSimpleException 16000.
void GprAppendGlyphOutline(const GOTextBase& text, GOTextIterator& glyph, bool tolerateMissing, GprPathStorage& out);

GprStrokeStyle GprStrokeStyleOf(const GOPaintedElement& element);
