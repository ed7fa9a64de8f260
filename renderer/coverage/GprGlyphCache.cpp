#include "renderer/coverage/GprGlyphCache.h"

#include <bit>
#include <cmath>

#include "model/resources/fonts/GOFontResource.h"

namespace {

constexpr double kFarthestKept = 40;  // pixels from the origin of a glyph
constexpr double kPhases = 4;         // places that are told apart in a pixel, each way
constexpr size_t kMostMasks = 20000;

// Two numbers in one word, precise enough for text of the largest kept size.
uint64_t Packed(double a, double b) {
    return uint64_t{std::bit_cast<uint32_t>(static_cast<float>(a))} << 32 |
           std::bit_cast<uint32_t>(static_cast<float>(b));
}

}  // namespace

size_t GprGlyphCache::Hash::operator()(const Key& key) const {
    uint64_t hash = 0;
    for (uint64_t part : key.parts) hash = (std::rotl(hash, 23) ^ part) * 0x9E3779B97F4A7C15u;
    return hash ^ hash >> 32;
}

bool GprGlyphCache::Keeps(const GRect& bounds) {
    return bounds.x0 > -kFarthestKept && bounds.y0 > -kFarthestKept && bounds.x1 < kFarthestKept &&
           bounds.y1 < kFarthestKept;
}

bool GprGlyphCache::Locate(GOFontResource& font, uint32_t code, const GMatrix& matrix, Place& place) {
    if (!(std::abs(matrix.e) < 1e6 && std::abs(matrix.f) < 1e6)) return false;
    const double x = std::floor(matrix.e * kPhases + 0.5), y = std::floor(matrix.f * kPhases + 0.5);
    place.x = static_cast<int32_t>(std::floor(x / kPhases)), place.y = static_cast<int32_t>(std::floor(y / kPhases));
    place.matrix = matrix;
    place.matrix.e = x / kPhases - place.x, place.matrix.f = y / kPhases - place.y;
    const uint64_t phase = static_cast<uint64_t>((place.matrix.e * kPhases + place.matrix.f) * kPhases);
    place.key = {{reinterpret_cast<uintptr_t>(&font), uint64_t{code} << 8 | phase, Packed(matrix.a, matrix.b),
                  Packed(matrix.c, matrix.d)}};
    return true;
}

GprMask GprGlyphCache::Find(const Place& place) const {
    const auto found = masks_.find(place.key);
    return found == masks_.end() ? nullptr : found->second;
}

GprScanlines& GprGlyphCache::Add(GOFontResource& font, const Place& place) {
    if (masks_.size() >= kMostMasks) masks_.clear();
    if (fonts_.empty() || !(fonts_.back() == &font)) fonts_.push_back(GSharedObject<GOFontResource>(&font));
    return *(masks_[place.key] = GMakeShared<GprScanlines>());
}
