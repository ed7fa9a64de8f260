// start-preview IN.pdf OUT.jpg: starts the pagepreview beside it as the host program does, with both paths scrambled.

#include <unistd.h>

#include <cstdio>
#include <filesystem>
#include <string>

#include "foundation/text/GProtectedText.h"

int main(int argc, char** argv) {
    if (argc != 3) {
        std::fputs("usage: start-preview IN.pdf OUT.jpg\n", stderr);
        return 2;
    }
    namespace fs = std::filesystem;
    const std::string program = fs::read_symlink("/proc/self/exe").replace_filename("pagepreview");
    const std::string input = GProtectText(fs::absolute(argv[1]).native());
    const std::string output = GProtectText(fs::absolute(argv[2]).native());
    execl(program.c_str(), program.c_str(), input.c_str(), output.c_str(), nullptr);
    std::perror(program.c_str());
    return 127;
}
