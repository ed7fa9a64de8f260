#include "platform/GCommandArgs.h"

#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"

static GString CleanUp(const char* argument, bool resolveEscapes) {
    constexpr int32_t kUnit = 2;
    const GString text(argument, GUTF8Encoding::GetGlobal(), true);
    GBuffer units = text.EncodeToBuffer(GUnicodeEncoding::GetGlobal());
    const bool isQuoted = units.GetLength() > 2 * kUnit && units.FindUnit16('"') == 0;
    if (isQuoted) units = units.Substring(kUnit, units.GetLength() - 2 * kUnit);
    if (resolveEscapes) GUnescapeText16(units);
    return GString(units, GUnicodeEncoding::GetGlobal(), true);
}

GCommandArgs::GCommandArgs(int32_t argc, const char* const* argv, bool resolveEscapes) {
    for (int32_t i = 0; i < argc; ++i)
        if (*argv[i]) arguments_.Append(CleanUp(argv[i], resolveEscapes));
}
