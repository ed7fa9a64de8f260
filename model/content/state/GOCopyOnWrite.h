#pragma once

#include "foundation/memory/GRefCount.h"
#include "model/document/GOCloneStrategy.h"

// The state for a change: when others hold it too, a copy takes its place here. Copies share resources.
template <class State>
State& GOUnshare(GSharedObject<State>& state) {
    if (state->GetRefCount() > 1) {
        GOCloneStrategyShallow strategy;
        state = state->Clone(strategy);
    }
    return *state;
}
