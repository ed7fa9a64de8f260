// fuzz-preview COUNT SEED FOLDER FILE...: makes thumbnails of damaged copies of the files, each in a process of its
// own, and keeps in the folder those that end in another way than with success or failure, or too late. Build it with
// the sanitizers: cmake --build build/test -t fuzz-preview. Files without compression (qpdf --qdf) are damaged where it
// matters more.

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "filters/GLibrary.h"
#include "foundation/GGuards.h"
#include "tools/fuzz-preview/GDamage.h"
#include "tools/pagepreview/GPreviewJob.h"
#include "tools/pagepreview/GPreviewSession.h"

namespace {

constexpr int kLatest = 20;  // seconds
constexpr rlim_t kMemory = 2'000'000 * rlim_t{1024};

[[noreturn]] void Preview(const std::string& input, const std::string& output) {
    alarm(kLatest);
#ifndef G_POOL_IS_MALLOC
    const rlimit memory{kMemory, kMemory};
    setrlimit(RLIMIT_AS, &memory);
#endif
    dup2(open("/dev/null", O_WRONLY), STDOUT_FILENO);
    GWorkBudget budget(kMaxOperations, kMaxDecodedBytes, kMaxPixels);
    GPreviewSession::LimitTime();
    const GPreviewJob job{GPathName(input.c_str()), GPathName(output.c_str())};
    _exit(job.Run() ? 0 : 1);
}

std::string Read(const char* path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// The exit code, or 99 for any other end.
int GetEnd(const std::string& input, const std::string& output) {
    const pid_t process = fork();
    if (process == 0) Preview(input, output);
    int status = 0;
    waitpid(process, &status, 0);
    return WIFEXITED(status) ? WEXITSTATUS(status) : 99;
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 5) {
        std::fputs("usage: fuzz-preview COUNT SEED FOLDER FILE...\n", stderr);
        return 2;
    }
    if (!GLibraryInitialize()) return 2;
    GPreviewSession session;
    const int count = std::atoi(argv[1]);
    const std::string folder = std::filesystem::absolute(argv[3]);
    const std::string input = folder + "/damaged-" + argv[2] + ".pdf", output = folder + "/damaged-" + argv[2] + ".jpg";
    std::mt19937 random(static_cast<unsigned>(std::atoi(argv[2])));
    int pictures = 0, found = 0;
    for (int i = 0; i < count; ++i) {
        const char* original = argv[4 + random() % static_cast<unsigned>(argc - 4)];
        std::string bytes = Read(original);
        GDamage(bytes, random);
        std::ofstream(input, std::ios::binary) << bytes;
        const int end = GetEnd(input, output);
        if (end == 0) ++pictures;
        if (end <= 1) continue;
        const std::string kept = folder + "/" + argv[2] + "-" + std::to_string(i) + ".pdf";
        std::filesystem::copy_file(input, kept, std::filesystem::copy_options::overwrite_existing);
        std::printf("%s from %s\n", kept.c_str(), original);
        ++found;
    }
    std::printf("%d damaged files: %d gave a picture, %d ended badly\n", count, pictures, found);
    std::filesystem::remove(input);
    std::filesystem::remove(output);
    session.End();
    return found ? 1 : 0;
}
