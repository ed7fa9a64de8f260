#include "platform/messaging/GIPCRegistry.h"

#include <cstdlib>
#include <ctime>

#include "foundation/messages/GException.h"
#include "platform/GProcessInfo.h"

static constexpr int32_t kSize = 8204;
static constexpr int32_t kSeed = 4;
static constexpr int32_t kEnd = 8;
static constexpr int32_t kFirstEntry = 12;
static constexpr int32_t kEntrySize = 8;

GIPCRegistry::GIPCRegistry(bool testMode)
    : GIPCChannel(GIPCNamePrefix(testMode ? kTestRegistryName : kRegistryName), kSize,
                  {1, static_cast<int32_t>(clock()), kFirstEntry}) {}

GIPCRegistry::~GIPCRegistry() {
    while (!ownEntries_.IsEmpty()) {
        const Entry entry = ownEntries_.GetLast();
        RemoveEntry(entry.first, entry.second);
    }
}

// Damage counts as an empty table; its owners' next start announces them again.
int32_t GIPCRegistry::ReadEnd() {
    const int32_t end = ReadInt32At(kEnd);
    return end < kFirstEntry || end > kSize || (end - kFirstEntry) % kEntrySize != 0 ? kFirstEntry : end;
}

GIPCRegistry::Entry GIPCRegistry::ReadEntry(int32_t offset) {
    const int32_t processID = ReadInt32At(offset);
    return {processID, ReadInt32()};
}

// The last entry moves into the gap.
void GIPCRegistry::RemoveEntryAt(int32_t offset) {
    const int32_t last = ReadEnd() - kEntrySize;
    const Entry moved = ReadEntry(last);
    WriteInt32At(kEnd, last);
    WriteInt32At(offset, moved.first);
    WriteInt32(moved.second);
}

int32_t GIPCRegistry::ChooseMailboxId() {
    const Hold hold(*this);
    unsigned state = static_cast<unsigned>(ReadInt32At(kSeed)) + 1;
    WriteInt32At(kSeed, static_cast<int32_t>(state));
    const int32_t end = ReadEnd();
    for (;;) {
        const int32_t id = rand_r(&state);
        bool isFree = id != 0;
        for (int32_t offset = kFirstEntry; isFree && offset < end; offset += kEntrySize)
            isFree = ReadEntry(offset).second != id;
        if (isFree) return id;
    }
}

int32_t GIPCRegistry::AddEntry(int32_t processID) {
    const Hold hold(*this);
    const int32_t mailboxID = ChooseMailboxId();
    return AddEntry(processID, mailboxID) ? mailboxID : 0;
}

bool GIPCRegistry::AddEntry(int32_t processID, int32_t mailboxID) {
    const Hold hold(*this);
    const int32_t end = ReadEnd();
    if (end + kEntrySize > kSize) return false;
    WriteInt32At(end, processID);
    WriteInt32(mailboxID);
    WriteInt32At(kEnd, end + kEntrySize);
    ownEntries_.Append({processID, mailboxID});
    return true;
}

void GIPCRegistry::RemoveEntry(int32_t processID, int32_t mailboxID) {
    const Hold hold(*this);
    const Entry entry(processID, mailboxID);
    for (int32_t offset = kFirstEntry; offset < ReadEnd(); offset += kEntrySize) {
        if (ReadEntry(offset) != entry) continue;
        RemoveEntryAt(offset);
        break;
    }
    ownEntries_.Remove(entry);
}

void GIPCRegistry::RemoveStaleEntries(int32_t ownProcessID) {
    const Hold hold(*this);
    for (int32_t offset = ReadEnd() - kEntrySize; offset >= kFirstEntry; offset -= kEntrySize) {
        const int32_t processID = ReadEntry(offset).first;
        if (processID != ownProcessID && GProcessInfo::GetGlobal()->IsProcessRunning(processID)) continue;
        RemoveEntryAt(offset);
    }
}

int32_t GIPCRegistry::FindMailboxID(int32_t processID) {
    const Hold hold(*this);
    const int32_t end = ReadEnd();
    for (int32_t offset = kFirstEntry; offset < end; offset += kEntrySize)
        if (const Entry entry = ReadEntry(offset); entry.first == processID) return entry.second;
    return 0;
}
