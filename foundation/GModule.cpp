#include "foundation/GModule.h"

void GStopModules(const GModule* modules, int32_t count) {
    while (count > 0) modules[--count].stop();
}

bool GStartModules(const GModule* modules, int32_t count) {
    for (int32_t i = 0; i < count; ++i) {
        try {
            if (modules[i].start()) continue;
        } catch (...) {
            GStopModules(modules, i);
            throw;
        }
        GStopModules(modules, i);
        return false;
    }
    return true;
}
