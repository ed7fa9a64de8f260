#pragma once

#include <cstdint>
#include <initializer_list>
#include <memory>
#include <optional>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "platform/messaging/GIPCSharedMemory.h"
#include "platform/messaging/GIPMutexBase.h"

// A message that was received.
class GIPCMessage : public GRefCount {
  public:
    GIPCMessage(int32_t sender, int32_t id, const GBuffer& payload) : sender_(sender), id_(id), payload_(payload) {}

    int32_t GetSender() const { return sender_; }
    int32_t GetID() const { return id_; }
    const GBuffer& GetPayload() const { return payload_; }

  private:
    int32_t sender_;
    int32_t id_;
    GBuffer payload_;
};

// Shared memory with a lock of the same name, read and written through a cursor. Every operation holds the lock for its
// whole duration. Its owner is a process, so two channels of one process on the same name would wait for each other:
// never use one while another is locked.
//
// Every data area begins with its version, 1. A mailbox is a data area into which any process of the user may put
// messages and which its owner empties:
//
//     4  where the next message goes; 8 in an empty mailbox
//     8  messages: kind (1), length of what follows, process id of the sender, id, length of the payload, payload
//
// A message whose lengths contradict each other or the end is damage: it and all behind it are dropped.
class GIPCChannel : GNonCopyable {
  public:
    // Throws 40165 when the data area doesn't exist, 40154 when it is of another version.
    explicit GIPCChannel(const GIPCName& name);
    // Creates it if need be; a new one begins with the given values before anybody else can see it.
    GIPCChannel(const GIPCName& name, int32_t dataSize, std::initializer_list<int32_t> firstValues);
    ~GIPCChannel();

    // Both move the cursor and return the number of bytes moved, fewer at the end of the data area.
    int32_t ReadBytes(void* data, int32_t count);
    int32_t WriteBytes(const void* data, int32_t count);
    // These throw 40161 or 40160 and leave the cursor where it was when the data area ends too early. A buffer has its
    // length before it.
    int32_t ReadInt32();
    void WriteInt32(int32_t value);
    void ReadBuffer(GBuffer& buffer);
    void WriteBuffer(const GBuffer& buffer);
    void SetCursor(int32_t offset) { cursor_ = offset; }

    // What a mailbox holds of one message when it is empty.
    static constexpr int32_t kLargestPayload = 32740;

    static std::unique_ptr<GIPCChannel> CreateMailbox(int32_t processID, int32_t mailboxID);
    static std::unique_ptr<GIPCChannel> OpenMailbox(int32_t processID, int32_t mailboxID);
    // For the mailbox of a process that has died.
    static void RemoveMailbox(int32_t processID, int32_t mailboxID);
    // Removes the mailboxes of all processes that have died, and of earlier ones with this process's id.
    static void RemoveStaleMailboxes(int32_t ownProcessID);

    // Both answer false when the mailbox is full. The second leaves a message alone that waits there already.
    bool PostMessage(int32_t sender, int32_t messageID, const GBuffer& payload);
    bool PostMessageOnce(int32_t sender, int32_t messageID, const GBuffer& payload);
    // From this process.
    bool PostMessage(int32_t messageID, const GBuffer& payload);
    bool PostMessageOnce(int32_t messageID, const GBuffer& payload);
    bool HasMessage(int32_t messageID, const GBuffer& payload);
    // Empties the mailbox.
    void ReadMessages(GArray<GSharedObject<GIPCMessage>>& messages);
    // The same in two steps, for who must have dealt with messages before they are gone: the first answers where they
    // end, the second removes all up to there and keeps what has come since.
    int32_t PeekMessages(GArray<GSharedObject<GIPCMessage>>& messages);
    void RemoveMessages(int32_t end);

  protected:
    // Holds the channel's lock; nests.
    class Hold : GNonCopyable {
      public:
        explicit Hold(GIPCChannel& channel) : channel_(channel) {
            if (channel_.depth_++ == 0) channel_.mutex_.Lock();
        }
        ~Hold() {
            if (--channel_.depth_ == 0) channel_.mutex_.Unlock();
        }

      private:
        GIPCChannel& channel_;
    };

    int32_t ReadInt32At(int32_t offset);
    void WriteInt32At(int32_t offset, int32_t value);

  private:
    int32_t GetRoom() const;
    void CheckVersion();
    int32_t ReadEndOffset();
    template <class Visitor>
    void ForEachMessage(Visitor visit);

    int32_t cursor_ = 0;
    int32_t depth_ = 0;
    GIPMutexBase<PUNIXIPMutexImp> mutex_;
    std::optional<GIPCSharedMemory> memory_;
};

// Throws 40162 for a negative number.
GIPCName GIPCMailboxName(int32_t processID, int32_t mailboxID);
