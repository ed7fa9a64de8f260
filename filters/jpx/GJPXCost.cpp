#include "filters/jpx/GJPXCost.h"

#include <algorithm>
#include <cmath>

#include "foundation/memory/GBigEndian.h"
#include "foundation/memory/GBuffer.h"

// A code stream is a row of segments: a marker of two bytes, a length that counts itself, and fields. The first tells
// the sizes of image and tiles. Coding styles, for all components or for one, tell how a tile is divided; they may
// stand in the main header and in that of every tile-part, whose first segment tells where the next part begins.

namespace {

enum Marker { kSizes = 0xff51, kStyle = 0xff52, kComponentStyle = 0xff53, kTilePart = 0xff90, kData = 0xff93 };

// Measured with OpenJPEG 2.5. A packet costs little memory, but time.
constexpr double kTileBytes = 9000, kTileComponentBytes = 1100, kPrecinctBytes = 600, kBlockBytes = 450;
constexpr double kPacketBytes = 16;

class Estimator {
  public:
    explicit Estimator(const GBuffer& data) : data_(data) {}

    double Estimate() {
        int64_t nextPart = 0;
        for (int64_t at = 2; at < data_.GetLength();) {
            const int64_t marker = Read(at, 2), fields = at + 4;
            if (marker == kSizes && components_ == 0) ReadSizes(fields);
            if (marker == kStyle) ReadStyle(fields);
            if (marker == kComponentStyle) ReadComponentStyle(fields);
            if (marker == kTilePart) nextPart = at + Read(fields + 2, 4);
            if (marker == kData && nextPart <= at) break;
            at = marker == kData ? nextPart : at + 2 + Read(at + 2, 2);
        }
        // Precincts and blocks are kept for one tile at a time.
        const double packets = tiles_ * components_ * precincts_ * layers_;
        return tiles_ * (kTileBytes + components_ * kTileComponentBytes) + packets * kPacketBytes +
               components_ * (precincts_ * kPrecinctBytes + blocks_ * kBlockBytes);
    }

  private:
    // 0 behind the end.
    int64_t Read(int64_t at, int32_t size) const {
        return at + size <= data_.GetLength() ? static_cast<int64_t>(GReadBigEndian(data_.GetBytes() + at, size)) : 0;
    }

    // A profile; the far and the near corner of the image; size and corner of the first tile; the components.
    void ReadSizes(int64_t at) {
        tiles_ = 1;
        for (const int32_t axis : {0, 1}) {
            const auto field = [&](int32_t index) {
                return static_cast<double>(Read(at + 2 + 8 * index + 4 * axis, 4));
            };
            tileSize_[axis] = std::max(std::min(field(2), field(0) - field(1)), 1.0);
            tiles_ *= std::max(std::ceil((field(0) - field(3)) / std::max(field(2), 1.0)), 1.0);
        }
        components_ = static_cast<double>(Read(at + 34, 2));
    }

    void ReadStyle(int64_t at) {
        layers_ = std::max(layers_, static_cast<double>(Read(at + 2, 2)));
        ReadDivision(at + 5, Read(at, 1) & 1);
    }

    void ReadComponentStyle(int64_t at) {
        const int64_t flags = at + (components_ > 256 ? 2 : 1);
        ReadDivision(flags + 1, Read(flags, 1) & 1);
    }

    // How often the tile is halved; the sides of a block; two bytes of flags; the sides of a precinct at each
    // resolution, the smallest first. Sides are powers of 2. The finest division that is met counts for all.
    void ReadDivision(int64_t at, bool hasPrecincts) {
        const int64_t levels = std::min<int64_t>(Read(at, 1), 32);
        double precincts = 0, blocks = 0;
        for (int64_t resolution = 0; resolution <= levels; ++resolution) {
            const int64_t sides = hasPrecincts ? Read(at + 5 + resolution, 1) : 0xff;
            const int64_t x = sides & 15, y = sides >> 4, halvings = levels - resolution;
            precincts += CountCells(halvings + x, halvings + y);
            // What a resolution adds to the one below are three bands of half its size.
            const int64_t band = resolution > 0;
            blocks += (band ? 3 : 1) * CountCells(halvings + std::min(x, Read(at + 1, 1) + 2 + band),
                                                  halvings + std::min(y, Read(at + 2, 1) + 2 + band));
        }
        precincts_ = std::max(precincts_, precincts);
        blocks_ = std::max(blocks_, blocks);
    }

    // Cells with sides of these powers of 2 in a tile.
    double CountCells(int64_t x, int64_t y) const {
        return std::ceil(std::ldexp(tileSize_[0], static_cast<int>(-x))) *
               std::ceil(std::ldexp(tileSize_[1], static_cast<int>(-y)));
    }

    const GBuffer& data_;
    double tileSize_[2] = {1, 1};
    double tiles_ = 0, components_ = 0, layers_ = 1;
    double precincts_ = 0, blocks_ = 0;  // of one component of one tile
};

}  // namespace

int64_t GEstimateJPXRecordBytes(const GBuffer& codeStream) {
    constexpr double kMoreThanThereIs = 1e15;
    return static_cast<int64_t>(std::min(Estimator(codeStream).Estimate(), kMoreThanThereIs));
}
