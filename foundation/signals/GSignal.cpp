#include "foundation/signals/GSignal.h"

#include "foundation/containers/GHashMap.h"

struct GSignalRegistry {
    GMutex mutex;
    GHashMap<int32_t, std::unique_ptr<GSignalBase>> signals;
    bool hasQueue = true;
    GArray<std::unique_ptr<GDelayedMessageBase>> queue;

    static GSignalRegistry& Get() {
        static GSignalRegistry& registry = *new GSignalRegistry;
        return registry;
    }
};

GSignalBase* GSignalBase::Find(int32_t id) {
    GSignalRegistry& registry = GSignalRegistry::Get();
    GMutexLock lock(registry.mutex);
    auto* signal = registry.signals.Find(id);
    return signal ? signal->get() : nullptr;
}

void GSignalBase::Register(std::unique_ptr<GSignalBase> signal) {
    GSignalRegistry& registry = GSignalRegistry::Get();
    GMutexLock lock(registry.mutex);
    int32_t id = signal->id_;
    registry.signals.Put(id, std::move(signal));
}

void GSignalBase::QueueDelayedMessage(std::unique_ptr<GDelayedMessageBase> message) {
    GSignalRegistry& registry = GSignalRegistry::Get();
    GMutexLock lock(registry.mutex);
    if (registry.hasQueue) registry.queue.Append(std::move(message));
}

void GSignalBase::CreateDelayedQueue() {
    GSignalRegistry& registry = GSignalRegistry::Get();
    GMutexLock lock(registry.mutex);
    registry.hasQueue = true;
}

void GSignalBase::DestroyRegistry() {
    GSignalRegistry& registry = GSignalRegistry::Get();
    GMutexLock lock(registry.mutex);
    registry.hasQueue = false;
    registry.queue.Clear();
    registry.signals.RemoveAll();
}
