#include "visitors/GOErrorReporterConsole.h"

#include <cstdio>

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/text/GString.h"

void GOErrorReporterConsole::Report(const GString& message) {
    std::puts(message.EncodeToBuffer(GPlatformEncoding::GetSystem()).GetCString());
    std::fflush(stdout);
}
