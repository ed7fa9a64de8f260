#include "platform/system/PMacX.h"

#include <cstdint>

#include "foundation/GFoundation.h"
#include "platform/GClipboard.h"

static int32_t starts = 0;

bool PMacXInitialize() {
    if (starts == 0) {
        if (!GFoundationInit()) return false;
        GClipboard::Install(std::make_unique<PMacXClipboard>());
    }
    ++starts;
    return true;
}

void PMacXTerminate() {
    if (starts == 0 || --starts > 0) return;
    GClipboard::Install(nullptr);
    GFoundationTerminate();
}
