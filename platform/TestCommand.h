#pragma once

#include <stdio.h>
#include <sys/wait.h>

#include <stdexcept>
#include <string>

// For tests that let somebody else's program judge.
struct TestCommand {
    // Runs a line of the shell to its end.
    explicit TestCommand(const std::string& line) {
        FILE* const pipe = popen(("(" + line + ") 2>&1").c_str(), "r");
        if (!pipe) throw std::runtime_error("not started: " + line);
        char piece[4096];
        while (const size_t count = fread(piece, 1, sizeof piece, pipe)) output.append(piece, count);
        const int status = pclose(pipe);
        code = WIFEXITED(status) ? WEXITSTATUS(status) : -1;
    }

    // With its error messages.
    std::string output;
    // -1 when a signal ended it.
    int code = -1;
};
