#pragma once

#include <atomic>
#include <cstdint>

#include "foundation/memory/GBuffer.h"
#include "platform/system/PUNIXSharedSegment.h"

// A lock between the processes of one user, held by process id: it excludes neither threads nor other objects of the
// same process, and who holds it must not lock it again. A waiter takes it over from a process that has died.
//
// It lives in a shared segment of 80 bytes, int32 fields in the machine's byte order:
//
//      0  "MUTX", written last by the creator
//      4  version, 1
//      8  number of open handles, 0 while the segment is being removed
//     12  process that holds the lock, or 0
//     16  process that changes the number of handles, or 0
//     20  unused
class PUNIXIPMutexImp : GNonCopyable {
  public:
    // Throws 40201 for a name that is empty or longer than 29 characters, 40200 when the lock can't be had, 40170,
    // 40167 and 40154 for a segment that can't be sized, mapped or understood.
    explicit PUNIXIPMutexImp(const GBuffer& name);
    ~PUNIXIPMutexImp() { Close(); }

    void Lock() { SpinLock(GetFields().owner); }
    void Unlock() { GetFields().owner.store(0, std::memory_order_release); }

    // Takes away handles that died with their processes.
    void DropHandles(int32_t count);
    // For the lock of a process that has died.
    static void RemoveName(const GBuffer& name) { PUNIXSharedSegment::RemoveName(name.GetCString()); }

  private:
    struct Fields {
        std::atomic<int32_t> magic;
        std::atomic<int32_t> version;
        std::atomic<int32_t> handles;
        std::atomic<int32_t> owner;
        std::atomic<int32_t> guard;
        int32_t unused[15];
    };

    Fields& GetFields() const { return *static_cast<Fields*>(segment_.GetMemory()); }
    bool TryOpen();
    bool TryCreate();
    bool WaitUntilReady();
    void Close();
    static void SpinLock(std::atomic<int32_t>& field);

    PUNIXSharedSegment segment_;
};
