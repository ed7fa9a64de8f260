#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <utility>
#include <vector>

#include "fonts/access/programs/GFFont.h"
#include "foundation/streams/GMemoryInStream.h"

// Big-endian numbers of 16 bits, as TrueType tables consist of them.
inline std::string Words(const std::vector<int32_t>& words) {
    std::string bytes;
    for (int32_t word : words) bytes += {static_cast<char>(word >> 8), static_cast<char>(word)};
    return bytes;
}

// A TrueType font of 1000 units whose glyphs are squares: glyph n has the side 100 n, and the advance 100 n + 10.
struct GFTestFont {
    struct Charmap {
        int32_t platform;
        int32_t encoding;
        std::string table;
    };

    int32_t glyphs = 4;
    std::vector<Charmap> charmaps;
    std::map<std::string, std::string> tables;  // in addition, or in place of the usual ones

    // Format 6: the glyphs of consecutive codes.
    static std::string MapFrom(int32_t first, const std::vector<int32_t>& gids) {
        const auto count = static_cast<int32_t>(gids.size());
        return Words({6, 10 + 2 * count, 0, first, count}) + Words(gids);
    }

    // start: where the font lies in its file.
    std::string Build(size_t start = 0) const {
        std::map<std::string, std::string> all = tables;
        std::string loca = Words({0});
        std::string glyf;
        std::string hmtx;
        for (int32_t gid = 0; gid < glyphs; ++gid) {
            if (gid > 0) glyf += Square(gid * 100);
            loca += Words({static_cast<int32_t>(glyf.size() / 2)});
            hmtx += Words({gid * 100 + 10, 0});
        }
        all.emplace("head", Words({1, 0, 1, 0, 0, 0, 0x5F0F, 0x3CF5, 0, 1000, 0, 0, 0, 0,
                                   0, 0, 0, 0, 0, 0, 1000,   1000,   0, 8,    2, 0, 0}));
        all.emplace("maxp", Words({1, 0, glyphs, 4, 1, 0, 0, 1, 0, 0, 0, 0, 0, 0, 0, 0}));
        all.emplace("hhea", Words({1, 0, 800, -200, 0, 1000, 0, 0, 1000, 1, 0, 0, 0, 0, 0, 0, 0, glyphs}));
        all.emplace("hmtx", hmtx);
        all.emplace("loca", loca);
        all.emplace("glyf", glyf);
        all.emplace("cmap", BuildCharmaps());
        return Join(all, start);
    }
    GFFont Open() const {
        const std::string bytes = Build();
        GMemoryInStream stream(GBuffer(bytes.data(), static_cast<int32_t>(bytes.size())));
        return GFFont(GFParsedStream(stream));
    }

  private:
    // A contour of four points on the curve, with 16-bit steps.
    static std::string Square(int32_t side) {
        return Words({1, 0, 0, side, side, 3, 0, 0x0101, 0x0101, 0, side, 0, -side, 0, 0, side, 0});
    }
    std::string BuildCharmaps() const {
        std::string header = Words({0, static_cast<int32_t>(charmaps.size())});
        std::string body;
        const size_t start = 4 + 8 * charmaps.size();
        for (const Charmap& map : charmaps) {
            header += Words({map.platform, map.encoding, 0, static_cast<int32_t>(start + body.size())});
            body += map.table;
        }
        return header + body;
    }
    static std::string Join(const std::map<std::string, std::string>& all, size_t fontStart) {
        std::string header = Words({1, 0, static_cast<int32_t>(all.size()), 0, 0, 0});
        std::string body;
        const size_t start = fontStart + header.size() + 16 * all.size();
        for (const auto& [tag, table] : all) {
            const size_t at = start + body.size();
            const auto high = [](size_t n) { return static_cast<int32_t>(n >> 16); };
            const auto low = [](size_t n) { return static_cast<int32_t>(n & 0xFFFF); };
            header += tag + Words({0, 0, high(at), low(at), high(table.size()), low(table.size())});
            body += table;
            body.resize((body.size() + 3) & ~size_t{3});
        }
        return header + body;
    }
};
