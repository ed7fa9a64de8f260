// What signing and verifying a file of 200 MB cost, beside a plain save and "openssl dgst", and how listing and saving
// fields grows with their number. Times are those of the clock, since the digest is another process; peak_MB is the
// most that the process has held so far.

#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include "foundation/streams/GInStream.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/document/GTestDocument.h"
#include "model/interactive/fields/GOInteractiveFormManager.h"
#include "model/interactive/signatures/GODigitalSignatureSupportImp.h"
#include "model/interactive/signatures/GOSignatureField.h"
#include "model/interactive/signatures/GOSignatureRequest.h"
#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"
#include "platform/TestCommand.h"

namespace {

class Filler : public GInStream {
  public:
    std::unique_ptr<GInStream> Clone() override { return std::make_unique<Filler>(*this); }
    int32_t Read(GBuffer& out, int32_t max) override {
        out = GBuffer(std::string(std::min(max, kSize - position_), 'x'));
        position_ += out.GetLength();
        return out.IsEmpty() ? -1 : out.GetLength();
    }
    void Reset() override { position_ = 0; }

  private:
    static constexpr int32_t kSize = 200'000'000;
    int32_t position_ = 0;
};

// Saved, with a field that is signed.
class LargeDocument : public GTestDocument {
  public:
    explicit LargeDocument(benchmark::State& state) : GTestDocument(GMakePageText("")), state_(state) {
        const std::string identity = identity_.GetSystemPath();
        TestCommand(
            "openssl req -x509 -nodes -newkey rsa:2048 -subj /CN=a -keyout - | openssl pkcs12 -export -passout pass:a "
            "-out " +
            identity);
        const GADoc& doc = (*this)->GetGADoc();
        Filler filler;
        doc.GetCatalog().Put(GNameKey("Filler"), GAStream(doc, GADict(doc, GAStorage::Direct), filler, {}, false));
        GOObjectImpFactory::Get().GetDigitalSignatureSupport().AddSignatureField(doc, "a", 0, {}, GADict());
        Sign({});
    }
    ~LargeDocument() {
        rusage usage{};
        getrusage(RUSAGE_SELF, &usage);
        state_.counters["peak_MB"] = static_cast<double>(usage.ru_maxrss) / 1024;
    }

    void Sign(const GADocSaveParams& params) {
        (*this)->SetSignatureRequest({identity_.GetPath(), "a", "a"});
        (*this)->Save(params);
    }

  private:
    benchmark::State& state_;
    const GTestFile identity_{""};
};

GArray<GOInteractiveFormManager::Field> FindFields(GODocument& document, const char* type) {
    return GOObjectFactory::Get()->GetFormManager(document.GetGADoc())->FindFields(type, GOWidgetFilter::With);
}

GADocSaveParams GetParams(const benchmark::State& state) {
    GADocSaveParams params;
    params.flags = state.range(0) ? uint32_t{GADocSaveParams::kIncremental} : 0;
    return params;
}

void Digest(benchmark::State& state) {
    LargeDocument document(state);
    const std::string line = std::string("openssl dgst -sha256 ") + document->GetPathName().GetSystemPath();
    for (auto _ : state) {
        if (TestCommand(line).code != 0) state.SkipWithError("no digest");
    }
}

void Save(benchmark::State& state) {
    LargeDocument document(state);
    for (auto _ : state) document->Save(GetParams(state));
}

void SaveAndSign(benchmark::State& state) {
    LargeDocument document(state);
    for (auto _ : state) document.Sign(GetParams(state));
}

void Verify(benchmark::State& state) {
    LargeDocument document(state);
    const GOInteractiveFormManager::Field field = FindFields(*document, "Sig")[0];
    for (auto _ : state) {
        if (!static_cast<GOSignatureField&>(*field).Verify()) state.SkipWithError("not intact");
    }
}

void SetUpLarge(benchmark::internal::Benchmark* run) {
    run->Unit(benchmark::kMillisecond)->UseRealTime()->Iterations(3);
}
BENCHMARK(Digest)->Apply(SetUpLarge);
BENCHMARK(Save)->ArgName("incremental")->DenseRange(0, 1)->Apply(SetUpLarge);
BENCHMARK(SaveAndSign)->ArgName("incremental")->DenseRange(0, 1)->Apply(SetUpLarge);
BENCHMARK(Verify)->Apply(SetUpLarge);

// Each field has a widget of its own, so that the filter must ask whether that is a field too.
void ListFieldsAndSave(benchmark::State& state) {
    std::string fields, objects;
    for (int64_t i = 0; i < state.range(0); ++i) {
        const std::string field = std::to_string(10 + 2 * i), widget = std::to_string(11 + 2 * i);
        fields += field + " 0 R ";
        objects += field + " 0 obj << /FT /Tx /T (" + field + ") /Kids [" + widget + " 0 R] >> endobj " + widget +
                   " 0 obj << /Subtype /Widget /Parent " + field + " 0 R >> endobj\n";
    }
    const GTestModel model;
    const GTestFile file(GMakeTestPdf("1 0 obj << /Type /Catalog /AcroForm << /Fields [" + fields + "] >> >> endobj " +
                                      objects + "trailer << /Root 1 0 R >>"));
    for (auto _ : state) {
        GODocument document(file.GetPath());
        const auto found = FindFields(document, "Tx");
        if (found.GetCount() != state.range(0)) state.SkipWithError("fields are missing");
        GADocSaveParams params;
        params.flags = GADocSaveParams::kIncremental;
        document.Save(params);
    }
}
BENCHMARK(ListFieldsAndSave)->Arg(1000)->Arg(10000)->Arg(100000)->Unit(benchmark::kMillisecond);

}  // namespace
