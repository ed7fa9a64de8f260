#pragma once

#include "foundation/encodings/GEncoding.h"

// The bytes 0x07 to 0x7F.
class GASCIIEncoding : public GEncoding {
  public:
    static GASCIIEncoding* GetGlobal();

    int32_t ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) override;
    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override;
    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    const GBuffer& GetName() const override;

  private:
    GASCIIEncoding() : GEncoding(true) {}
};
