#include "visitors/GOErrorReporterConsole.h"

#include <cstdio>

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/text/GString.h"

void GOErrorReporterConsole::Report(const GString& message) {
    const GBuffer line = message.EncodeToBuffer(GPlatformEncoding::GetSystem());
    if (!printed_.emplace(line.GetView()).second) return;
    std::puts(line.GetCString());
    std::fflush(stdout);
}
