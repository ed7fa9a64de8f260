#include "fonts/access/GFGlyph.h"

#include "foundation/GException.h"

const GFGlyphImp& GFGlyph::GetImp() const {
    constexpr int32_t kNoObject = 700010;
    if (!imp_) throw GSimpleException(kNoObject);
    return *imp_;
}
