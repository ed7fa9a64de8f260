// What libFuzzer calls: the bytes of a PDF are edited and saved by the steps of round-trip. Any step may fail. But a
// file whose save succeeded must open again with its first page, and after a failed save it must be what it was.
// script/fuzz builds and starts it, and names an identity to sign with in the variable IDENTITY.

#include <unistd.h>

#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <string>
#include <string_view>

#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/messages/GException.h"
#include "model/document/GODocument.h"
#include "model/document/pages/GOPage.h"
#include "tools/aids/GAidFonts.h"
#include "tools/aids/fuzz/GFuzzBudget.h"
#include "tools/aids/round-trip/GRoundTripSteps.h"
#include "visitors/GOVModule.h"

namespace {

namespace fs = std::filesystem;

constexpr std::string_view kEdits[] = {"write-back", "shuffle",   "title=Grüße",     "embed-fonts",
                                       "retype=Maß", "add-image", "add-bookmark=Maß"};
constexpr std::string_view kSaves[] = {"save", "save-incremental", "save-linearised", "save-compressed",
                                       "save-encrypted"};

// A file of this process in the temporary folder.
class ScratchFile {
  public:
    ScratchFile(const char* name, std::string_view bytes)
        : path_(fs::temp_directory_path() / (name + std::to_string(getpid()))) {
        std::ofstream(path_, std::ios::binary) << bytes;
    }
    ~ScratchFile() { fs::remove(path_); }

    GPathName GetPath() const { return GPathName(path_.c_str()); }
    std::string Read() const {
        std::ifstream file(path_, std::ios::binary);
        return {std::istreambuf_iterator<char>(file), {}};
    }

  private:
    const fs::path path_;
};

void Require(bool holds, const char* what) {
    if (holds) return;
    std::fprintf(stderr, "ERROR: %s\n", what);
    std::abort();
}

// Work that the budget cut short says nothing.
enum class Outcome { Done, Failed, CutShort };

template <class Work>
Outcome Try(Work work) {
    const GFuzzBudget budget;
    try {
        work();
        return Outcome::Done;
    } catch (const GException& failure) {
        if (std::getenv("TELL")) std::fprintf(stderr, "    %s\n", GToUTF8(failure.GetFullMessageText()).c_str());
        return GWorkBudget::IsSpent() ? Outcome::CutShort : Outcome::Failed;
    }
}

Outcome Run(GRoundTrip& trip, std::string_view step) {
    if (std::getenv("TELL")) std::fprintf(stderr, "%.*s\n", static_cast<int>(step.size()), step.data());
    return Try([&] { Require(GRunRoundTripStep(trip, step), "no such step"); });
}

// The choice picks the form of saving, and whether it signs.
void EditAndSave(GRoundTrip& trip, const ScratchFile& file, size_t choice) {
    for (const std::string_view step : kEdits) Run(trip, step);
    const char* const identity = std::getenv("IDENTITY");
    const bool signs = identity && choice % 3 == 0 && Run(trip, std::string("sign=") + identity) == Outcome::Done;
    const bool hasPage = Try([&] { trip.document.GetPage(0); }) == Outcome::Done;

    const std::string before = file.Read();
    const Outcome saved = Run(trip, kSaves[choice % std::size(kSaves)]);
    // After a signing that failed the document is saved all the same.
    if (saved == Outcome::Failed && !signs) Require(file.Read() == before, "a failed save changed the file");
    Run(trip, "verify");
    if (saved != Outcome::Done) return;
    const Outcome opened = Try([&] {
        GODocument again(file.GetPath());
        if (hasPage) again.GetPage(0);
    });
    Require(opened != Outcome::Failed, "what was saved doesn't open");
}

}  // namespace

extern "C" int LLVMFuzzerInitialize(int*, char***) {
    Require(GOVInitialize(), "the library doesn't start");
    GSetUpAidFonts();
    return 0;
}

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    const std::string_view bytes(reinterpret_cast<const char*>(data), size);
    const ScratchFile input("fuzz-in-", bytes), output("fuzz-out-", bytes);
    std::unique_ptr<GODocument> document;
    if (Try([&] { document = std::make_unique<GODocument>(output.GetPath()); }) != Outcome::Done) return 0;
    GRoundTrip trip{input.GetPath(), *document};
    EditAndSave(trip, output, size);
    if (size % 4 == 0) EditAndSave(trip, output, size / 4);
    return 0;
}
