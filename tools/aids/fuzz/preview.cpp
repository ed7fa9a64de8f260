// What libFuzzer calls: the bytes of a PDF go the program's whole road to a thumbnail. Every input is a file that
// pagepreview takes as it is. script/fuzz builds and starts it.

#include <sys/mman.h>
#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <string>

#include "filters/GLibrary.h"
#include "tools/aids/fuzz/GFuzzBudget.h"
#include "tools/pagepreview/GPreviewJob.h"
#include "tools/pagepreview/GPreviewSession.h"

namespace {

// A file in memory, for as long as the process lives.
class MemoryFile {
  public:
    GPathName GetPath() const { return GPathName(("/proc/self/fd/" + std::to_string(file_)).c_str()); }
    void Fill(const uint8_t* data, size_t size) const {
        if (ftruncate(file_, 0) != 0 || pwrite(file_, data, size, 0) != static_cast<ssize_t>(size)) std::abort();
    }

  private:
    const int file_ = memfd_create("fuzz-preview", 0);
};

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    if (!GLibraryInitialize() || !std::freopen("/dev/null", "w", stdout)) std::abort();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    static const MemoryFile input, output;
    static const GPreviewSession session;
    input.Fill(data, size);
    const GFuzzBudget budget;
    GPreviewJob{input.GetPath(), output.GetPath()}.Run();
    return 0;
}
