#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "fonts/access/GFTestOutlines.h"
#include "fonts/formats/cff/GFCFFFromType1.h"
#include "fonts/formats/cff/GFCFFToCFF.h"

namespace {

constexpr char kFont[] = "/usr/share/fonts/X11/Type1/NimbusRoman-Regular.pfb";  // 855 glyphs
constexpr char kTx[] = "/usr/libexec/afdko/tx";                                 // Debian's afdko-bin

// From the file to the bytes of CFF.
void Convert(benchmark::State& state) {
    for (auto _ : state) {
        std::ostringstream file;
        file << std::ifstream(kFont, std::ios::binary).rdbuf();
        const GFTestFace face(std::move(file).str());
        GFReportException report;
        std::unique_ptr<GBuffer> bytes;
        GFCFFToCFF(*GFCFFFromType1(face.Get()).Convert(report, true, false)).Write(bytes, &report);
    }
}

// The processor time of a run of tx; negative when it fails.
double RunTx(const char* mode, const char* font) {
    const char* arguments[] = {kTx, mode, font, font ? "/dev/null" : nullptr, nullptr};
    posix_spawn_file_actions_t quiet;
    posix_spawn_file_actions_init(&quiet);
    for (const int output : {STDOUT_FILENO, STDERR_FILENO})
        posix_spawn_file_actions_addopen(&quiet, output, "/dev/null", O_WRONLY, 0);
    pid_t child = 0;
    const int error = posix_spawn(&child, kTx, &quiet, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&quiet);
    int status = 0;
    rusage usage = {};
    if (error || wait4(child, &status, 0, &usage) < 0 || status != 0) return -1;
    const auto seconds = [](timeval time) {
        return static_cast<double>(time.tv_sec) + static_cast<double>(time.tv_usec) / 1e6;
    };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

// The column "Time" is its processor time, without what it needs to start and tell its version.
void ConvertWithTx(benchmark::State& state) {
    for (auto _ : state) {
        const double whole = RunTx("-cff", kFont);
        if (whole < 0) return state.SkipWithError("tx doesn't run");
        state.SetIterationTime(whole - RunTx("-v", nullptr));
    }
}

}  // namespace

BENCHMARK(Convert)->Unit(benchmark::kMillisecond);
BENCHMARK(ConvertWithTx)->UseManualTime()->Unit(benchmark::kMillisecond);
