#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <span>
#include <string>

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GString.h"
#include "model/document/GODocument.h"
#include "model/document/errors/GOErrorReporter.h"
#include "tools/aids/GAidFonts.h"
#include "tools/aids/round-trip/GRoundTripSteps.h"
#include "visitors/GOErrorReporterConsole.h"
#include "visitors/GOVModule.h"

// round-trip IN.pdf OUT.pdf STEP...: copies IN to OUT and carries the steps out on OUT. After a failure OUT is what the
// last save made of it.

static int PrintUsage() {
    std::string usage = "usage: round-trip IN.pdf OUT.pdf STEP...\nsteps:";
    for (const GRoundTripStep& step : GGetRoundTripSteps()) {
        usage.append(" ").append(step.name);
        if (!step.argument.empty()) usage.append("=").append(step.argument);
    }
    std::puts(usage.c_str());
    return 2;
}

static int Travel(const std::filesystem::path& in, const std::filesystem::path& out, std::span<char*> steps) try {
    namespace fs = std::filesystem;
    fs::copy_file(in, out, fs::copy_options::overwrite_existing);
    fs::permissions(out, fs::perms::owner_write, fs::perm_options::add);
    GODocument document{GPathName(fs::absolute(out).c_str())};
    GRoundTrip trip{GPathName(fs::absolute(in).c_str()), document};
    for (const char* step : steps) GRunRoundTripStep(trip, step);
    return 0;
} catch (const std::filesystem::filesystem_error& error) {
    std::puts(error.what());
    return 1;
} catch (GException& exception) {
    const GBuffer text = exception.GetFullMessageText().EncodeToBuffer(GPlatformEncoding::GetSystem());
    std::printf("%d %.*s\n", exception.GetCode(), int(text.GetLength()), text.GetView().data());
    return 1;
}

int main(int count, char** arguments) {
    if (count < 3) return PrintUsage();
    const std::span<char*> steps(arguments + 3, arguments + count);
    if (!std::ranges::all_of(steps, GFindRoundTripStep)) return PrintUsage();
    if (!GOVInitialize()) return 2;
    GOErrorReporter::Set(std::make_unique<GOErrorReporterConsole>());
    GSetUpAidFonts();
    const int result = Travel(arguments[1], arguments[2], steps);
    GOErrorReporter::Set(nullptr);
    GOVTerminate();
    return result;
}
