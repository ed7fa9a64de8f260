#pragma once

#include <string>

#include "foundation/encodings/GEncoding.h"

class GString;

// UTF-8. Surrogates that were encoded one by one, as some programs write them, are read too.
class GUTF8Encoding : public GEncoding {
  public:
    static GUTF8Encoding* GetGlobal();

    int32_t ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) override;
    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override;
    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    const GBuffer& GetName() const override;

    // The conversions themselves; both append.
    static int32_t Decode(const GBuffer& utf8, GBuffer& utf16);
    static void Encode(const GBuffer& utf16, GBuffer& utf8);

  private:
    GUTF8Encoding() : GEncoding(true) {}
};

// For those who take no GString.
std::string GToUTF8(const GString& text);
