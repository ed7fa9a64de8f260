#pragma once

#include <utility>

#include "platform/messaging/GIPCChannel.h"

// The one table in which processes announce their mailboxes, so that senders can find them:
//
//      4  seed of the mailbox ids
//      8  end of the entries; 12 when there are none
//     12  entries: process id and mailbox id, at most 1024, in no order
class GIPCRegistry : public GIPCChannel {
  public:
    // In test mode, a table of its own.
    explicit GIPCRegistry(bool testMode = false);
    // Removes the entries that this object has added.
    ~GIPCRegistry();

    // A new mailbox id for the process, or 0 when the table is full.
    int32_t AddEntry(int32_t processID);
    // With an id that was chosen before. False when the table is full.
    bool AddEntry(int32_t processID, int32_t mailboxID);
    void RemoveEntry(int32_t processID, int32_t mailboxID);
    // Removes entries that dead processes and earlier ones with this process's id have left.
    void RemoveStaleEntries(int32_t ownProcessID);
    // 0 when the process has no mailbox.
    int32_t FindMailboxID(int32_t processID);
    // An id that no entry has, never 0.
    int32_t ChooseMailboxId();

  private:
    using Entry = std::pair<int32_t, int32_t>;

    int32_t ReadEnd();
    Entry ReadEntry(int32_t offset);
    void RemoveEntryAt(int32_t offset);

    GArray<Entry> ownEntries_;
};
