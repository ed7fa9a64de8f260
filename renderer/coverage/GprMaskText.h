#pragma once

#include <string>

#include "renderer/coverage/GprScanlines.h"

// A mask as text for tests: a row of hexadecimal digits for each row of pixels, '.' for none and 'f' for full.
inline std::string GprMaskText(const GprScanlines& mask, const GprPixelRect& area) {
    std::string text(static_cast<size_t>((area.Width() + 1) * area.Height()), '.');
    for (int32_t y = 0; y < area.Height(); ++y) text[static_cast<size_t>((y + 1) * (area.Width() + 1) - 1)] = '\n';
    for (const auto& row : mask.GetRows()) {
        for (uint32_t i = 0; i < row.count; ++i) {
            const GprScanlines::Span& span = mask.GetSpans(row)[i];
            for (int32_t x = span.x; x < span.End(); ++x) {
                const uint8_t cover = mask.GetCovers(span)[span.IsSolid() ? 0 : x - span.x];
                if (!cover || x < area.x0 || x >= area.x1 || row.y < area.y0 || row.y >= area.y1) continue;
                text[static_cast<size_t>((row.y - area.y0) * (area.Width() + 1) + x - area.x0)] =
                    "0123456789abcdef"[cover / 16];
            }
        }
    }
    return text;
}
