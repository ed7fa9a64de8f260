#pragma once

#include <cstdint>

// A part of the system that is started before it is used and stopped afterwards.
struct GModule {
    bool (*start)();
    void (*stop)();
};

// Starts the modules in order. When one can't start, those before it are stopped again, last first, and the answer is
// false; an exception passes on after the same.
bool GStartModules(const GModule* modules, int32_t count);
// Last first.
void GStopModules(const GModule* modules, int32_t count);
