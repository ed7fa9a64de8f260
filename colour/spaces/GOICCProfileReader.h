#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GADoc;
class GInStream;
class GOColorSpaceResource;

struct GOICCTagEntry {
    uint32_t signature, offset, size;
};

// Answers what can be known of a profile without a colour engine. Big-endian: the colour space is a four-character code
// at byte 16 of the header; at 128 stand the number of tags and for each its signature, offset and size. A tag for a
// colour has X, Y and Z from byte 8 on, in 65536ths.
//
// It reads no more than it needs, and a profile that ends early just lacks what would come.
class GOICCProfileReader {
  public:
    enum ColorSpace : int32_t { kGray = 0, kRGB = 1, kCMYK = 2, kLab = 3, kOther = 4 };

    // Reads a clone of the stream.
    explicit GOICCProfileReader(GInStream& stream);
    explicit GOICCProfileReader(std::unique_ptr<GInStream> stream);
    ~GOICCProfileReader();

    ColorSpace GetColorSpace();
    // X, Y and Z; daylight and ideal black where the profile doesn't say.
    void GetWhitePoint(GArray<double>& point);
    void GetBlackPoint(GArray<double>& point);
    // The device space of the same colours, or a new Lab space in the document; null for other colours.
    GSharedObject<GOColorSpaceResource> CreateColorSpace(const GADoc& doc);

  private:
    // Replaces the buffer by at most count bytes from an offset on.
    void ReadBytes(GBuffer& bytes, int64_t offset, int32_t count);
    void ReadHeader();
    void ReadTagTable();
    void GetPoint(uint32_t signature, const double* fallback, GArray<double>& point);

    std::unique_ptr<GInStream> stream_;
    GBuffer header_;
    GArray<GOICCTagEntry> tags_;
};

// The next four bytes, most significant first. False when there are fewer; the value is then 0.
bool GReadBigEndianUInt32(GInStream& stream, uint32_t& value);
