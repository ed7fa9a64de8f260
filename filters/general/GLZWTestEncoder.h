#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "filters/bits/GBitWriter.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GMemoryOutStream.h"

// LZW data for tests and benchmarks; the system itself writes none. The table is cleared when it holds clearAt codes,
// which beyond 4096 is never.
inline GBuffer GEncodeLZW(std::string_view bytes, int earlyChange, int clearAt) {
    GBuffer out;
    GMemoryOutStream target(out);
    GBitWriter bits(&target);
    // The code of a string made longer by one byte, or 0.
    std::vector<uint16_t> longer;
    int next = 0;
    int width = 9;
    const auto clear = [&] {
        bits.Write(256, width);
        longer.assign(4096 * 256, 0);
        next = 258;
        width = 9;
    };
    const auto write = [&](int code) {
        bits.Write(static_cast<uint32_t>(code), width);
        // The decoder makes its entries one code later.
        if (next < 4096 && next + earlyChange == 1 << width && width < 12) width++;
    };
    clear();
    int code = -1;
    for (char character : bytes) {
        const int byte = static_cast<uint8_t>(character);
        if (code < 0) {
            code = byte;
            continue;
        }
        uint16_t& extended = longer[static_cast<size_t>(code * 256 + byte)];
        if (extended) {
            code = extended;
            continue;
        }
        write(code);
        if (next < 4096) extended = static_cast<uint16_t>(next++);
        if (next == clearAt) clear();
        code = byte;
    }
    if (code >= 0) write(code);
    bits.Write(257, width);
    bits.Flush();
    return out;
}
