#include "foundation/GGuards.h"

#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"

int32_t GRowSize(int64_t columns, int64_t components, int64_t bitsPerComponent) {
    // Each below 2^31, so that none of the products can overflow before it is compared.
    bool plausible = columns > 0 && columns <= int64_t{kMaxRowBytes} * 8 && components > 0 &&
                     components <= kMaxRowBytes && bitsPerComponent > 0 && bitsPerComponent <= 32;
    if (!plausible || components * bitsPerComponent > int64_t{kMaxRowBytes} * 8 / columns) {
        throw GSimpleException(kErrorInvalidData);
    }
    return static_cast<int32_t>((columns * components * bitsPerComponent + 7) / 8);
}

void GWorkBudget::ThrowSpent() {
    throw GSimpleException(kErrorAborted);
}
