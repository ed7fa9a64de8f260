#pragma once

#include <cstdint>

#include "platform/system/PUNIXSharedSegment.h"

class GBuffer;

// A segment of shared memory that knows which processes use it. The last one to leave removes its name, and whoever
// opens it clears away the processes that died without leaving. It has no lock of its own: its channel holds one.
//
// int32 fields in the machine's byte order:
//
//       0  size of the whole segment
//       4  version, 1
//       8  length of the list of processes in bytes
//      12  room for 1024 process ids, one for each object that has the segment open
//    4108  data
class GIPCSharedMemory : GNonCopyable {
  public:
    static constexpr int32_t kHeaderSize = 4108;

    // Opens a segment that exists; throws 40165 when there is none.
    explicit GIPCSharedMemory(const GBuffer& name);
    // Opens it, or creates it filled with zeros. Throws 40168 when it has another size.
    GIPCSharedMemory(const GBuffer& name, int32_t dataSize, bool& created);
    ~GIPCSharedMemory();

    int32_t DataSize() const { return static_cast<int32_t>(segment_.GetMappedSize()) - kHeaderSize; }
    // No bounds are checked.
    void Read(int32_t offset, void* data, int32_t count) const;
    void Write(int32_t offset, const void* data, int32_t count);

    // Clears away what processes that died have left, as every opening does, and returns the number of their objects
    // since the last call.
    int32_t ClearDeadProcesses();

  private:
    static constexpr int32_t kMostProcesses = 1024;

    struct Header {
        int32_t totalSize;
        int32_t version;
        int32_t listLength;
        int32_t processes[kMostProcesses];
    };

    Header& GetHeader() const { return *static_cast<Header*>(segment_.GetMemory()); }
    int32_t GetProcessCount() const;
    bool OpenLiving();
    void Remove(int32_t index);
    void MapAndAttach(int32_t totalSize);

    PUNIXSharedSegment segment_;
    int32_t deadCount_ = 0;
};
