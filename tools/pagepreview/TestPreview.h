#pragma once

#include <gtest/gtest.h>
#include <sys/resource.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

#include "foundation/text/GProtectedText.h"
#include "platform/TestSystemCall.h"

#ifdef G_POOL_IS_MALLOC
inline constexpr bool kIsInstrumented = true;  // the sanitizers make everything slower and larger
#else
inline constexpr bool kIsInstrumented = false;
#endif

// Runs the program beside this test with a folder of its own as working folder. A run that hangs
// ends by a signal, and so does one that crashes.
class TestPreview : public testing::Test {
  protected:
    struct Result {
        int code;  // negative: the signal that ended it
        std::string output;
        double seconds;
        long megabytes;
    };

    TestPreview() {
        std::string name = (std::filesystem::temp_directory_path() / "preview_XXXXXX").string();
        root_ = mkdtemp(name.data());
    }
    ~TestPreview() override { std::filesystem::remove_all(root_); }

    std::string At(const std::string& name) const { return root_ + "/" + name; }
    std::string Write(const std::string& name, const std::string& content) const {
        std::ofstream(At(name), std::ios::binary) << content;
        return At(name);
    }
    std::string Read(const std::string& name) const {
        std::ifstream file(At(name), std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }
    std::vector<std::string> GetNames() const {
        std::vector<std::string> names;
        for (auto& item : std::filesystem::recursive_directory_iterator(root_)) {
            names.push_back(item.path().lexically_relative(root_));
        }
        std::sort(names.begin(), names.end());
        return names;
    }

    Result Start(const std::vector<std::string>& arguments) const {
        std::FILE* output = std::tmpfile();
        const pid_t process = fork();
        if (process == 0) RunProgram(arguments, fileno(output));
        int status = 0;
        rusage usage{};
        wait4(process, &status, 0, &usage);
        Result result{WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status), "",
                      static_cast<double>(usage.ru_utime.tv_sec + usage.ru_stime.tv_sec) +
                          static_cast<double>(usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6,
                      usage.ru_maxrss / 1024};
        std::rewind(output);
        for (int byte; (byte = std::fgetc(output)) != EOF;) result.output += static_cast<char>(byte);
        std::fclose(output);
        return result;
    }
    Result Preview(const std::string& input, const std::string& output) const {
        return Start({GProtectText(input), GProtectText(output)});
    }

    // Processor time and memory for the program's work; without a limit it chooses its own.
    rlim_t bytes_ = RLIM_INFINITY;
    rlim_t seconds_ = kIsInstrumented ? 20 : RLIM_INFINITY;
    // Reads that begin at this place of a file fail, as on a broken disk; 0 for none.
    uint32_t unreadable_ = 0;

  private:
    [[noreturn]] void RunProgram(const std::vector<std::string>& arguments, int output) const {
        alarm(kIsInstrumented ? 300 : 60);
        // As a server's threads often do, which leave signals to one of them.
        sigset_t signals;
        sigfillset(&signals);
        sigdelset(&signals, SIGALRM);
        sigprocmask(SIG_BLOCK, &signals, nullptr);
        const rlimit time{seconds_, RLIM_INFINITY};
        setrlimit(RLIMIT_CPU, &time);
        const rlimit memory{bytes_, RLIM_INFINITY};
        setrlimit(RLIMIT_DATA, &memory);
        // A failure has the code 1, so the sanitizers need another.
        setenv("ASAN_OPTIONS", "exitcode=99", 0);
        setenv("UBSAN_OPTIONS", "exitcode=99:print_stacktrace=1", 0);
        if (unreadable_ != 0 && !GFailSystemCall(SYS_pread64, EIO, 3, unreadable_)) _exit(126);
        std::string program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("pagepreview");
        std::vector<char*> words{program.data()};
        for (const std::string& argument : arguments) words.push_back(const_cast<char*>(argument.c_str()));
        words.push_back(nullptr);
        if (chdir(root_.c_str()) == 0 && dup2(output, STDOUT_FILENO) >= 0) execv(program.c_str(), words.data());
        _exit(127);
    }

    std::string root_;
};
