// try-files COPIES FOLDER FILE...: starts the pagepreview beside it on so many damaged copies of the files, or with 0
// on each file as it is, and keeps in the folder those that end by a signal, too late or in too much memory. The fuzzer
// can't judge time and memory: it works with sanitizers and a small budget. cmake --build build/release -t try-files

#include <fcntl.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>

#include "foundation/text/GProtectedText.h"
#include "tools/aids/fuzz/GDamage.h"
#include "tools/aids/fuzz/GPdfPieces.h"

namespace {

namespace fs = std::filesystem;

struct Result {
    int code;  // negative: the signal that ended it
    double seconds;
    long megabytes;

    bool IsGood() const { return (code == 0 || code == 1) && seconds < 5 && megabytes < 512; }
};

[[noreturn]] void StartPreview(const fs::path& input, const fs::path& output) {
    constexpr rlim_t kMemory = 2'000'000 * rlim_t{1024};
    const rlimit memory{kMemory, kMemory};
    setrlimit(RLIMIT_AS, &memory);
    alarm(20);
    dup2(open("/dev/null", O_WRONLY), STDOUT_FILENO);
    const fs::path program = fs::read_symlink("/proc/self/exe").replace_filename("pagepreview");
    execl(program.c_str(), program.c_str(), GProtectText(input.string()).c_str(), GProtectText(output.string()).c_str(),
          nullptr);
    _exit(127);
}

Result Preview(const fs::path& input, const fs::path& output) {
    const pid_t process = fork();
    if (process == 0) StartPreview(input, output);
    int status = 0;
    rusage usage{};
    wait4(process, &status, 0, &usage);
    return {WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status),
            static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
                static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6,
            usage.ru_maxrss / 1024};
}

std::string Read(const char* path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Half of the copies get true lengths and offsets again, so that the damage is met further in.
void Damage(std::string& bytes, std::mt19937& random) {
    for (auto places = 1 + random() % 8; places > 0; --places) GDamageOnce(bytes, random);
    if (random() % 2) bytes = GPdfPieces(bytes).Join();
}

}  // namespace

int main(int argc, char** argv) {
    if (argc < 4) {
        std::fputs("usage: try-files COPIES FOLDER FILE...\n", stderr);
        return 2;
    }
    const int copies = std::atoi(argv[1]), files = argc - 3, runs = copies > 0 ? copies : files;
    const fs::path folder = fs::absolute(argv[2]), input = folder / "tried.pdf", output = folder / "tried.jpg";
    fs::create_directories(folder);
    std::mt19937 random{std::random_device()()};
    int pictures = 0, bad = 0;
    Result worst{};
    for (int run = 0; run < runs; ++run) {
        const char* original = argv[3 + run % files];
        std::string bytes = Read(original);
        if (copies > 0) Damage(bytes, random);
        std::ofstream(input, std::ios::binary) << bytes;
        const Result result = Preview(input, output);
        worst = {0, std::max(worst.seconds, result.seconds), std::max(worst.megabytes, result.megabytes)};
        if (result.code == 0) ++pictures;
        if (result.IsGood()) continue;
        const fs::path kept = folder / ("bad-" + std::to_string(++bad) + ".pdf");
        fs::rename(input, kept);
        std::printf("%s from %s: code %d, %.2f s, %ld MB\n", kept.c_str(), original, result.code, result.seconds,
                    result.megabytes);
    }
    std::printf("%d files: %d gave a picture, %d ended badly; at most %.2f s and %ld MB\n", runs, pictures, bad,
                worst.seconds, worst.megabytes);
    fs::remove(input);
    fs::remove(output);
    return bad ? 1 : 0;
}
