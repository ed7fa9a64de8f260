#pragma once

#include <cstdint>

#include "foundation/messages/GException.h"

// The font library's codes that are raised by name. The texts of these and of all others up to 700624 stand in the
// message tables.
enum GFError : int32_t {
    kGFUnknownError = 700000,
    kGFFreeTypeError = 700001,
    kGFFreeTypeErrorWithText = 700002,
    kGFNoData = 700010,
    kGFGlyphAccessNotAllowed = 700011,
    kGFFontNotFound = 700021,
    kGFFormatNotSupported = 700022,
    kGFNotType1 = 700024,
    kGFNotTrueType = 700025,
    kGFNotMMType1 = 700026,
    kGFNotCFF = 700027,
    kGFNotOpenTypeCFF = 700028,
    kGFNotACollection = 700029,
    kGFCMapNotFound = 700040,
    kGFCMapNotSupported = 700041,
    kGFNotUnicodeCMap = 700042,
    kGFNotCIDCMap = 700043,
    kGFCMapTypeMismatch = 700044,
    kGFGlyphNotFound = 700050,
};

// A failure of the font library: a code whose text stands in the message tables, or a text under the general code 2450.
class GFException : public GException {
  public:
    explicit GFException(int32_t code) : GException(code) {}
    GFException();
    explicit GFException(const GString& text);
    explicit GFException(const GLocalizedString& message);
    GFException(int32_t code, const GLocalizedString& message);

    GLocalizedString GetMessage() const override;

  private:
    std::shared_ptr<const GLocalizedString> message_;  // null: the text of the code
};

class GFFreeTypeException : public GFException {
  public:
    explicit GFFreeTypeException(int32_t freeTypeError);

    int32_t freeTypeError;
};
