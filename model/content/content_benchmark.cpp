// Names the speed of the lexer and of parsing page content into objects, in tokens per second.

#include <benchmark/benchmark.h>

#include <string>

#include "model/content/elements/GOPageContent.h"
#include "model/content/parsing/GOContentParser.h"
#include "model/content/parsing/GOSimpleContentLexer.h"
#include "model/document/GOModel.h"
#include "model/document/resources/GOResourceManager.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// What maps and drawings are made of.
constexpr char kDrawing[] =
    "q 1 0 0 1 72.5 640.25 cm\n0.25 w 1 J 0.2 0.4 0.6 rg\n"
    "100.125 200.5 m 110.75 215.5 l 120.5 210.25 l 130.0625 190.5 140.5 180.25 150.75 170 c h\nf\n"
    "0 G 12.5 14.25 m 15 200.125 l S\n10 10 50.5 60.75 re B Q\n";

class Content {
  public:
    Content(const char* piece, int64_t size) {
        GOInitialize();
        std::string data;
        while (static_cast<int64_t>(data.size()) < size) data += piece;
        streams_.Append(GAStream(*doc_, GADict(*doc_, GAStorage::Direct), GBuffer(data), {}, true));
        GOSimpleContentLexer lexer(streams_);
        while (lexer.NextToken() != GOToken::End) ++tokens_;
    }
    ~Content() {
        streams_.Clear();
        GOTerminate();
    }

    const GArray<GAStream>& GetStreams() const { return streams_; }
    const GADoc& GetDoc() const { return *doc_; }
    void Report(benchmark::State& state) const {
        state.counters["tokens"] =
            benchmark::Counter(static_cast<double>(tokens_), benchmark::Counter::kIsIterationInvariantRate);
    }

  private:
    GTestDoc doc_{"1 0 obj << /Type /Catalog >> endobj trailer << /Root 1 0 R >>", true};
    GArray<GAStream> streams_;
    int64_t tokens_ = 0;
};

void ReadTokens(benchmark::State& state) {
    const Content content(kDrawing, state.range(0));
    for (auto _ : state) {
        GOSimpleContentLexer lexer(content.GetStreams());
        while (lexer.NextToken() != GOToken::End) continue;
    }
    content.Report(state);
}
BENCHMARK(ReadTokens)->Arg(4 << 20)->Unit(benchmark::kMillisecond);

void ParseContent(benchmark::State& state) {
    const Content content(kDrawing, state.range(0));
    for (auto _ : state) {
        GOResourceManager resources(content.GetDoc());
        GOPageContent objects(nullptr);
        GOContentParser().Parse(content.GetStreams(), resources, objects);
        benchmark::DoNotOptimize(objects.GetCount());
    }
    content.Report(state);
}
BENCHMARK(ParseContent)->Arg(1 << 20)->Arg(8 << 20)->Unit(benchmark::kMillisecond);

}  // namespace
