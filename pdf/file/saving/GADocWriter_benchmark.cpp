// What it costs to open and save a document whose bookmarks form one long chain, beside qpdf. qpdf's time is that of
// its process, so both are measured by the clock.

#include <benchmark/benchmark.h>

#include <cstdlib>
#include <string>

#include "pdf/file/GTestDoc.h"
#include "pdf/objects/document/GADocSaveParams.h"

namespace {

std::string MakeFile(int64_t bookmarks) {
    constexpr int64_t kFirst = 5;
    const int64_t last = kFirst + bookmarks - 1;
    const auto refer = [](const char* key, int64_t number) { return key + (" " + std::to_string(number)) + " 0 R"; };
    std::string text = R"(
        1 0 obj << /Type /Catalog /Pages 2 0 R /Outlines 4 0 R >> endobj
        2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
        3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] >> endobj
        4 0 obj << )" + refer("/First", kFirst) +
                       refer("/Last", last) + " >> endobj\n";
    for (int64_t i = kFirst; i <= last; ++i) {
        text += std::to_string(i) + " 0 obj << /Title (Chapter) /Parent 4 0 R /Dest [3 0 R /Fit]" +
                (i > kFirst ? refer("/Prev", i - 1) : "") + (i < last ? refer("/Next", i + 1) : "") + " >> endobj\n";
    }
    return GMakeTestPdf(text + "trailer << /Root 1 0 R >>");
}

void SaveBookmarks(benchmark::State& state) {
    GAInitialize();
    {
        const GTestFile file(MakeFile(state.range(0))), saved("");
        GADocSaveParams params;
        params.target = saved.GetPath();
        params.flags = static_cast<uint32_t>(state.range(1));
        for (auto _ : state) {
            GADoc doc(file.GetPath());
            doc.Save(params);
            doc.Close();
        }
    }
    GATerminate();
}
BENCHMARK(SaveBookmarks)
    ->ArgsProduct({{10000, 40000}, {0, GADocSaveParams::kMergeEquivalent, GADocSaveParams::kLinearize}})
    ->ArgNames({"bookmarks", "flags"})
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

void SaveBookmarksWithQpdf(benchmark::State& state) {
    const GTestFile file(MakeFile(state.range(0))), saved("");
    const std::string command = std::string("qpdf ") + file.GetSystemPath() + " " + saved.GetSystemPath();
    for (auto _ : state) {
        if (std::system(command.c_str()) != 0) return state.SkipWithError("qpdf failed");
    }
}
BENCHMARK(SaveBookmarksWithQpdf)
    ->Arg(10000)
    ->Arg(40000)
    ->ArgName("bookmarks")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond);

}  // namespace
