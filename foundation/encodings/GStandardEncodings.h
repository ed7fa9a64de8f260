#pragma once

#include <cstdint>

#include "foundation/encodings/GEncoding.h"

struct GEncodingTable;

// An encoding of one byte a character that never changes. It works on the tables of the program and costs nothing to
// make.
class GFixedEncoding : public GCustomEncoding {
  public:
    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override;
    int32_t FromUnicode(const GBuffer& utf16, GBuffer& out) override;
    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    const GBuffer& GetName() const override { return name_; }

  protected:
    explicit GFixedEncoding(const GEncodingTable& table);

  private:
    uint8_t FindCode(uint16_t unit) const;

    const GEncodingTable& table_;
    GBuffer name_;
};

class GStandardEncoding : public GFixedEncoding {
  public:
    static GStandardEncoding* GetGlobal();

  private:
    using GFixedEncoding::GFixedEncoding;
};

class GMacRomanEncoding : public GFixedEncoding {
  public:
    static GMacRomanEncoding* GetGlobal();

  private:
    using GFixedEncoding::GFixedEncoding;
};

class GMacExpertEncoding : public GFixedEncoding {
  public:
    static GMacExpertEncoding* GetGlobal();

  private:
    using GFixedEncoding::GFixedEncoding;
};

class GWinAnsiEncoding : public GFixedEncoding {
  public:
    static GWinAnsiEncoding* GetGlobal();

  private:
    using GFixedEncoding::GFixedEncoding;
};

class GPDFDocEncoding : public GFixedEncoding {
  public:
    static GPDFDocEncoding* GetGlobal();

  private:
    using GFixedEncoding::GFixedEncoding;
};
