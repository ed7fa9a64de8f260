#pragma once

#include <cstdint>

#include "foundation/signals/GSignal.h"
#include "platform/GStopwatch.h"

// Work that can wait, done in small portions while the program is idle.
class GIdleTimeClient : GNonCopyable {
  public:
    GIdleTimeClient() = default;
    // Leaves the manager.
    virtual ~GIdleTimeClient();

    // Does one portion; false when there is nothing left to do.
    virtual bool OnIdle() = 0;
    void Register();
};

// Gives its clients turns on signal 101: at most every 0.25 seconds, for about 0.05 seconds, one portion at a time. It
// listens only while it has clients.
class GIdleTimeManager : public GReceiver<GEmptyMessage> {
  public:
    static GIdleTimeManager* GetGlobal();
    static void CreateGlobal();
    static void DeleteGlobal();

    void AddClient(GIdleTimeClient* client);
    void RemoveClient(GIdleTimeClient* client);
    void OnMessage(int32_t id, const GEmptyMessage& message) override;

  private:
    void RunNextClient();
    void UpdateSubscription();

    GStopwatch stopwatch_;
    int32_t last_ = 0;  // the client that had the last turn
    GArray<GIdleTimeClient*> clients_;
};
