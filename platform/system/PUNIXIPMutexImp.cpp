#include "platform/system/PUNIXIPMutexImp.h"

#include <unistd.h>

#include "foundation/messages/GException.h"
#include "platform/GPlatform.h"
#include "platform/GPlatformErrors.h"
#include "platform/GStopwatch.h"
#include "platform/system/PMacXProcessInfo.h"

namespace {

constexpr int32_t kMagic = 0x4D555458;
constexpr int32_t kVersion = 1;
constexpr int32_t kLongestName = 29;

// Creating takes microseconds. A segment that isn't ready by then was left behind by a process that died over it.
constexpr double kSecondsToCreate = 2;
// Only a name that changes hands all the time could make a start fail so often.
constexpr int32_t kMostTries = 1000;

}  // namespace

PUNIXIPMutexImp::PUNIXIPMutexImp(const GBuffer& name) : segment_(name.GetCString()) {
    static_assert(sizeof(Fields) == 80);
    if (name.IsEmpty() || name.GetLength() > kLongestName) throw GSimpleException(kErrorIPMutexName);
    // Between looking for the lock and creating it, another process may create or remove it; then both begin again.
    for (int32_t tries = 0; tries < kMostTries; ++tries)
        if (TryOpen() || TryCreate()) return;
    throw GSimpleException(kErrorIPMutexCreate);
}

bool PUNIXIPMutexImp::TryCreate() {
    if (!segment_.Create()) return false;
    if (!segment_.SetSize(sizeof(Fields))) {
        segment_.Unlink();
        throw GSimpleException(kErrorSharedMemoryResize);
    }
    if (!segment_.Map(sizeof(Fields))) {
        segment_.Unlink();
        throw GSimpleException(kErrorSharedMemoryMap);
    }
    GetFields().handles = 1;
    GetFields().version = kVersion;
    GetFields().magic = kMagic;
    // False if it took so long that somebody gave the segment up.
    return segment_.IsNamed();
}

bool PUNIXIPMutexImp::TryOpen() {
    if (!segment_.OpenExisting()) return false;
    if (!WaitUntilReady()) {
        segment_.Unlink();
        segment_.Close();
        return false;
    }
    Fields& fields = GetFields();
    if (fields.version != kVersion) throw GSimpleException(kErrorIPCVersion);
    SpinLock(fields.guard);
    const bool isAlive = fields.handles > 0;
    if (isAlive)
        ++fields.handles;
    else
        segment_.Unlink();
    fields.guard = 0;
    if (!isAlive) segment_.Close();
    return isAlive;
}

bool PUNIXIPMutexImp::WaitUntilReady() {
    GStopwatch stopwatch;
    stopwatch.Start();
    do {
        if ((segment_.GetMemory() || segment_.Map(sizeof(Fields))) && GetFields().magic == kMagic) return true;
        GSleepMilliseconds(1);
    } while (stopwatch.Elapsed() < kSecondsToCreate);
    return false;
}

void PUNIXIPMutexImp::Close() {
    Fields& fields = GetFields();
    SpinLock(fields.guard);
    if (fields.handles < 2) {
        fields.handles = 0;
        segment_.Unlink();
    } else {
        --fields.handles;
    }
    fields.guard = 0;
}

void PUNIXIPMutexImp::DropHandles(int32_t count) {
    Fields& fields = GetFields();
    SpinLock(fields.guard);
    // This object has one itself.
    fields.handles = fields.handles - count < 1 ? 1 : fields.handles - count;
    fields.guard = 0;
}

void PUNIXIPMutexImp::SpinLock(std::atomic<int32_t>& field) {
    const int32_t self = getpid();
    GStopwatch stopwatch;
    for (int32_t second = 0;;) {
        int32_t expected = 0;
        if (field.compare_exchange_strong(expected, self)) return;
        stopwatch.Start();
        const int32_t now = static_cast<int32_t>(stopwatch.Elapsed());
        if (now != second && !PMacXProcessInfo::IsRunning(expected) && field.compare_exchange_strong(expected, self))
            return;
        second = now;
        GSleepMilliseconds(1);
    }
}
