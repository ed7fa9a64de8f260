#include "fonts/access/GFModule.h"

#include "filters/GLibrary.h"
#include "fonts/access/GFMessages.h"
#include "fonts/access/finding/GFParsedStreamFactory.h"

static int32_t starts = 0;

bool GFInitialize() {
    if (starts == 0) {
        if (!GLibraryInitialize()) return false;
        GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kGFMessages, kGFMessageCount);
        GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kGFCorruptFontMessages, kGFCorruptFontMessageCount);
    }
    ++starts;
    return true;
}

void GFTerminate() {
    if (--starts > 0) return;
    GFParsedStreamFactory::Destroy();
    GLibraryTerminate();
}
