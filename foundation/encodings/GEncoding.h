#pragma once

#include <cstdint>

#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GCharCode;
class GPlatformEncoding;

// A text encoding. Texts meet in UTF-16 (units in the machine's byte order), so an encoding only has to know itself and
// that. It also knows glyph names, by which fonts select glyphs.
//
// There is one shared object of each standard encoding, made when X::GetGlobal is first called and never destroyed.
// Nothing adds a reference for the caller; who keeps an encoding takes one, as GString does.
//
// No conversion throws. It answers with a status; those that need two steps answer with both, ORed.
class GEncoding : public GThreadSafeRefCount {
  public:
    enum Status : int32_t {
        kExact = 1,
        kSubstituted = 2,  // finished, with "@" in place of what could not be converted
        kFailed = 4,       // out ends before the fault
    };
    static constexpr char GetSubstitutionCharacter() { return '@'; }

    // Converts a text of the source's encoding into this one.
    virtual int32_t ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) = 0;
    // The other way, from this encoding.
    virtual int32_t ToUnicode(const GBuffer& in, GBuffer& out) = 0;
    virtual int32_t ToMacRoman(const GBuffer& in, GBuffer& out);
    virtual int32_t ToASCII(const GBuffer& in, GBuffer& out);
    virtual int32_t ToWinAnsi(const GBuffer& in, GBuffer& out);
    virtual int32_t ToPDFDoc(const GBuffer& in, GBuffer& out);
    virtual int32_t ToPlatform(const GBuffer& in, GPlatformEncoding* target, GBuffer& out);

    // Both leave the result empty when there is none.
    virtual bool GlyphNameOfCode(const GCharCode& code, GBuffer& name) = 0;
    virtual void CodeOfGlyphName(const GBuffer& name, GCharCode& code) = 0;

    virtual const GBuffer& GetName() const = 0;
    virtual bool HasName(const GBuffer& name) const { return GetName() == name; }
    // Composes what the encoding can write in several ways.
    virtual void Normalize(GBuffer&) {}
    // The number of bytes before the terminator.
    virtual int32_t TerminatedLength(const void* text) const;

    // Whether printable ASCII, tabs and line ends are the same bytes here as in ASCII. Texts of nothing else are then
    // compared, hashed and converted without asking the encoding.
    bool KeepsPlainText() const { return keepsPlainText_; }

  protected:
    explicit GEncoding(bool keepsPlainText = false) : keepsPlainText_(keepsPlainText) {}
    // For the shared objects.
    template <class T>
    static T* KeepForEver(T* encoding) {
        encoding->AddRef();
        return encoding;
    }

  private:
    bool keepsPlainText_;
};

// An encoding made of tables or by the platform. What it can't convert through UTF-16 it tries to match by glyph names.
class GCustomEncoding : public GEncoding {
  public:
    int32_t ConvertFrom(const GBuffer& in, GEncoding* source, GBuffer& out) override;
    virtual int32_t FromUnicode(const GBuffer& utf16, GBuffer& out) = 0;

  protected:
    using GEncoding::GEncoding;

  private:
    bool ConvertByGlyphNames(const GBuffer& in, GEncoding* source, GBuffer& out);
};

// The encodings that message tables may name: "WinAnsiEncoding", "MacRomanEncoding", "UnicodeEncoding",
// "ShiftJISEncoding" and "UTF8Encoding"; null for any other name.
GEncoding* GGetEncodingByName(const GBuffer& name);

// Whether the bytes are sound text of a built-in encoding; always true of any other one.
bool GIsLosslessText(const GBuffer& bytes, GEncoding* encoding);
