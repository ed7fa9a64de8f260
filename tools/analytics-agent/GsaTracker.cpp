#include "tools/analytics-agent/GsaTracker.h"

#include <utility>

static std::unique_ptr<GsaTracker> current;

void SetTracker(std::unique_ptr<GsaTracker> tracker) {
    current.reset();
    current = std::move(tracker);
}

GsaTracker* GetTracker() {
    return current.get();
}
