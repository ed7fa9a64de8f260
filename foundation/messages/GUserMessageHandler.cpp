#include "foundation/messages/GUserMessageHandler.h"

static GUserMessageHandler* global;

GUserMessageHandler* GUserMessageHandler::GetGlobal() {
    return global;
}

void GUserMessageHandler::CreateGlobal() {
    if (!global) global = new GUserMessageHandler;
}

void GUserMessageHandler::DeleteGlobal() {
    delete std::exchange(global, nullptr);
}

void GUserMessageHandler::Queue(std::unique_ptr<Callback> callback) {
    GMutexLock lock(mutex_);
    queue_.Append(std::move(callback));
    if (!IsSubscribed(kSignalIdle)) Subscribe(kSignalIdle);
}

void GUserMessageHandler::OnMessage(int32_t id, const GEmptyMessage&) {
    if (id != kSignalIdle) return;
    for (;;) {
        std::unique_ptr<Callback> callback;
        {
            GMutexLock lock(mutex_);
            if (queue_.IsEmpty()) return Unsubscribe(kSignalIdle);
            callback = std::move(queue_[0]);
            queue_.RemoveAt(0);
        }
        callback->Execute();
    }
}
