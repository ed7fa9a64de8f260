#include "platform/messaging/GIPCManager.h"

#include <utility>

#include "foundation/messages/GException.h"
#include "platform/GPlatformErrors.h"
#include "platform/GProcessInfo.h"
#include "platform/messaging/GIPCRegistry.h"

static std::unique_ptr<GIPCManager> global;
static int32_t uses = 0;

void CreateIPCManager() {
    if (uses++ == 0) global = std::make_unique<GIPCManager>();
}

void ReleaseIPCManager() {
    if (uses > 0 && --uses == 0) global.reset();
}

GIPCManager* GetIPCManager() {
    return global.get();
}

GIPCReceiver::~GIPCReceiver() {
    if (GIPCManager* manager = GetIPCManager()) manager->UnregisterReceiver(this);
}

GIPCManager::GIPCManager() = default;

GIPCManager::~GIPCManager() {
    try {
        FlushOutgoing();
        if (mailbox_) DispatchIncoming();
    } catch (const GException&) {
        // Nobody is left to hear of it.
    }
}

void GIPCManager::RegisterReceiver(int32_t messageID, GIPCReceiver* receiver) {
    if (receivers_.IsEmpty()) StartListening();
    std::unique_ptr<Receivers>& receivers = receivers_[messageID];
    if (!receivers) receivers = std::make_unique<Receivers>();
    receivers->Append(receiver);
}

void GIPCManager::UnregisterReceiver(int32_t messageID, GIPCReceiver* receiver) {
    if (const std::unique_ptr<Receivers>* receivers = receivers_.Find(messageID)) {
        (*receivers)->Remove(receiver);
        if ((*receivers)->IsEmpty()) receivers_.Remove(messageID);
    }
    if (receivers_.IsEmpty()) StopListening();
}

void GIPCManager::UnregisterReceiver(GIPCReceiver* receiver) {
    GArray<int32_t> messageIDs;
    for (const auto& [messageID, receivers] : receivers_)
        for (const GIPCReceiver* registered : *receivers)
            if (registered == receiver) messageIDs.Append(messageID);
    for (const int32_t messageID : messageIDs) UnregisterReceiver(messageID, receiver);
}

void GIPCManager::StartListening() {
    const int32_t processID = GProcessInfo::GetGlobal()->GetProcessID();
    auto registry = std::make_unique<GIPCRegistry>();
    registry->RemoveStaleEntries(processID);
    GIPCChannel::RemoveStaleMailboxes(processID);
    // Who finds an entry expects the mailbox to be there.
    const int32_t mailboxID = registry->ChooseMailboxId();
    std::shared_ptr<GIPCChannel> mailbox = GIPCChannel::CreateMailbox(processID, mailboxID);
    if (!registry->AddEntry(processID, mailboxID)) throw GSimpleException(kErrorNoSpaceLeft);
    mailbox_ = std::move(mailbox);
    registry_ = std::move(registry);
    Subscribe(kSignalTick);
}

void GIPCManager::StopListening() {
    if (!mailbox_) return;
    Unsubscribe(kSignalTick);
    registry_.reset();
    mailbox_.reset();
}

void GIPCManager::OnMessage(int32_t id, const GEmptyMessage&) {
    // The messages being delivered are still in the mailbox.
    if (id != kSignalTick || isDispatching_) return;
    FlushOutgoing();
    DispatchIncoming();
}

void GIPCManager::FlushOutgoing() {
    const GArray<GIPCOutgoingMessage> messages = std::exchange(outgoing_, {});
    for (const GIPCOutgoingMessage& message : messages) {
        try {
            const auto mailbox = GIPCChannel::OpenMailbox(message.processID, message.mailboxID);
            const bool isPosted = message.once ? mailbox->PostMessageOnce(message.messageID, message.payload)
                                               : mailbox->PostMessage(message.messageID, message.payload);
            if (!isPosted) outgoing_.Append(message);
        } catch (const GException&) {
            // The process that it was meant for has gone.
        }
    }
}

void GIPCManager::DispatchIncoming() {
    // A receiver may leave, and the mailbox with it, while its message is being delivered.
    const std::shared_ptr<GIPCChannel> mailbox = mailbox_;
    GArray<GSharedObject<GIPCMessage>> messages;
    const int32_t end = mailbox->PeekMessages(messages);
    const auto finish = [&] {
        isDispatching_ = false;
        mailbox->RemoveMessages(end);
    };
    isDispatching_ = true;
    try {
        for (const GSharedObject<GIPCMessage>& message : messages) Deliver(*message);
    } catch (...) {
        finish();
        throw;
    }
    finish();
}

void GIPCManager::Deliver(const GIPCMessage& message) {
    const std::unique_ptr<Receivers>* receivers = receivers_.Find(message.GetID());
    if (!receivers) return;
    for (Receivers::Iterator i(**receivers); i.Next();) (*i)->Receive(message);
}
