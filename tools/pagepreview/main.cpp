// pagepreview INPUT OUTPUT: writes a thumbnail of a PDF's first page as a JPEG file. The host program starts it with
// both paths scrambled and reads its standard output and exit code: 0 when the whole page was painted and
// written, 1 otherwise.

#include <csignal>
#include <cstdio>
#include <exception>

#include "filters/GLibrary.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GException.h"
#include "foundation/text/GProtectedText.h"
#include "platform/GCommandArgs.h"
#include "platform/system/PUNIXHeap.h"
#include "tools/pagepreview/GPreviewJob.h"
#include "tools/pagepreview/GPreviewSession.h"

namespace {

constexpr size_t kHeapInHugePages = 64 << 20;

// Too little memory may end it half way.
bool StartLibrary() {
    try {
        return GLibraryInitialize();
    } catch (...) {
        return false;
    }
}

bool ReadArguments(int argc, char** argv, GPreviewJob& job) {
    const GCommandArgs arguments(argc, argv, true);
    if (arguments.GetArguments().GetCount() != 3) {
        std::puts("Not valid command line parameters.");
        return false;
    }
    job.input.SetDisplayPath(GDecodeProtectedText(arguments.GetArguments()[1]));
    job.output.SetDisplayPath(GDecodeProtectedText(arguments.GetArguments()[2]));
    if (job.input.IsEmpty() || job.output.IsEmpty()) {
        std::puts("Input or output file is not specified.");
        return false;
    }
    return true;
}

int Run(int argc, char** argv) {
    GPreviewJob job;
    const bool valid = ReadArguments(argc, argv, job);
    const int64_t size = job.GetInputSize();
    // All that the document holds may be read once.
    GWorkBudget budget(kMaxOperations, kMaxDecodedBytes + size, kMaxPixels);
    GPreviewSession::LimitTime();
    GPreviewSession::LimitMemory(size);
    GPreviewSession session;
    const int code = valid && job.Run() ? 0 : 1;
    session.End();
    return code;
}

}  // namespace

int main(int argc, char** argv) {
    PUNIXUseHugePages(kHeapInHugePages);
    // A host that no longer listens still wants its picture.
    std::signal(SIGPIPE, SIG_IGN);
    // Writing beyond a limit of file sizes fails without ending the process.
    std::signal(SIGXFSZ, SIG_IGN);
    int code = 1;
    if (!StartLibrary()) {
        std::puts("    Exception: the library could not be started:");
        return code;
    }
    try {
        code = Run(argc, argv);
    } catch (const GException& exception) {
        GPrintException(exception);
    } catch (const std::exception& exception) {
        std::printf("    Exception: %s:\n", exception.what());
    }
    try {
        GLibraryTerminate();
    } catch (const GException&) {
    }
    return code;
}
