#include "fonts/access/GFException.h"

#include <freetype/freetype.h>

#include "foundation/messages/GLocalizedString.h"
#include "foundation/messages/GStringTables.h"

namespace {

GString DescribeFreeTypeError(int32_t error) {
    const char* description = FT_Error_String(error);
    GString text = GGetString(description ? kGFFreeTypeErrorWithText : kGFFreeTypeError);
    text.Substitute2(GString(error), description ? GString(description) : GString());
    return text;
}

}  // namespace

GFException::GFException() : GFException(GLocalizedString(kGFUnknownError)) {}

GFException::GFException(const GString& text) : GFException(GLocalizedString(text)) {}

GFException::GFException(const GLocalizedString& message) : GFException(kErrorGeneral, message) {}

GFException::GFException(int32_t code, const GLocalizedString& message)
    : GException(code), message_(std::make_shared<const GLocalizedString>(message)) {}

GLocalizedString GFException::GetMessage() const {
    return message_ ? *message_ : GException::GetMessage();
}

GFFreeTypeException::GFFreeTypeException(int32_t error)
    : GFException(DescribeFreeTypeError(error)), freeTypeError(error) {}
