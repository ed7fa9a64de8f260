#include "platform/files/GResourceForkReader.h"

#include "foundation/memory/GBigEndian.h"
#include "foundation/messages/GException.h"

static uint32_t Number(const GBuffer& bytes, int32_t offset, int32_t width) {
    return static_cast<uint32_t>(GReadBigEndian(bytes.GetBytes() + offset, width));
}

GResourceForkReader::GResourceForkReader(GInStream& stream) : stream_(stream.Clone()) {}

GBuffer GResourceForkReader::ReadAt(int64_t offset, int32_t length) {
    if (!stream_) throw GSimpleException(kErrorUnexpectedEnd);
    stream_->Reset();
    GBuffer bytes;
    if (offset < 0 || stream_->Skip(offset) != offset) throw GSimpleException(kErrorUnexpectedEnd);
    if (length > 0 && stream_->Read(bytes, length) != length) throw GSimpleException(kErrorUnexpectedEnd);
    return bytes;
}

template <class Read>
void GResourceForkReader::ReadOnce(State& state, Read read) {
    if (state == State::Read) return;
    if (state == State::Failed) throw GSimpleException(kErrorUnexpectedEnd);
    state = State::Failed;
    read();
    state = State::Read;
}

const GResourceForkReader::Header& GResourceForkReader::GetHeader() {
    ReadOnce(headerState_, [this] {
        const GBuffer bytes = ReadAt(0, 16);
        header_ = {Number(bytes, 0, 4), Number(bytes, 4, 4), Number(bytes, 8, 4), Number(bytes, 12, 4)};
    });
    return header_;
}

const GResourceForkReader::Map& GResourceForkReader::GetMap() {
    const uint32_t offset = GetHeader().mapOffset;
    ReadOnce(mapState_, [this, offset] {
        const GBuffer bytes = ReadAt(int64_t{offset} + 24, 6);
        map_ = {offset + Number(bytes, 0, 2), offset + Number(bytes, 2, 2), Number(bytes, 4, 2) + 1};
    });
    return map_;
}

GResourceForkReader::TypeEntry GResourceForkReader::GetTypeEntry(uint16_t index) {
    const Map& map = GetMap();
    if (index >= static_cast<uint16_t>(map.typeCount)) throw GSimpleException(kErrorUnexpectedEnd);
    const GBuffer bytes = ReadAt(int64_t{map.typeListOffset} + 2 + 8 * index, 8);
    return {bytes.Substring(0, 4), Number(bytes, 4, 2) + 1, map.typeListOffset + Number(bytes, 6, 2)};
}

GResourceForkReader::ResourceEntry GResourceForkReader::GetResourceEntry(const TypeEntry& type, uint32_t index) {
    constexpr uint32_t kNoName = 0xFFFF;
    const GBuffer bytes = ReadAt(int64_t{type.referenceListOffset} + int64_t{12} * index, 12);
    ResourceEntry entry;
    entry.id = static_cast<int16_t>(Number(bytes, 0, 2));
    if (const uint32_t name = Number(bytes, 2, 2); name != kNoName) {
        const int64_t offset = int64_t{GetMap().nameListOffset} + static_cast<int16_t>(name);
        entry.name = ReadAt(offset + 1, ReadAt(offset, 1)[0]);
    }
    const uint32_t data = GetHeader().dataOffset + Number(bytes, 5, 3);
    entry.dataOffset = data + 4;
    entry.dataLength = Number(ReadAt(data, 4), 0, 4);
    return entry;
}

static bool HasSoundLayout(GResourceForkReader& reader, uint32_t length) {
    const auto& header = reader.GetHeader();
    const uint32_t dataStart = header.dataOffset;
    const uint32_t dataEnd = dataStart + header.dataLength;
    const uint32_t mapStart = header.mapOffset;
    const uint32_t mapEnd = mapStart + header.mapLength;
    if (dataEnd > length || dataStart > dataEnd || mapEnd > length || mapStart > mapEnd) return false;
    if (mapEnd > dataStart && dataEnd > mapStart) return false;

    const auto& map = reader.GetMap();
    const uint32_t typeCount = static_cast<uint16_t>(map.typeCount);
    const uint32_t types = map.typeListOffset;
    const uint32_t typesEnd = types + 8 * typeCount;
    const uint32_t names = map.nameListOffset;
    if (names > length || typesEnd > length || types <= mapStart || types >= mapEnd) return false;
    if (names <= mapStart || names > mapEnd || (names >= types && names < typesEnd)) return false;

    // Lists that overlap could hold far more references than the map has room for, and keep the reader busy for hours.
    uint64_t referenceBytes = 0;
    for (uint32_t i = 0; i < typeCount; ++i) {
        const auto type = reader.GetTypeEntry(static_cast<uint16_t>(i));
        const uint32_t list = type.referenceListOffset;
        if (type.resourceCount >= length || list > length || list <= mapStart || list >= mapEnd) return false;
        if ((list >= types && list < typesEnd) || list == names || dataEnd >= length) return false;
        referenceBytes += uint64_t{12} * type.resourceCount;
        if (referenceBytes > header.mapLength) return false;
        for (uint32_t j = 0; j < type.resourceCount; ++j) {
            const auto resource = reader.GetResourceEntry(type, j);
            if (resource.dataOffset < dataStart || resource.dataLength > header.dataLength) return false;
        }
    }
    return true;
}

bool GIsResourceFork(GInStream& stream, uint32_t length) {
    try {
        GResourceForkReader reader(stream);
        return length > 0 && HasSoundLayout(reader, length);
    } catch (const GSimpleException&) {
        return false;
    }
}
