#include "visitors/GOErrorReporterConsole.h"

#include <cstdio>

#include "foundation/GPlatformEncoding.h"
#include "foundation/GString.h"

void GOErrorReporterConsole::Report(const GString& message) {
    std::puts(message.EncodeToBuffer(GPlatformEncoding::GetSystem()).GetCString());
    std::fflush(stdout);
}
