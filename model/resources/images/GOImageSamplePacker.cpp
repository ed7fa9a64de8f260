#include "model/resources/images/GOImageSamplePacker.h"

#include <algorithm>

#include "foundation/GGuards.h"

GOImageSamplePacker::GOImageSamplePacker(const GOColorSpaceResource& space, int32_t bitsPerComponent)
    : bits_(std::clamp(bitsPerComponent, 1, 16)) {
    space.GetDefaultDecode(ranges_);
}

const GBuffer& GOImageSamplePacker::Pack(const GArray<double>& components) {
    packed_.SetLength(0);
    const int32_t highest = (1 << bits_) - 1;
    uint32_t pending = 0;
    int32_t pendingBits = 0;
    for (int32_t i = 0; i < std::min(components.GetCount(), ranges_.GetCount()); ++i) {
        const auto [low, high] = ranges_[i];
        const double scaled = high == low ? 0 : (components[i] - low) * highest / (high - low);
        pending = pending << bits_ | static_cast<uint32_t>(std::clamp(GToInt32(scaled + 0.5), 0, highest));
        for (pendingBits += bits_; pendingBits >= 8; pendingBits -= 8) {
            packed_.AppendByte(static_cast<uint8_t>(pending >> (pendingBits - 8)));
        }
    }
    if (pendingBits > 0) packed_.AppendByte(static_cast<uint8_t>(pending << (8 - pendingBits)));
    return packed_;
}
