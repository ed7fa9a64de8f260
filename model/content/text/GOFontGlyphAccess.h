#pragma once

#include <optional>

#include "fonts/access/programs/GFFont.h"
#include "model/content/text/GOTextBase.h"
#include "model/resources/fonts/GOFontResource.h"

// Until the end of the block the font's program gives its glyphs, even a restricted one. For who asks the program
// itself: the font resource and GOTextIterator see to it on their own.
class GOFontGlyphAccess {
  public:
    // Loads the program. Does nothing for null, and for a font that has none.
    explicit GOFontGlyphAccess(GOFontResource* font) {
        if (font && font->HasFont()) unlock_.emplace(font->GetFont());
    }
    explicit GOFontGlyphAccess(const GOTextBase& text) : GOFontGlyphAccess(text.GetFont()) {}

  private:
    std::optional<GFGlyphAccessUnlock> unlock_;
};
