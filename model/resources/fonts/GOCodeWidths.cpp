#include "model/resources/fonts/GOCodeWidths.h"

#include "foundation/GGuards.h"
#include "model/resources/fonts/GOFontDescriptor.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GANumber.h"

GOCodeWidths::GOCodeWidths(const GADict& font, double missingWidth) {
    widths_.fill(missingWidth);
    const GAObject entry = font.Get(GNameKey("Widths"));
    areKnown_ = entry.GetType() == GAType::Array;
    if (!areKnown_) return;
    const int64_t first = GToInt32(GOGetNumber(font, "FirstChar", 0));
    GAObject width;
    for (GAArrayIterator i(entry.ToArray()); i.Next(width) && first + i.GetIndex() < 256;) {
        const int64_t code = first + i.GetIndex();
        if (code >= 0 && width.GetType() == GAType::Number) widths_[code] = width.ToNumber().GetReal();
    }
}
