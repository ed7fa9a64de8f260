#pragma once

#include <array>
#include <cstdint>

#include "foundation/containers/GHashMap.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/encodings/GEncoding.h"

// An encoding of one byte a character whose 256 codes are given their glyph names and Unicode values one by one, as
// fonts do. Where several codes have the same name or value, it leads back to the code that got it first. A table that
// is shared already must not be changed any more.
class GSimpleEncoding : public GCustomEncoding {
  public:
    explicit GSimpleEncoding(const GBuffer& name) : name_(name) {}

    // An empty name or value leaves what the code had, except that force stores an empty name.
    void SetEntry(uint8_t code, const GBuffer& glyphName, const GCharCode& unicode, bool force);
    void SetUnicode(uint8_t code, const GCharCode& unicode) { SetEntry(code, GBuffer(), unicode, false); }
    void SetUnicode(uint8_t code, uint16_t unit) { SetUnicode(code, GCharCode(unit)); }
    void SetGlyphName(uint8_t code, const GBuffer& glyphName) { SetEntry(code, glyphName, GCharCode(), false); }
    void SetGlyphNameAndUnicode(uint8_t code, const GBuffer& glyphName, uint16_t unit) {
        SetEntry(code, glyphName, GCharCode(unit), false);
    }
    // Whether the code has a name or a value.
    bool IsDefined(uint8_t code) const { return entries_[code].isNamed || !entries_[code].unicode.IsEmpty(); }

    int32_t ToUnicode(const GBuffer& in, GBuffer& out) override;
    int32_t FromUnicode(const GBuffer& utf16, GBuffer& out) override;
    bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) override;
    void CodeOfGlyphName(const GBuffer& name, GCharCode& code) override;
    const GBuffer& GetName() const override { return name_; }

  private:
    struct Entry {
        GBuffer glyphName;
        GCharCode unicode;
        bool isNamed = false;
    };

    GBuffer name_;
    std::array<Entry, 256> entries_;
    GHashMap<GBuffer, uint8_t> codesByName_;
    GHashMap<uint16_t, uint8_t> codesByUnit_;
};
