#include "filters/jpx/GJPXParser.h"

#include <algorithm>
#include <cstring>
#include <string_view>

#include "filters/jpx/GJPXBoxTypes.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/messages/GLimitException.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GMemoryInStream.h"

namespace {
constexpr int32_t kReadSize = 1048576;
}

uint32_t GJPXBoxReader::ReadTopBox() {
    box_.SetLength(0);
    position_ = nextBox_ = 0;
    if (atEnd_ || source_.Read(box_, 8) != 8) return 0;
    int64_t length = ReadUInt32();
    const uint32_t type = ReadUInt32();
    if (length == 0) {
        atEnd_ = true;
        length = INT64_MAX;
    } else if (length == 1) {
        if (source_.Read(box_, 8) != 8) throw GSimpleException(kErrorUnexpectedEnd);
        position_ = 0;
        length = ReadLongLength() - 16;
    } else {
        length -= 8;
    }
    if (length < 0) throw GSimpleException(kErrorUnexpectedEnd);
    ReadContent(length, atEnd_ || type == kJPXCodeStreamBox);
    position_ = 0;
    boxLength_ = box_.GetLength();
    return type;
}

// Takes memory for what comes and not for what is claimed.
void GJPXBoxReader::ReadContent(int64_t length, bool mayBeShort) {
    box_.SetLength(0);
    GBuffer chunk;
    while (length > 0) {
        const int32_t count = source_.Read(chunk, static_cast<int32_t>(std::min<int64_t>(length, kReadSize)));
        if (count <= 0) break;
        if (box_.GetLength() >= kMaxDataInMemory) throw GLimitException();
        box_ += chunk;
        length -= count;
    }
    if (length > 0 && !mayBeShort) throw GSimpleException(kErrorUnexpectedEnd);
}

uint32_t GJPXBoxReader::NextBox() {
    position_ = nextBox_;
    if (position_ >= box_.GetLength()) return 0;
    const int32_t start = position_;
    int64_t length = ReadUInt32();
    const uint32_t type = ReadUInt32();
    if (length == 1) length = ReadLongLength();
    if (length == 0) {
        atEnd_ = true;
        length = box_.GetLength() - start;
    }
    if (length < position_ - start || length > box_.GetLength() - start) throw GSimpleException(kErrorUnexpectedEnd);
    nextBox_ = start + static_cast<int32_t>(length);
    boxLength_ = nextBox_ - position_;
    return type;
}

uint64_t GJPXBoxReader::ReadNumber(int32_t size) {
    if (box_.GetLength() - position_ < size) throw GSimpleException(kErrorUnexpectedEnd);
    const uint64_t number = GReadBigEndian(box_.GetBytes() + position_, size);
    position_ += size;
    return number;
}

int64_t GJPXBoxReader::ReadLongLength() {
    const uint64_t length = ReadUInt64();
    if (length > INT64_MAX) throw GSimpleException(kErrorUnexpectedEnd);
    return static_cast<int64_t>(length);
}

int32_t GJPXBoxReader::Skip(int32_t count) {
    const int32_t last = std::max(box_.GetLength() - 1, 0);
    const int32_t passed = count <= box_.GetLength() - position_ ? std::max(count, 0) : std::max(last - position_, 0);
    position_ += passed;
    return passed;
}

GBuffer GJPXBoxReader::CopyBytes(int32_t count) const {
    return {box_.GetData() + position_, std::clamp(count, 0, box_.GetLength() - position_)};
}

GJPXParser::GJPXParser(GInStream& source, std::unique_ptr<GInStream>& codeStream)
    : GJPXBoxReader(source), header_(GMakeShared<GJPXHeader>()) {
    // The first box is the same in all files. What begins with anything else isn't read for its length.
    constexpr std::string_view kSignature("\0\0\0\x0cjP  \x0d\x0a\x87\x0a", 12);
    GBuffer signature;
    valid_ = source.Read(signature, kSignature.size()) > 0 && signature.GetView() == kSignature;
    if (!valid_) return;
    while (ReadBox(ReadTopBox(), codeStream)) {
    }
    std::stable_sort(header_->colorSpecs->begin(), header_->colorSpecs->end(),
                     [](const GJPXColorSpec& a, const GJPXColorSpec& b) {
                         if (a.precedence != b.precedence) return a.precedence > b.precedence;
                         return a.approximation < b.approximation;
                     });
}

// False ends the reading.
bool GJPXParser::ReadBox(uint32_t type, std::unique_ptr<GInStream>& codeStream) {
    switch (type) {
        case 0:
            return false;
        case kJPXFileTypeBox:
            return ReadFileType();
        case kJPXHeaderBox:
            return ReadHeaderBoxes();
        case kJPXCodeStreamBox:
            codeStream = std::make_unique<GMemoryInStream>(CopyBytes(GetBoxLength()));
            return true;
        default:
            return true;
    }
}

bool GJPXParser::ReadFileType() {
    if (ReadUInt32() == kJP2Brand) return true;
    ReadUInt32();
    for (int32_t rest = GetBoxLength() - 8; rest >= 4; rest -= 4) {
        const uint32_t brand = ReadUInt32();
        if (brand == kJP2Brand || brand == kJPXBaselineBrand) return true;
    }
    return false;
}

bool GJPXParser::ReadHeaderBoxes() {
    while (const uint32_t type = NextBox()) {
        if (!ReadHeaderBox(type)) return false;
    }
    return true;
}

bool GJPXParser::ReadHeaderBox(uint32_t type) {
    switch (type) {
        case kJPXImageHeaderBox:
            return ReadImageHeader();
        // Components of different depths.
        case kJPXBitsPerComponentBox:
            return false;
        case kJPXPaletteBox:
            return ReadPalette();
        case kJPXColorBox:
            ReadColorSpec();
            return true;
        case kJPXComponentMappingBox:
            ReadComponentMappings();
            return true;
        case kJPXChannelDefinitionBox:
            ReadChannelDefinitions();
            return true;
        case kJPXResolutionBox:
            header_->resolution = CopyBytes(GetBoxLength());
            return true;
        default:
            return true;
    }
}

bool GJPXParser::ReadImageHeader() {
    static constexpr uint8_t kCompression = 7;
    if (GetBoxLength() != 14) return false;
    header_->height = ReadUInt32();
    header_->width = ReadUInt32();
    header_->components = ReadUInt16();
    // The top bit tells signed samples; 255 stands for components that differ.
    const uint8_t depth = ReadUInt8();
    header_->bitDepth = depth == 255 || depth == 254 ? 0 : (depth + 1) & 0x7f;
    return ReadUInt8() == kCompression;
}

void GJPXParser::ReadColorSpec() {
    GJPXColorSpec spec;
    spec.method = ReadUInt8();
    spec.precedence = static_cast<int8_t>(ReadUInt8());
    spec.approximation = ReadUInt8();
    if (spec.method == 1) {
        spec.enumeratedColorSpace = static_cast<int32_t>(ReadUInt32());
    } else {
        spec.profile = CopyBytes(GetBoxLength() - 3);
    }
    header_->colorSpecs->Append(std::move(spec));
}

bool GJPXParser::ReadPalette() {
    header_->paletteEntries = ReadUInt16();
    header_->paletteColumns = ReadUInt8();
    if (header_->paletteEntries > 256) return false;
    for (int32_t i = 0; i < header_->paletteColumns; i++) {
        const uint8_t depth = static_cast<uint8_t>(ReadUInt8() + 1);
        if (depth > 128 || depth != header_->bitDepth) return false;
    }
    header_->paletteData = CopyBytes(GetBoxLength() - header_->paletteColumns - 3);
    const int32_t entryBytes = header_->paletteColumns * ((header_->bitDepth + 7) / 8);
    return header_->paletteData.GetLength() >= header_->paletteEntries * entryBytes;
}

void GJPXParser::ReadComponentMappings() {
    for (int32_t rest = GetBoxLength(); rest > 0; rest -= 4) {
        const uint16_t component = ReadUInt16();
        const uint8_t type = ReadUInt8();
        header_->componentMappings.Append({component, type, ReadUInt8()});
    }
}

void GJPXParser::ReadChannelDefinitions() {
    for (int32_t rest = ReadUInt16(); rest > 0; rest--) {
        const uint16_t channel = ReadUInt16();
        const uint16_t type = ReadUInt16();
        header_->channelDefinitions.Append({channel, type, ReadUInt16()});
    }
}

// A code stream begins with a marker of two bytes. Its other segments tell their length behind their marker. That of a
// tile-part is short and ends with the tile's number (2 bytes), the size of the whole tile-part (4), its index and
// their count; 0 leaves the last size, and every count, to the decoder.
void GLeaveJPXTilePartsOpen(GBuffer& codeStream) {
    constexpr uint8_t kMarker = 0xff, kStartOfTilePart = 0x90, kStartOfData = 0x93;
    const int32_t length = codeStream.GetLength();
    auto* const bytes = reinterpret_cast<uint8_t*>(codeStream.GetWritableData());
    uint8_t* lastSize = nullptr;
    for (int64_t at = 2; at + 12 <= length && bytes[at] == kMarker && bytes[at + 1] != kStartOfData;) {
        if (bytes[at + 1] != kStartOfTilePart) {
            at += 2 + static_cast<int64_t>(GReadBigEndian(bytes + at + 2, 2));
            continue;
        }
        bytes[at + 11] = 0;
        lastSize = bytes + at + 6;
        const int64_t size = GReadBigEndian32(lastSize);
        if (size < 12) break;
        at += size;
    }
    if (lastSize) std::memset(lastSize, 0, 4);
}
