#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GADoc;
class GInStream;
class GOColorSpaceResource;

// Answers what can be known of an embedded profile without a colour engine. For the colour space it reads only the
// start of the stream. A profile that ends early just lacks what would come.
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
    // The first ones, as far as there are that many.
    GBuffer ReadBytes(int32_t count);

    std::unique_ptr<GInStream> stream_;
};

// The next four bytes, most significant first. False when there are fewer; the value is then 0.
bool GReadBigEndianUInt32(GInStream& stream, uint32_t& value);
