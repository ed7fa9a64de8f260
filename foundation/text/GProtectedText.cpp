#include "foundation/text/GProtectedText.h"

#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GHexDecode.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GString.h"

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
    GReadFully(plain, utf8, digits.GetLength());
    return GString(utf8, GUTF8Encoding::GetGlobal(), true);
} catch (const GException&) {
    return GString();
}
