#pragma once

#include <sys/time.h>

#include <csignal>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"

// A small part of the program's budget gives more runs, and has the budget end at ever new places.
class GFuzzBudget {
  public:
    GFuzzBudget() {
        std::signal(SIGPROF, [](int) { GWorkBudget::Exhaust(); });
        SetTimer(kMicroseconds);
    }
    ~GFuzzBudget() { SetTimer(0); }

  private:
    static constexpr int64_t kDivisor = 200;
    static constexpr suseconds_t kMicroseconds = 700'000;

    static void SetTimer(suseconds_t microseconds) {
        const itimerval timer{{0, 0}, {0, microseconds}};
        setitimer(ITIMER_PROF, &timer, nullptr);
    }

    GWorkBudget budget_{kMaxOperations / kDivisor, kMaxDecodedBytes / kDivisor, kMaxPixels / kDivisor};
};
