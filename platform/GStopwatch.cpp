#include "platform/GStopwatch.h"

#include <chrono>

static double Now() {
    return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void GStopwatch::Restart() {
    Reset();
    Start();
}

void GStopwatch::Start() {
    if (running_) return;
    start_ = Now();
    running_ = true;
}

void GStopwatch::Stop() {
    total_ = Elapsed();
    running_ = false;
}

double GStopwatch::Elapsed() const {
    return running_ ? total_ + (Now() - start_) : total_;
}
