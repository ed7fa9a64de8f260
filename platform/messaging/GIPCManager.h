#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/signals/GSignal.h"
#include "platform/messaging/GIPCChannel.h"

class GIPCRegistry;

// Gets messages from other processes. Registers itself, and leaves all its ids when it is destroyed.
class GIPCReceiver : GNonCopyable {
  public:
    GIPCReceiver() = default;
    virtual ~GIPCReceiver();

    virtual void Receive(const GIPCMessage& message) = 0;
};

// A message on its way to the mailbox of another process.
struct GIPCOutgoingMessage {
    int32_t processID;
    int32_t mailboxID;
    int32_t messageID;
    GBuffer payload;
    bool once;  // not while the same message waits there already
};

// The process's end of all messaging. While there are receivers, the process has a mailbox that others find in the
// registry, and on every tick (signal 101) its messages go to the receivers of their ids. They leave the mailbox when
// the receivers are done with them, so that a sender can tell what a killed process had taken. Without receivers it
// opens nothing at all.
class GIPCManager : public GReceiver<GEmptyMessage> {
  public:
    GIPCManager();
    // Delivers what still waits.
    ~GIPCManager() override;

    // Throws when the process can't get a mailbox; the receiver is not registered then. Registering twice gives each
    // message twice.
    void RegisterReceiver(int32_t messageID, GIPCReceiver* receiver);
    void UnregisterReceiver(int32_t messageID, GIPCReceiver* receiver);
    void UnregisterReceiver(GIPCReceiver* receiver);
    // Sent on the next tick, and again on later ones while the mailbox is full. Only a manager with receivers hears
    // ticks; one without sends when it goes.
    void QueueMessage(const GIPCOutgoingMessage& message) { outgoing_.Append(message); }

    void OnMessage(int32_t id, const GEmptyMessage& message) override;

  private:
    using Receivers = GArray<GIPCReceiver*>;

    void StartListening();
    void StopListening();
    void FlushOutgoing();
    void DispatchIncoming();
    void Deliver(const GIPCMessage& message);

    std::unique_ptr<GIPCRegistry> registry_;
    std::shared_ptr<GIPCChannel> mailbox_;
    GArray<GIPCOutgoingMessage> outgoing_;
    bool isDispatching_ = false;
    // By message id. Each list keeps its place, since a receiver may register others while it is being called.
    GHashMap<int32_t, std::unique_ptr<Receivers>> receivers_;
};

// The manager lives as long as the foundation. Counted.
void CreateIPCManager();
void ReleaseIPCManager();
// Null outside that time.
GIPCManager* GetIPCManager();
