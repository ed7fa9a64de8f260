#include "platform/messaging/GIPCChannel.h"

#include <algorithm>
#include <cstdio>
#include <string>

#include "foundation/messages/GException.h"
#include "platform/GPlatformErrors.h"
#include "platform/GProcessInfo.h"

namespace {

constexpr int32_t kVersion = 1;
constexpr int32_t kEndOffset = 4;
constexpr int32_t kFirstMessage = 8;
constexpr int32_t kMessageKind = 1;
constexpr int32_t kLengthsSize = 8;       // kind and length
constexpr int32_t kSenderToPayload = 12;  // sender, id and payload length
constexpr int32_t kMailboxSize = kFirstMessage + kLengthsSize + kSenderToPayload + GIPCChannel::kLargestPayload;
static_assert(kMailboxSize == 32768);

}  // namespace

GIPCName GIPCMailboxName(int32_t processID, int32_t mailboxID) {
    return GIPCNamePrefix(kProcessPrefix) + GIPCName(processID) + GIPCNamePrefix(kMailboxPrefix) + GIPCName(mailboxID);
}

GIPCChannel::GIPCChannel(const GIPCName& name) : mutex_(kChannelLock, name) {
    const Hold hold(*this);
    memory_.emplace(GIPMutexSystemName(kChannelData, name));
    mutex_.DropHandles(memory_->ClearDeadProcesses());
    CheckVersion();
}

GIPCChannel::GIPCChannel(const GIPCName& name, int32_t dataSize, std::initializer_list<int32_t> firstValues)
    : mutex_(kChannelLock, name) {
    const Hold hold(*this);
    bool created;
    memory_.emplace(GIPMutexSystemName(kChannelData, name), dataSize, created);
    mutex_.DropHandles(memory_->ClearDeadProcesses());
    if (created)
        for (const int32_t value : firstValues) WriteInt32(value);
    CheckVersion();
}

GIPCChannel::~GIPCChannel() {
    const Hold hold(*this);
    mutex_.DropHandles(memory_->ClearDeadProcesses());
    memory_.reset();
}

void GIPCChannel::CheckVersion() {
    if (ReadInt32At(0) == kVersion) return;
    // The lock is given back before the members are destroyed, but leaving the memory needs it.
    memory_.reset();
    throw GSimpleException(kErrorIPCVersion);
}

int32_t GIPCChannel::GetRoom() const {
    return cursor_ < 0 ? 0 : std::max(memory_->DataSize() - cursor_, 0);
}

int32_t GIPCChannel::ReadBytes(void* data, int32_t count) {
    const Hold hold(*this);
    count = std::clamp(count, 0, GetRoom());
    if (count > 0) memory_->Read(cursor_, data, count);
    cursor_ += count;
    return count;
}

int32_t GIPCChannel::WriteBytes(const void* data, int32_t count) {
    const Hold hold(*this);
    count = std::clamp(count, 0, GetRoom());
    if (count > 0) memory_->Write(cursor_, data, count);
    cursor_ += count;
    return count;
}

int32_t GIPCChannel::ReadInt32() {
    const Hold hold(*this);
    int32_t value;
    if (GetRoom() < static_cast<int32_t>(sizeof value)) throw GSimpleException(kErrorNoDataLeft);
    ReadBytes(&value, sizeof value);
    return value;
}

void GIPCChannel::WriteInt32(int32_t value) {
    const Hold hold(*this);
    if (GetRoom() < static_cast<int32_t>(sizeof value)) throw GSimpleException(kErrorNoSpaceLeft);
    WriteBytes(&value, sizeof value);
}

void GIPCChannel::ReadBuffer(GBuffer& buffer) {
    const Hold hold(*this);
    const int32_t start = cursor_;
    const int32_t length = ReadInt32();
    if (length < 0 || length > GetRoom()) {
        cursor_ = start;
        throw GSimpleException(kErrorNoDataLeft);
    }
    buffer.SetLength(length);
    ReadBytes(buffer.GetWritableData(), length);
}

void GIPCChannel::WriteBuffer(const GBuffer& buffer) {
    const Hold hold(*this);
    if (GetRoom() - static_cast<int32_t>(sizeof(int32_t)) < buffer.GetLength())
        throw GSimpleException(kErrorNoSpaceLeft);
    WriteInt32(buffer.GetLength());
    WriteBytes(buffer.GetData(), buffer.GetLength());
}

int32_t GIPCChannel::ReadInt32At(int32_t offset) {
    cursor_ = offset;
    return ReadInt32();
}

void GIPCChannel::WriteInt32At(int32_t offset, int32_t value) {
    cursor_ = offset;
    WriteInt32(value);
}

std::unique_ptr<GIPCChannel> GIPCChannel::CreateMailbox(int32_t processID, int32_t mailboxID) {
    return std::make_unique<GIPCChannel>(GIPCMailboxName(processID, mailboxID), kMailboxSize,
                                         std::initializer_list<int32_t>{kVersion, kFirstMessage});
}

std::unique_ptr<GIPCChannel> GIPCChannel::OpenMailbox(int32_t processID, int32_t mailboxID) {
    return std::make_unique<GIPCChannel>(GIPCMailboxName(processID, mailboxID));
}

void GIPCChannel::RemoveMailbox(int32_t processID, int32_t mailboxID) {
    const GIPCName name = GIPCMailboxName(processID, mailboxID);
    PUNIXSharedSegment::RemoveName(GIPMutexSystemName(kChannelData, name).GetCString());
    PUNIXSharedSegment::RemoveName(GIPMutexSystemName(kChannelLock, name).GetCString());
}

// The registry can't tell them all: it goes with its last user, and the entries of killed processes with it.
void GIPCChannel::RemoveStaleMailboxes(int32_t ownProcessID) {
    for (const std::string& name : PUNIXSharedSegment::ListNames()) {
        int32_t processID;
        int32_t mailboxID;
        if (std::sscanf(name.c_str(), "TesSh%*1[DL]P%dMQ%d", &processID, &mailboxID) != 2) continue;
        if (processID <= 0 || mailboxID <= 0) continue;
        if (processID != ownProcessID && GProcessInfo::GetGlobal()->IsProcessRunning(processID)) continue;
        RemoveMailbox(processID, mailboxID);
    }
}

int32_t GIPCChannel::ReadEndOffset() {
    const int32_t end = ReadInt32At(kEndOffset);
    return end < kFirstMessage || end > memory_->DataSize() ? kFirstMessage : end;
}

bool GIPCChannel::PostMessage(int32_t sender, int32_t messageID, const GBuffer& payload) {
    const Hold hold(*this);
    const int32_t end = ReadEndOffset();
    const int64_t size = int64_t{payload.GetLength()} + kSenderToPayload + kLengthsSize;
    if (memory_->DataSize() - end < size) return false;
    cursor_ = end;
    WriteInt32(kMessageKind);
    WriteInt32(payload.GetLength() + kSenderToPayload);
    WriteInt32(sender);
    WriteInt32(messageID);
    WriteBuffer(payload);
    WriteInt32At(kEndOffset, cursor_);
    return true;
}

bool GIPCChannel::PostMessage(int32_t messageID, const GBuffer& payload) {
    return PostMessage(GProcessInfo::GetGlobal()->GetProcessID(), messageID, payload);
}

bool GIPCChannel::PostMessageOnce(int32_t messageID, const GBuffer& payload) {
    return PostMessageOnce(GProcessInfo::GetGlobal()->GetProcessID(), messageID, payload);
}

bool GIPCChannel::PostMessageOnce(int32_t sender, int32_t messageID, const GBuffer& payload) {
    const Hold hold(*this);
    return HasMessage(messageID, payload) || PostMessage(sender, messageID, payload);
}

// Calls visit for each message until it answers false.
template <class Visitor>
void GIPCChannel::ForEachMessage(Visitor visit) {
    const int32_t end = ReadEndOffset();
    for (int32_t start = kFirstMessage; end - start >= kLengthsSize;) {
        const int32_t kind = ReadInt32At(start);
        const int32_t length = ReadInt32();
        start += kLengthsSize;
        if (length < 0 || length > end - start) return;
        if (kind == kMessageKind) {
            if (length < kSenderToPayload) return;
            const int32_t sender = ReadInt32();
            const int32_t messageID = ReadInt32();
            if (ReadInt32() != length - kSenderToPayload) return;
            GBuffer payload;
            payload.SetLength(length - kSenderToPayload);
            ReadBytes(payload.GetWritableData(), payload.GetLength());
            if (!visit(GMakeShared<GIPCMessage>(sender, messageID, payload))) return;
        }
        start += length;
    }
}

bool GIPCChannel::HasMessage(int32_t messageID, const GBuffer& payload) {
    const Hold hold(*this);
    bool found = false;
    ForEachMessage([&](const GSharedObject<GIPCMessage>& message) {
        found = message->GetID() == messageID && message->GetPayload() == payload;
        return !found;
    });
    return found;
}

void GIPCChannel::ReadMessages(GArray<GSharedObject<GIPCMessage>>& messages) {
    const Hold hold(*this);
    RemoveMessages(PeekMessages(messages));
}

int32_t GIPCChannel::PeekMessages(GArray<GSharedObject<GIPCMessage>>& messages) {
    const Hold hold(*this);
    messages.RemoveAll();
    ForEachMessage([&](const GSharedObject<GIPCMessage>& message) {
        messages.Append(message);
        return true;
    });
    return ReadEndOffset();
}

void GIPCChannel::RemoveMessages(int32_t end) {
    const Hold hold(*this);
    GBuffer later;
    later.SetLength(std::max(ReadEndOffset() - end, 0));
    cursor_ = end;
    ReadBytes(later.GetWritableData(), later.GetLength());
    cursor_ = kFirstMessage;
    WriteBytes(later.GetData(), later.GetLength());
    WriteInt32At(kEndOffset, kFirstMessage + later.GetLength());
}
