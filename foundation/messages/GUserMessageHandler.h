#pragma once

#include <memory>

#include "foundation/signals/GSignal.h"

// Runs queued callbacks on signal 100, and listens only while there are some.
class GUserMessageHandler : public GReceiver<GEmptyMessage> {
  public:
    class Callback {
      public:
        virtual ~Callback() = default;
        virtual void Execute() = 0;
    };

    static GUserMessageHandler* GetGlobal();
    static void CreateGlobal();
    // Callbacks that still wait are deleted unheard.
    static void DeleteGlobal();

    void Queue(std::unique_ptr<Callback> callback);
    void OnMessage(int32_t id, const GEmptyMessage& message) override;

  private:
    GMutex mutex_;
    GArray<std::unique_ptr<Callback>> queue_;
};
