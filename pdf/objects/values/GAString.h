#pragma once

#include "pdf/objects/values/GAObject.h"

class GBuffer;
class GString;

class GAString : public GAObject {
  public:
    GAString() = default;
    explicit GAString(GAStringImp* imp);
    GAString(const GADoc& doc, const GBuffer& bytes, GAStorage storage);
    // Stored in PDFDocEncoding when that has every character and its bytes begin with no mark of another encoding, else
    // as UTF-16BE with its mark.
    GAString(const GADoc& doc, const GString& text, GAStorage storage);

    GBuffer GetBytes() const;
    // Valid while the string lives: for those who look at the bytes at once.
    const GBuffer& PeekBytes() const;
    GString GetText() const;
    // Whether the string is written in hexadecimal form.
    bool IsHex() const;
    void SetHex(bool hex) const;

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};
