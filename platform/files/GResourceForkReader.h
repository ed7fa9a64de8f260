#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

// Reads the classic Mac resource layout: a header, the resources' data, and a map with a list of types, a list of
// references for each type, and the names. All numbers are big-endian; offsets handed out count from the stream's
// start. Whatever lies outside the stream throws 2453.
class GResourceForkReader {
  public:
    struct Header {
        uint32_t dataOffset;
        uint32_t mapOffset;
        uint32_t dataLength;
        uint32_t mapLength;
    };
    struct Map {
        uint32_t typeListOffset;
        uint32_t nameListOffset;
        uint32_t typeCount;
    };
    struct TypeEntry {
        GBuffer type;
        uint32_t resourceCount;
        uint32_t referenceListOffset;
    };
    struct ResourceEntry {
        int16_t id;
        GBuffer name;
        uint32_t dataOffset;
        uint32_t dataLength;
    };

    // Works on a clone.
    explicit GResourceForkReader(GInStream& stream);

    const Header& GetHeader();
    const Map& GetMap();
    TypeEntry GetTypeEntry(uint16_t index);
    ResourceEntry GetResourceEntry(const TypeEntry& type, uint32_t index);

  private:
    enum class State { NotRead, Read, Failed };

    GBuffer ReadAt(int64_t offset, int32_t length);
    template <class Read>
    void ReadOnce(State& state, Read read);

    std::unique_ptr<GInStream> stream_;
    State headerState_ = State::NotRead;
    State mapState_ = State::NotRead;
    Header header_ = {};
    Map map_ = {};
};

// Whether all offsets of the fork lie where the layout allows. length is that of the stream.
bool GIsResourceFork(GInStream& stream, uint32_t length);
