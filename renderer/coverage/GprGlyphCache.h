#pragma once

#include <cstdint>
#include <unordered_map>
#include <vector>

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GRefCount.h"
#include "renderer/coverage/GprScanlines.h"

class GOFontResource;

// Coverage masks of small glyphs, so that each is scan-converted once for all its places on the page.
//
// A mask serves every place whose fraction of a pixel is nearly the same: places are rounded to quarters of a pixel,
// which no eye can tell at the size of text that is worth keeping. Large glyphs are drawn where they are.
class GprGlyphCache {
  public:
    struct Key {
        uint64_t parts[4];
        bool operator==(const Key&) const = default;
    };
    struct Place {
        int32_t x, y;    // the whole pixels by which the mask is to be moved
        GMatrix matrix;  // under which the glyph is to be drawn when its mask is missing
        Key key;         // names the mask
    };

    // Where a glyph's mask belongs; false for a place far from any picture. The matrix takes the font's outlines to the
    // device.
    static bool Locate(GOFontResource& font, uint32_t code, const GMatrix& matrix, Place& place);
    // Whether a glyph is small enough to be kept, by its bounds under the matrix of its place.
    static bool Keeps(const GRect& bounds);

    // Empty when there is none yet.
    GprMask Find(const Place& place) const;
    // Answers the mask to write. Valid until the next call.
    GprScanlines& Add(GOFontResource& font, const Place& place);

  private:
    struct Hash {
        size_t operator()(const Key& key) const;
    };

    std::unordered_map<Key, GprMask, Hash> masks_;
    std::vector<GSharedObject<GOFontResource>> fonts_;  // keeps the addresses in the keys from being reused
};
