#include "renderer/GprModule.h"

#include <iterator>

#include "foundation/messages/GStringTables.h"
#include "visitors/GOVModule.h"

namespace {

int32_t starts = 0;

constexpr GDefaultString kMessages[] = {
    {kGprMissingGlyphs, "Font has missing glyphs or font not found"},
    {kGprNestedTooDeeply, "Patterns, glyphs or groups are nested too deeply to be painted"},
    {kGprMeshTooLarge, "A mesh shading has too many points to be painted completely"},
    {kGprCellsTooFar, "A pattern is used too far from its origin to be painted"},
    {kGprTooManyDashes, "A line has too many dashes and is painted solid"},
};

}  // namespace

void GprRegisterMessages() {
    GRegisterDefaultStrings("enUS", "WinAnsiEncoding", kMessages, static_cast<int32_t>(std::size(kMessages)));
}

bool GprInitialize() {
    if (starts == 0) {
        if (!GOVInitialize()) return false;
        GprRegisterMessages();
    }
    ++starts;
    return true;
}

void GprTerminate() {
    if (--starts == 0) GOVTerminate();
}
