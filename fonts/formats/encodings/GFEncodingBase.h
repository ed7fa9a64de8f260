#pragma once

#include "foundation/encodings/GStandardEncodings.h"

extern const GEncodingTable kSymbolTable;
extern const GEncodingTable kZapfDingbatsTable;
extern const GEncodingTable kMacRomanTTTable;

// The encodings that the standard fonts Symbol and ZapfDingbats have of their own. No PDF can name them.
class GFEncodingBaseSymbol : public GFixedEncoding {
  public:
    GFEncodingBaseSymbol() : GFixedEncoding(kSymbolTable) {}
};
class GFEncodingBaseZapfDingbats : public GFixedEncoding {
  public:
    GFEncodingBaseZapfDingbats() : GFixedEncoding(kZapfDingbatsTable) {}
};

// These are made when first asked for and never destroyed.
GEncoding* GFGetSymbolBaseEncoding();
GEncoding* GFGetZapfDingbatsBaseEncoding();
// Macintosh text in TrueType fonts. Unlike MacRomanEncoding it has mathematical signs, and the Euro in place of the
// currency sign.
GEncoding* GFGetMacRomanTTEncoding();
