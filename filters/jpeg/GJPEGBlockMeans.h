#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/streams/GInStream.h"

// A JPEG at an eighth of its size. The first coefficient of each block is the mean of its 8 x 8 samples, so nothing has
// to be transformed, the other coefficients are only passed over, and of a progressive file most scans aren't looked
// at. Components that are stored coarser than the image stay that much coarser.
class GJPEGBlockMeans {
  public:
    // Reads sound data of 8 bits in Huffman codes, sequential or progressive. Null for all else, and where the source
    // fails: what can be saved of those is for a whole decoder to say.
    static std::unique_ptr<GJPEGBlockMeans> Read(GInStream& source);

    int32_t GetWidth() const { return (width_ + 7) / 8; }
    int32_t GetHeight() const { return (height_ + 7) / 8; }
    int32_t GetComponentCount() const { return static_cast<int32_t>(components_.size()); }
    // The components of each pixel side by side, as they are stored.
    void GetRow(int32_t y, uint8_t* out) const;

  private:
    class Reader;

    struct Component {
        int32_t id;
        int32_t across, down;  // its blocks in one unit of the image
        int32_t quantizationTable;
        int32_t quantum = 0;
        int32_t missingBits = -1;  // the low bits that later scans bring; -1 before the first scan
        std::vector<uint8_t> means = {};
        std::vector<uint16_t> coefficients = {};  // only where bits come later
    };

    GJPEGBlockMeans() = default;

    int32_t GetUnitColumns() const { return (GetWidth() + mostAcross_ - 1) / mostAcross_; }
    int32_t GetUnitRows() const { return (GetHeight() + mostDown_ - 1) / mostDown_; }

    int32_t width_ = 0;
    int32_t height_ = 0;
    int32_t mostAcross_ = 1;
    int32_t mostDown_ = 1;
    std::vector<Component> components_;
};
