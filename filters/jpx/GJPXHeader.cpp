#include "filters/jpx/GJPXHeader.h"

#include "filters/jpx/GJPXBoxTypes.h"
#include "foundation/streams/GOutStream.h"

namespace {

constexpr int32_t kCMYK = 12;
constexpr int32_t kCIELab = 14;
constexpr int32_t kRGB = 16;
constexpr int32_t kGrey = 17;

bool IsKnownColorSpace(int32_t colorSpace) {
    return colorSpace == kCMYK || colorSpace == kCIELab || colorSpace == kRGB || colorSpace == kGrey;
}

bool HasProfile(const GJPXColorSpec& spec) {
    return spec.method == 2 || spec.method == 3;
}

// A box in the making: numbers go in with their most significant byte first, the length when it is closed.
class Box {
  public:
    explicit Box(uint32_t type) { Add(0, 4).Add(type, 4); }

    Box& Add(uint32_t number, int32_t size) {
        for (int32_t i = size - 1; i >= 0; i--) bytes_.AppendByte(static_cast<uint8_t>(number >> (8 * i)));
        return *this;
    }
    Box& Add(const GBuffer& bytes) {
        bytes_ += bytes;
        return *this;
    }
    const GBuffer& Close() {
        const uint32_t length = static_cast<uint32_t>(bytes_.GetLength());
        char* start = bytes_.GetWritableData();
        for (int32_t i = 0; i < 4; i++) start[i] = static_cast<char>(length >> (24 - 8 * i));
        return bytes_;
    }
    // Length 0 stands for the rest of the file.
    const GBuffer& LeaveOpen() const { return bytes_; }

  private:
    GBuffer bytes_;
};

Box MakeColorBox(const GJPXColorSpec& spec, uint8_t bitDepth) {
    Box box(kJPXColorBox);
    box.Add(spec.method, 1).Add(static_cast<uint8_t>(spec.precedence), 1).Add(spec.approximation, 1);
    if (spec.method != 1) return box.Add(spec.profile);
    box.Add(static_cast<uint32_t>(spec.enumeratedColorSpace), 4);
    if (spec.enumeratedColorSpace == kCIELab && bitDepth <= 2) {
        // Ranges and offsets of the three components, and the illuminant D50.
        for (uint32_t number : {100, 0, 170, 1, 200, 1, 0x00443530}) box.Add(number, 4);
    }
    return box;
}

Box MakeDefaultColorBox(uint16_t components) {
    Box box(kJPXColorBox);
    const int32_t colorSpace = components == 4 ? kCMYK : components == 3 ? kRGB : components == 1 ? kGrey : 0;
    if (colorSpace != 0) return box.Add(1, 1).Add(0, 1).Add(1, 1).Add(static_cast<uint32_t>(colorSpace), 4);
    box.Add(4, 1).Add(0, 1).Add(1, 1);
    for (int i = 0; i < 4; i++) box.Add(0, 4);
    return box.Add(components, 4);
}

Box MakeHeaderBox(const GJPXHeader& header) {
    Box all(kJPXHeaderBox);
    Box image(kJPXImageHeaderBox);
    image.Add(header.height, 4).Add(header.width, 4).Add(header.components, 2).Add(header.bitDepth - 1u, 1);
    all.Add(image.Add(7, 1).Add(0, 2).Close());
    if (header.colorSpecs) {
        for (const GJPXColorSpec& spec : *header.colorSpecs) all.Add(MakeColorBox(spec, header.bitDepth).Close());
    } else {
        all.Add(MakeDefaultColorBox(header.components).Close());
    }
    if (header.paletteEntries > 0) {
        Box palette(kJPXPaletteBox);
        palette.Add(header.paletteEntries, 2).Add(header.paletteColumns, 1);
        for (int i = 0; i < header.paletteColumns; i++) palette.Add(header.bitDepth - 1u, 1);
        all.Add(palette.Add(header.paletteData).Close());
    }
    if (!header.componentMappings.IsEmpty()) {
        Box mappings(kJPXComponentMappingBox);
        for (const auto& m : header.componentMappings) {
            mappings.Add(m.component, 2).Add(m.type, 1).Add(m.paletteColumn, 1);
        }
        all.Add(mappings.Close());
    }
    if (!header.channelDefinitions.IsEmpty()) {
        Box channels(kJPXChannelDefinitionBox);
        channels.Add(static_cast<uint32_t>(header.channelDefinitions.GetCount()), 2);
        for (const auto& c : header.channelDefinitions) channels.Add(c.channel, 2).Add(c.type, 2).Add(c.association, 2);
        all.Add(channels.Close());
    }
    return all;
}

}  // namespace

GJPXHeader::GJPXHeader() {
    colorSpecs.emplace();
}

const GBuffer& GJPXHeader::GetICCProfile() const {
    static const GBuffer kNone;
    return colorSpecs && !colorSpecs->IsEmpty() && HasProfile(colorSpecs->GetFirst()) ? colorSpecs->GetFirst().profile
                                                                                      : kNone;
}

int32_t GJPXHeader::GetEnumeratedColorSpace() const {
    if (!colorSpecs || colorSpecs->IsEmpty()) return -1;
    const GJPXColorSpec& spec = colorSpecs->GetFirst();
    if (HasProfile(spec)) return 0;
    return spec.method == 1 && IsKnownColorSpace(spec.enumeratedColorSpace) ? spec.enumeratedColorSpace : -1;
}

void GJPXHeader::SetColorSpecs(int32_t colorSpace, const GBuffer& profile) {
    if (colorSpace == -1) {
        colorSpecs.reset();
        return;
    }
    if (!colorSpecs) colorSpecs.emplace();
    if (colorSpecs->IsEmpty()) colorSpecs->Append(GJPXColorSpec());
    GJPXColorSpec& spec = colorSpecs->GetFirst();
    if (IsKnownColorSpace(colorSpace)) {
        spec = {1, 0, 1, colorSpace, {}};
    } else if (colorSpace == 0) {
        spec = {3, 0, 1, 0, profile};
    }
}

void GJPXEncodeOptions::Init(double newRate) {
    rate = newRate;
    lossy = 1;
}

void WriteJP2Header(const GJPXHeader& header, GOutStream& out) {
    out.Write(Box(kJPXSignatureBox).Add(kJPXSignature, 4).Close());
    out.Write(Box(kJPXFileTypeBox)
                  .Add(kJP2Brand, 4)
                  .Add(0, 4)
                  .Add(kJP2Brand, 4)
                  .Add(kJPXBaselineBrand, 4)
                  .Add(kJPXBrand, 4)
                  .Close());

    // Which standard features a reader must know, each with its bit in the masks.
    Box requirements(kJPXRequirementsBox);
    requirements.Add(1, 1).Add(0xf8, 1).Add(0xf8, 1).Add(5, 2);
    uint32_t mask = 0x80;
    for (uint32_t feature : {1, 5, 12, 18, 44}) {
        requirements.Add(feature, 2).Add(mask, 1);
        mask >>= 1;
    }
    out.Write(requirements.Add(0, 2).Close());

    out.Write(MakeHeaderBox(header).Close());
    out.Write(Box(kJPXCodeStreamBox).LeaveOpen());
}
