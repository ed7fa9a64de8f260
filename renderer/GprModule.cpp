#include "renderer/GprModule.h"

#include "foundation/messages/GStringTables.h"
#include "visitors/GOVModule.h"

namespace {

int32_t starts = 0;

constexpr GDefaultString kMessages[] = {{kGprMissingGlyphs, "Font has missing glyphs or font not found"}};

}  // namespace

bool GprInitialize() {
    if (starts == 0) {
        if (!GOVInitialize()) return false;
        GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kMessages, 1);
    }
    ++starts;
    return true;
}

void GprTerminate() {
    if (--starts == 0) GOVTerminate();
}
