#include "foundation/signals/GProgress.h"

#include <algorithm>

#include "foundation/messages/GException.h"

static GProgressCenter* global;

GProgressCenter* GProgressCenter::GetGlobal() {
    return global;
}

void GProgressCenter::SetGlobal(std::unique_ptr<GProgressCenter> center) {
    delete std::exchange(global, center.release());
}

void GProgressBegin(double weight) {
    if (global) global->Begin(weight);
}

void GProgressEnd() {
    if (global) global->End();
}

void GDefaultProgressCenter::CheckAbort() {
    if (abortRequested_.exchange(false)) throw GAbortException();
}

void GDefaultProgressCenter::Begin(double weight) {
    CheckAbort();
    GMutexLock lock(mutex_);
    stacks_[GCurrentThreadID()].Append({weight, 0});
}

void GDefaultProgressCenter::End() {
    {
        GMutexLock lock(mutex_);
        Stack* stack = stacks_.Find(GCurrentThreadID());
        if (!stack) return;
        double weight = stack->GetLast().weight;
        stack->RemoveLast();
        if (stack->IsEmpty()) {
            stacks_.Remove(GCurrentThreadID());
        } else {
            stack->GetLast().done = std::min(stack->GetLast().done + weight, 1.0);
        }
    }
    if (!callback_) return;
    auto value = static_cast<int32_t>(callback_->range_ * GetProgress());
    if (value <= callback_->lastReported_) return;
    callback_->lastReported_ = value;
    callback_->Report(value);
}

double GDefaultProgressCenter::GetProgress() {
    GMutexLock lock(mutex_);
    const Stack* stack = stacks_.Find(GCurrentThreadID());
    if (!stack) return 1;
    double progress = 0;
    for (int32_t i = stack->GetCount() - 1; i >= 0; --i) progress = (progress + (*stack)[i].done) * (*stack)[i].weight;
    return progress;
}
