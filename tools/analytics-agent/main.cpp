// analytics-agent: passes the host program's usage events on to an analytics service. The host starts it, finds its
// mailbox in the registry by its process id and posts messages (GsaaIPCReceiver.h). It ends with 0 when the host says
// so, or a signal does, and with 1 after a failure. When the host dies without a word, it stays.

#include <csignal>

#include "foundation/GFoundation.h"
#include "foundation/signals/GSignal.h"
#include "tools/analytics-agent/GsaQueueClient.h"
#include "tools/analytics-agent/GsaaIPCReceiver.h"

namespace {

constexpr timespec kBetweenTicks = {.tv_sec = 0, .tv_nsec = 50'000'000};

// Signals that end a program would leave its shared memory behind, and other users' agents out. So they wait until the
// loop takes them. Those that the host has turned off, as nohup does, stay so.
sigset_t HoldBackSignals() {
    sigset_t signals;
    sigemptyset(&signals);
    for (const int id : {SIGTERM, SIGINT, SIGHUP}) {
        struct sigaction action;
        if (sigaction(id, nullptr, &action) == 0 && action.sa_handler != SIG_IGN) sigaddset(&signals, id);
    }
    sigprocmask(SIG_BLOCK, &signals, nullptr);
    return signals;
}

bool GsaInitFoundation() {
    return GFoundationInit();
}

void GsaTerminateFoundation() {
    GFoundationTerminate();
}

void RunReceiveLoop(const sigset_t& signals) {
    bool isRunning = true;
    GsaaIPCReceiver receiver(&isRunning, [] { return std::make_unique<GsaQueueClient>(); });
    // What the host has posted before the signal is still taken.
    for (bool isEnding = false; isRunning && !isEnding;) {
        isEnding = sigtimedwait(&signals, nullptr, &kBetweenTicks) > 0;
        GSignal<GEmptyMessage>::Get(kSignalIdle).Send({});
        GSignal<GEmptyMessage>::Get(kSignalTick).Send({});
    }
}

}  // namespace

int main() {
    // A service may hang up at any moment.
    std::signal(SIGPIPE, SIG_IGN);
    const sigset_t signals = HoldBackSignals();
    int code = 1;
    try {
        if (GsaInitFoundation()) {
            RunReceiveLoop(signals);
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
