#include "fonts/formats/encodings/GFEncodingBase.h"

namespace {

struct MacRomanTT : GFixedEncoding {
    MacRomanTT() : GFixedEncoding(kMacRomanTTTable) {}
};

template <class Encoding>
GEncoding* GetShared() {
    static const GSharedObject<GEncoding>& encoding = *new GSharedObject<GEncoding>(new Encoding);
    return encoding.Get();
}

}  // namespace

GEncoding* GFGetSymbolBaseEncoding() {
    return GetShared<GFEncodingBaseSymbol>();
}
GEncoding* GFGetZapfDingbatsBaseEncoding() {
    return GetShared<GFEncodingBaseZapfDingbats>();
}
GEncoding* GFGetMacRomanTTEncoding() {
    return GetShared<MacRomanTT>();
}
