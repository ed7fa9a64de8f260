#include "foundation/text/GHexText.h"

#include "foundation/memory/GBuffer.h"

void GHexDecodeText(const char* text, int32_t length, GBuffer& out) {
    GBuffer bytes;
    uint8_t previous = 0;
    for (int32_t i = 0; i + 1 < length; i += 2) {
        const int high = GHexDigit(text[i]);
        const int low = GHexDigit(text[i + 1]);
        if (high < 0 || low < 0) break;
        const uint8_t byte = static_cast<uint8_t>(high << 4 | low);
        if (GIsBackslashByte(previous) && byte == 't') {
            bytes.SetLength(bytes.GetLength() - 1);
            bytes.AppendByte('\t');
        } else if (GIsBackslashByte(previous) && byte == 'n') {
            bytes.SetLength(bytes.GetLength() - 1);
            GBuffer lineEnd("\n", 1);
            GConvertLineEnds(lineEnd);
            bytes += lineEnd;
        } else {
            bytes.AppendByte(byte);
        }
        previous = byte;
    }
    out.Swap(bytes);
}

void GHexEncodeText(const GBuffer& bytes, GBuffer& out) {
    static constexpr char kDigits[] = "0123456789abcdef";
    for (const char byte : bytes.GetView()) {
        out.AppendByte(kDigits[static_cast<uint8_t>(byte) >> 4]);
        out.AppendByte(kDigits[byte & 15]);
    }
}
