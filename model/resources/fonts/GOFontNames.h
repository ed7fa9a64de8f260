#pragma once

#include <vector>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

// The name of a font as a PDF has it, as text.
GString GODecodeFontName(const GBuffer& bytes);

// Takes away the tags of subsets: six capital letters and a plus sign, as often as they stand there.
void GOStripSubsetPrefix(GBuffer& name);

// One of the 14 fonts that every viewer has, by its PDF name.
bool GOIsStandardFont(const GString& name);

// Other fonts with the same widths and much the same look, the closest first. Empty for a font that has none.
std::vector<GString> GOGetFontAliases(const GString& name);
