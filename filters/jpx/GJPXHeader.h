#pragma once

#include <cstdint>
#include <optional>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GOutStream;

struct GJPXColorSpec {
    // 1 enumerated, 2 and 3 an ICC profile.
    uint8_t method = 0;
    int8_t precedence = 0;
    uint8_t approximation = 0;
    // 12 CMYK, 14 CIELab, 16 sRGB, 17 greyscale.
    int32_t enumeratedColorSpace = 0;
    GBuffer profile;
};

struct GJPXComponentMapping {
    uint16_t component = 0;
    // 0 direct, 1 through the palette.
    uint8_t type = 0;
    uint8_t paletteColumn = 0;
};

struct GJPXChannelDefinition {
    uint16_t channel = 0;
    // 0 colour, 1 opacity, 2 premultiplied opacity.
    uint16_t type = 0;
    uint16_t association = 0;
};

// What the boxes of a JP2 or JPX file say of its image.
class GJPXHeader : public GRefCount {
  public:
    uint16_t components = 0;
    uint32_t height = 0;
    uint32_t width = 0;
    // 0 when the components differ in it.
    uint8_t bitDepth = 0;
    // The best one first. No list at all makes WriteJP2Header choose by the number of components.
    std::optional<GArray<GJPXColorSpec>> colorSpecs;
    uint16_t paletteEntries = 0;
    uint8_t paletteColumns = 0;
    // Entry after entry, the columns of each side by side.
    GBuffer paletteData;
    GArray<GJPXComponentMapping> componentMappings;
    GArray<GJPXChannelDefinition> channelDefinitions;
    // The content of the resolution box as it stands.
    GBuffer resolution;

    GJPXHeader();

    // The profile of the first colour specification, or an empty buffer.
    const GBuffer& GetICCProfile() const;
    // 12, 14, 16 or 17; 0 when the colours are described by a profile, -1 when by nothing known.
    int32_t GetEnumeratedColorSpace() const;
    // colorSpace is one of those numbers; 0 takes the profile, -1 drops the list.
    void SetColorSpecs(int32_t colorSpace, const GBuffer& profile);
};

// The settings of the JPEG 2000 encoder.
struct GJPXEncodeOptions {
    double rate = 0;
    int32_t lossy = 1;

    void Init(double newRate);
};
using GJPXEncodeParams = GJPXEncodeOptions;

// Writes everything of a JP2 file that precedes the code stream.
void WriteJP2Header(const GJPXHeader& header, GOutStream& out);
