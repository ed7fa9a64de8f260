// analytics-agent: passes the host program's usage events on to an analytics service. The host starts it, finds its
// mailbox in the registry by its process id and posts messages (GsaaIPCReceiver.h). It ends with 0 when the host says
// so and with 1 after a failure. When the host dies without a word, it stays.

#include <csignal>

#include "foundation/GFoundation.h"
#include "foundation/signals/GSignal.h"
#include "platform/GPlatform.h"
#include "tools/analytics-agent/GsaQueueClient.h"
#include "tools/analytics-agent/GsaaIPCReceiver.h"

namespace {

constexpr int32_t kMillisecondsBetweenTicks = 50;

bool GsaInitFoundation() {
    return GFoundationInit();
}

void GsaTerminateFoundation() {
    GFoundationTerminate();
}

void RunReceiveLoop() {
    bool isRunning = true;
    GsaaIPCReceiver receiver(&isRunning, [] { return std::make_unique<GsaQueueClient>(); });
    while (isRunning) {
        GSignal<GEmptyMessage>::Get(kSignalIdle).Send({});
        GSignal<GEmptyMessage>::Get(kSignalTick).Send({});
        GSleepMilliseconds(kMillisecondsBetweenTicks);
    }
}

}  // namespace

int main() {
    // A service may hang up at any moment.
    std::signal(SIGPIPE, SIG_IGN);
    int code = 1;
    try {
        if (GsaInitFoundation()) {
            RunReceiveLoop();
            code = 0;
        }
    } catch (...) {
        // The exit code tells the host.
    }
    try {
        GsaTerminateFoundation();
    } catch (...) {
    }
    return code;
}
