#include "foundation/GProtectedText.h"

#include "foundation/GASCIIEncoding.h"
#include "foundation/GException.h"
#include "foundation/GHexDecode.h"
#include "foundation/GMemoryInStream.h"
#include "foundation/GString.h"
#include "foundation/GUTF8Encoding.h"

int32_t GDecryptInStream::Read(GBuffer& out, int32_t max) {
    int32_t count = source_.Read(out, max);
    char* data = out.GetWritableData();
    for (int32_t i = 0; i < count; ++i) data[i] = static_cast<char>(GUnprotectByte(static_cast<uint8_t>(data[i])));
    return count;
}

GString GDecodeProtectedText(const GString& text) try {
    GBuffer digits = text.EncodeToBuffer(GASCIIEncoding::GetGlobal());
    GMemoryInStream characters(digits);
    GHexDecode bytes(characters);
    GDecryptInStream plain(bytes);
    GBuffer utf8;
    plain.Read(utf8, digits.GetLength());
    return GString(utf8, GUTF8Encoding::GetGlobal(), true);
} catch (const GException&) {
    return GString();
}
