#pragma once

#include <memory>

#include "foundation/signals/GSignal.h"

// Gives a little of the pool's unused memory back whenever the program is idle.
class GAllocatorIdler : public GReceiver<GEmptyMessage> {
  public:
    GAllocatorIdler() { Subscribe(kSignalIdle); }
    void OnMessage(int32_t id, const GEmptyMessage& message) override;

    static void SetGlobal(std::unique_ptr<GAllocatorIdler> idler);
};
