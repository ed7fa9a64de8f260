#include "platform/messaging/GIPCSharedMemory.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "platform/GPlatformErrors.h"
#include "platform/GProcessInfo.h"

namespace {

constexpr int32_t kVersion = 1;
constexpr int32_t kLongestName = 28;  // 29 with the "/" that the system wants
constexpr int32_t kEntrySize = sizeof(int32_t);

std::string CheckName(const GBuffer& name) {
    if (name.IsEmpty() || name.GetLength() > kLongestName) throw GSimpleException(kErrorSharedMemoryName);
    return name.GetCString();
}

}  // namespace

GIPCSharedMemory::GIPCSharedMemory(const GBuffer& name) : segment_(CheckName(name)) {
    if (!OpenLiving()) throw GSimpleException(kErrorSharedMemoryOpen);
    MapAndAttach(GetHeader().totalSize);
}

GIPCSharedMemory::GIPCSharedMemory(const GBuffer& name, int32_t dataSize, bool& created) : segment_(CheckName(name)) {
    const int32_t totalSize = dataSize + kHeaderSize;
    created = !OpenLiving();
    if (created) {
        if (!segment_.Create()) throw GSimpleException(kErrorSharedMemoryCreate);
        if (!segment_.SetSize(totalSize)) {
            segment_.Unlink();
            throw GSimpleException(kErrorSharedMemoryResize);
        }
        if (!segment_.Map(kHeaderSize)) throw GSimpleException(kErrorSharedMemoryMap);
        GetHeader().totalSize = totalSize;
        GetHeader().version = kVersion;
    }
    if (GetHeader().totalSize != totalSize) throw GSimpleException(kErrorSharedMemorySize);
    MapAndAttach(totalSize);
}

GIPCSharedMemory::~GIPCSharedMemory() {
    const int32_t self = GProcessInfo::GetGlobal()->GetProcessID();
    for (int32_t i = 0; i < GetProcessCount(); ++i) {
        if (GetHeader().processes[i] != self) continue;
        Remove(i);
        break;
    }
    if (GetProcessCount() == 0) segment_.Unlink();
}

// Others write to this memory, so its numbers are checked whenever they are used.
int32_t GIPCSharedMemory::GetProcessCount() const {
    return std::clamp(GetHeader().listLength / kEntrySize, 0, kMostProcesses);
}

// Opens a segment that somebody alive uses and maps its header. Any other is removed: its users are dead, or its
// creator died before it was finished, or it is damaged.
bool GIPCSharedMemory::OpenLiving() {
    if (!segment_.OpenExisting()) return false;
    if (segment_.Map(kHeaderSize)) {
        const Header& header = GetHeader();
        const bool isSound = header.totalSize >= kHeaderSize && header.totalSize <= segment_.GetSize() &&
                             header.listLength >= 0 && header.listLength % kEntrySize == 0 &&
                             header.listLength <= static_cast<int32_t>(sizeof header.processes);
        if (isSound) deadCount_ = ClearDeadProcesses();
        if (isSound && header.listLength > 0) return true;
    }
    segment_.Unlink();
    segment_.Close();
    return false;
}

int32_t GIPCSharedMemory::ClearDeadProcesses() {
    for (int32_t i = GetProcessCount() - 1; i >= 0; --i) {
        if (GProcessInfo::GetGlobal()->IsProcessRunning(GetHeader().processes[i])) continue;
        Remove(i);
        ++deadCount_;
    }
    return std::exchange(deadCount_, 0);
}

// The last process moves into the gap.
void GIPCSharedMemory::Remove(int32_t index) {
    const int32_t last = GetProcessCount() - 1;
    GetHeader().processes[index] = GetHeader().processes[last];
    GetHeader().listLength = last * kEntrySize;
}

void GIPCSharedMemory::MapAndAttach(int32_t totalSize) {
    if (GetHeader().version != kVersion) throw GSimpleException(kErrorIPCVersion);
    if (!segment_.Map(totalSize)) throw GSimpleException(kErrorSharedMemoryMap);
    const int32_t count = GetProcessCount();
    if (count >= kMostProcesses) throw GSimpleException(kErrorSharedMemoryUsers);
    GetHeader().processes[count] = GProcessInfo::GetGlobal()->GetProcessID();
    GetHeader().listLength = (count + 1) * kEntrySize;
}

void GIPCSharedMemory::Read(int32_t offset, void* data, int32_t count) const {
    memcpy(data, static_cast<const char*>(segment_.GetMemory()) + kHeaderSize + offset, static_cast<size_t>(count));
}

void GIPCSharedMemory::Write(int32_t offset, const void* data, int32_t count) {
    memcpy(static_cast<char*>(segment_.GetMemory()) + kHeaderSize + offset, data, static_cast<size_t>(count));
}
