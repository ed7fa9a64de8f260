#include "fonts/access/GFException.h"

#include <freetype/freetype.h>

#include "foundation/messages/GLocalizedString.h"
#include "foundation/messages/GStringTables.h"

namespace {

// FreeType is usually built without its texts, but its header of errors can be read again as a table of them.
const char* FindFreeTypeText(int32_t error) {
#undef FTERRORS_H_
#define FT_ERROR_START_LIST switch (error) {
#define FT_ERRORDEF(name, code, text) \
    case code:                        \
        return text;
#define FT_ERROR_END_LIST }
#include <freetype/fterrors.h>
    return nullptr;
}

GString DescribeFreeTypeError(int32_t error) {
    const char* description = FindFreeTypeText(error);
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
