// Findings are logged, written into a file and read back. Ten times as many should take at most twelve times as long,
// whether they come from more pages or from fuller ones.

#include <benchmark/benchmark.h>

#include "model/document/GTestDocument.h"
#include "report/GrTestCheck.h"

namespace {

void LogWriteAndRead(benchmark::State& state) {
    const auto pageCount = int32_t(state.range(0)), linesPerPage = int32_t(state.range(1));
    const GTestModel model;
    const GTestFile checked(GMakeTestPdf(GrMakePagesText(pageCount, [&](int32_t page) {
        std::string lines;
        for (int32_t i = 0; i < linesPerPage; ++i) {
            lines += "0." + std::to_string(10 + (page + i) % 30) + " w 0 0 m 50 " + std::to_string(i) + " l S\n";
        }
        return lines;
    })));
    const GTestFile report("");
    size_t mostLoaded = 0;
    for (auto _ : state) {
        GrReportDatabase database, again;
        {
            GODocument document(checked.GetPath());
            GrRDBPageSliceCache& pages = database.GetSliceDoc(document.GetGADoc()).GetPageSlices();
            GrTestCheck check;
            for (int32_t i = 0; i < pageCount; ++i) {
                check.CheckPage(database, *document.GetPage(i));
                mostLoaded = std::max(mostLoaded, pages.GetLoadedCount());
            }
        }
        GrTestTarget target;
        target.Write(*database.GetSliceDocs().front());
        target.Save(report.GetPath());
        GrRDBSliceDoc& read = GrReadReportFile(again, report.GetPath());
        if (GrCountFindings(read) != int64_t{pageCount} * linesPerPage) state.SkipWithError("findings were lost");
        mostLoaded = std::max(mostLoaded, read.GetPageSlices().GetLoadedCount());
    }
    state.SetItemsProcessed(state.iterations() * pageCount * linesPerPage);
    state.counters["most_slices_loaded"] = double(mostLoaded);
}
BENCHMARK(LogWriteAndRead)
    ->ArgNames({"pages", "findings_each"})
    ->Args({100, 100})
    ->Args({1000, 10})
    ->Args({1000, 100})
    ->Args({1, 10'000})
    ->Args({1, 100'000})
    ->Unit(benchmark::kMillisecond);

}  // namespace
