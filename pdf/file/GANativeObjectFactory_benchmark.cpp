// What it costs to open a document and to reach the content of its first page, with a classic cross-reference table and
// with object streams, for documents of a hundred and of a hundred thousand objects.

#include <benchmark/benchmark.h>

#include "foundation/memory/GBuffer.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/values/GAValues.h"

namespace {

std::string MakeText(int64_t objects) {
    std::string text = R"(
        1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
        2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj
        3 0 obj << /Type /Page /Parent 2 0 R /MediaBox [0 0 100 100] /Resources 5 0 R /Contents 4 0 R >> endobj
        4 0 obj << /Length @ >> stream
0 0 50 50 re f
endstream endobj
        5 0 obj << /ProcSet [/PDF /Text] >> endobj
    )";
    for (int64_t i = 6; i <= objects; ++i) {
        const std::string number = std::to_string(i);
        text +=
            number + " 0 obj << /Type /Font /Name /F" + number + " /Widths [500 250.5 333 0] /Next 1 0 R >> endobj\n";
    }
    return text + "trailer << /Root 1 0 R >>";
}

void OpenFirstPage(benchmark::State& state) {
    GAInitialize();
    {
        const GTestFile file(GMakeTestPdf(MakeText(state.range(0)), static_cast<GTestXRef>(state.range(1))));
        const GNameKey kPages("Pages"), kKids("Kids"), kResources("Resources"), kContents("Contents");
        for (auto _ : state) {
            const GADoc doc = GADocFactory::Get()->OpenDocument(file.GetPath(), GBuffer(), true);
            const GADict page = doc.GetCatalog().GetDict(kPages).GetArray(kKids).GetDict(0);
            GBuffer content;
            page.GetStream(kContents).GetData(content);
            benchmark::DoNotOptimize(page.GetDict(kResources));
            doc.Close();
        }
    }
    GATerminate();
}
BENCHMARK(OpenFirstPage)
    ->ArgsProduct({{100, 100000}, {0, 1}})
    ->ArgNames({"objects", "streams"})
    ->Unit(benchmark::kMicrosecond);

}  // namespace
