#pragma once

#include "model/resources/fonts/GOFontLoader.h"

class GFEncodingComposite;
class GFEncodingSimple;

// Puts font programs into a PDF and takes them out. font is the dictionary that pages name.
//
// Descriptors, encodings and descendants may be shared with other fonts, to which a change here must mean nothing. So
// they are replaced by changed copies, and only the font's own dictionary is edited: at the end, when all that can
// fail is done. Fonts of one document that embed the same installed font share its stream.
//
// A reader chooses the glyphs of an embedded program by stricter rules than those of a font that it had to look for.
// What these rules need to come to the same glyphs is written too: Differences, or a map from CIDs to glyphs.

// Where BaseFont and FontDescriptor count: the descendant of a composite font, else the font itself.
GADict GOGetDescribedFont(const GADict& font);

bool GOHasFontProgram(const GADict& font);

// The encodings are those that the loaded font is drawn with. False, and nothing changes, where GOFontResource says so.
bool GOEmbedSimpleFont(const GADict& font, GOFontKind kind, const GOLoadedFont& loaded, GFEncodingSimple& encoding);
bool GOEmbedCompositeFont(const GADict& font, GOFontKind kind, const GOLoadedFont& loaded,
                          GFEncodingComposite& encoding);

// Whether a simple font has an encoding by which any other font shows the same letters. That of a standard font may be
// the one that is built into it. Viewers know only the names in the common list. Some subsets name an encoding that
// isn't theirs: then the CMap to Unicode contradicts it.
bool GONamesItsCharacters(const GADict& font, GOFontKind kind);

// Also takes the tag of a subset from the font's names.
void GORemoveFontProgram(const GADict& font);
