#include "foundation/signals/GIdleTimeManager.h"

#include <memory>

static constexpr double kSecondsBetweenSlices = 0.25;
static constexpr double kSecondsPerSlice = 0.05;

static GIdleTimeManager* global;

GIdleTimeManager* GIdleTimeManager::GetGlobal() {
    return global;
}

void GIdleTimeManager::CreateGlobal() {
    if (!global) global = new GIdleTimeManager;
}

void GIdleTimeManager::DeleteGlobal() {
    delete std::exchange(global, nullptr);
}

GIdleTimeClient::~GIdleTimeClient() {
    if (global) global->RemoveClient(this);
}

void GIdleTimeClient::Register() {
    if (global) global->AddClient(this);
}

void GIdleTimeManager::AddClient(GIdleTimeClient* client) {
    clients_.AppendIfAbsent(client);
    UpdateSubscription();
}

void GIdleTimeManager::RemoveClient(GIdleTimeClient* client) {
    clients_.Remove(client);
    UpdateSubscription();
}

void GIdleTimeManager::UpdateSubscription() {
    if (clients_.IsEmpty() == !IsSubscribed(kSignalTick)) return;
    if (clients_.IsEmpty()) {
        stopwatch_.Stop();
        Unsubscribe(kSignalTick);
    } else {
        Subscribe(kSignalTick);
        stopwatch_.Start();
    }
}

void GIdleTimeManager::OnMessage(int32_t id, const GEmptyMessage&) {
    if (id != kSignalTick || stopwatch_.Elapsed() < kSecondsBetweenSlices) return;
    stopwatch_.Restart();
    do {
        if (!clients_.IsEmpty()) RunNextClient();
    } while (!clients_.IsEmpty() && stopwatch_.Elapsed() < kSecondsPerSlice);
}

void GIdleTimeManager::RunNextClient() {
    last_ = last_ + 1 < clients_.GetCount() ? last_ + 1 : 0;
    GIdleTimeClient* client = clients_[last_];
    if (!client->OnIdle()) RemoveClient(client);
}
