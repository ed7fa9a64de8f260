#pragma once

#include <cstdint>
#include <memory>

#include "foundation/GMutex.h"
#include "foundation/containers/GArray.h"

// Numbered signals: whoever derives from GReceiver<Message> can subscribe to any id and gets every message that is sent
// under it. Sender and receiver know the id and the type of its messages, never each other. An id has one type only.
//
// The registry of signals exists before main and is never destroyed; DestroyRegistry only empties it.

// The foundation's ids, all with GEmptyMessage.
inline constexpr int32_t kSignalIdle = 100;
inline constexpr int32_t kSignalTick = 101;
inline constexpr int32_t kSignalLowMemory = 102;

struct GEmptyMessage {};

// A message that waits for its delayed receivers.
class GDelayedMessageBase {
  public:
    virtual ~GDelayedMessageBase() = default;
    virtual void Deliver() = 0;
};

class GSignalBase : GNonCopyable {
  public:
    virtual ~GSignalBase() = default;

    // The signal of an id, or null.
    static GSignalBase* Find(int32_t id);
    // The registry owns the signal from then on.
    static void Register(std::unique_ptr<GSignalBase> signal);
    // Without a queue the message is dropped.
    static void QueueDelayedMessage(std::unique_ptr<GDelayedMessageBase> message);
    static void CreateDelayedQueue();
    // Deletes all signals and messages. Receivers that live on are subscribed to nothing any more.
    static void DestroyRegistry();

  protected:
    explicit GSignalBase(int32_t id) : id_(id) {}

    const int32_t id_;
    GMutex mutex_;
};

template <class Message>
class GReceiver;

template <class Message>
class GSignal : public GSignalBase {
  public:
    // The signal of an id, made on first use.
    static GSignal& Get(int32_t id) {
        if (GSignalBase* signal = Find(id)) return static_cast<GSignal&>(*signal);
        auto* signal = new GSignal(id);
        Register(std::unique_ptr<GSignalBase>(signal));
        return *signal;
    }

    // Calls every receiver at once, in the order of their subscriptions, and those too that subscribe meanwhile. What a
    // receiver throws ends the round and reaches the sender.
    void Send(const Message& message);
    virtual void SendDelayed(const Message& message) { Deliver(delayedReceivers_, message); }

    void Add(GReceiver<Message>* receiver) {
        GMutexLock lock(mutex_);
        receivers_.Append(receiver);
    }
    void Remove(GReceiver<Message>* receiver) {
        GMutexLock lock(mutex_);
        receivers_.Remove(receiver);
    }

  private:
    explicit GSignal(int32_t id) : GSignalBase(id) {}
    void Deliver(GArray<GReceiver<Message>*>& receivers, const Message& message);

    GArray<GReceiver<Message>*> receivers_;
    GArray<GReceiver<Message>*> delayedReceivers_;
};

template <class Message>
class GDelayedMessage : public GDelayedMessageBase {
  public:
    GDelayedMessage(GSignal<Message>& signal, const Message& message) : signal_(signal), message_(message) {}
    void Deliver() override { signal_.SendDelayed(message_); }

  private:
    GSignal<Message>& signal_;
    Message message_;
};

// Leaves all its signals when it is destroyed.
template <class Message>
class GReceiver : GNonCopyable {
  public:
    GReceiver() = default;
    virtual ~GReceiver();

    virtual void OnMessage(int32_t id, const Message& message) = 0;
    // Who subscribes twice gets each message twice, until as many calls of Unsubscribe.
    virtual void Subscribe(int32_t id) {
        GMutexLock lock(mutex_);
        ids_.Append(id);
        GSignal<Message>::Get(id).Add(this);
    }
    virtual void Unsubscribe(int32_t id) {
        GMutexLock lock(mutex_);
        ids_.Remove(id);
        GSignal<Message>::Get(id).Remove(this);
    }
    bool IsSubscribed(int32_t id) const { return ids_.Contains(id); }

  private:
    GMutex mutex_;
    GArray<int32_t> ids_;
};

template <class Message>
GReceiver<Message>::~GReceiver() {
    GMutexLock lock(mutex_);
    for (int32_t id : ids_) {
        if (GSignalBase* signal = GSignalBase::Find(id)) static_cast<GSignal<Message>*>(signal)->Remove(this);
    }
}

template <class Message>
void GSignal<Message>::Send(const Message& message) {
    GMutexLock lock(mutex_);
    Deliver(receivers_, message);
    if (!delayedReceivers_.IsEmpty()) {
        QueueDelayedMessage(std::make_unique<GDelayedMessage<Message>>(*this, message));
    }
}

template <class Message>
void GSignal<Message>::Deliver(GArray<GReceiver<Message>*>& receivers, const Message& message) {
    GMutexLock lock(mutex_);
    for (typename GArray<GReceiver<Message>*>::Iterator i(receivers); i.Next();) (*i)->OnMessage(id_, message);
}
