// Ten megapixels, row by row as images come, beside LittleCMS on one whole buffer; and what a first colour costs.

#include <benchmark/benchmark.h>
#include <lcms2.h>

#include <string>
#include <vector>

#include "colour/management/GCColorManipulation.h"
#include "colour/management/GCConversionInfo.h"
#include "colour/management/GCICCBased.h"
#include "colour/management/GCICCProfileCache.h"
#include "platform/files/GSpecialFolder.h"

namespace {

constexpr int32_t kWidth = 4000, kHeight = 2500;

GCProfileRef Load(const char* family) {
    const GString file = GString("ICCProfiles/Generic/Generic ") + family + " Profile.icc";
    const GString other = "ICC/AdobeRGB1998.icc";
    return GCICCProfileCache::Get()->GetProfileFromPath(
        GSpecialFolder(kFolderResources).Combine(family == std::string("AdobeRGB") ? other : file));
}

// Photographs have neighbours of similar colours, not noise.
double Sample(int32_t index) {
    return (index * 7 % 1000 + index / 1000 % 7) / 1006.0;
}

GCConverterRef CreateConverter(const char* family) {
    const auto source = GCICCBased::Create(Load(family)), target = GCICCBased::Create(Load("RGB"));
    GCConversionInfo info(GCSourceObjectInfo(3, {}, *source, true, nullptr, 3), *target, nullptr, 3);
    info.SetBlackPointCompensation(true);
    return GCGetConverterFactory()->CreateConverter(info);
}

void Start() {
    GCInitColorManagement();
    GCGetColorManipulation()->SetEngineType(GCEngineType::LittleCMS);
}

void ConvertRows(benchmark::State& state, const char* family, int32_t channels) {
    Start();
    const GCConverterRef converter = CreateConverter(family);
    GArray<double> row, result;
    for (int32_t i = 0; i < kWidth * channels; ++i) row.Append(Sample(i));
    for (auto _ : state) {
        for (int32_t y = 0; y < kHeight; ++y) converter->Convert(row, {}, nullptr, nullptr, result);
    }
    state.SetItemsProcessed(state.iterations() * kWidth * kHeight);
    GCTermColorManagement();
}
BENCHMARK_CAPTURE(ConvertRows, CMYK, "CMYK", 4)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(ConvertRows, Gray, "Gray", 1)->Unit(benchmark::kMillisecond)->Iterations(1);
BENCHMARK_CAPTURE(ConvertRows, RGB, "AdobeRGB", 3)->Unit(benchmark::kMillisecond)->Iterations(1);

void LibraryOnWholeBuffer(benchmark::State& state) {
    Start();
    const auto open = [](const char* family) {
        const GBuffer& data = Load(family)->GetData();
        return cmsOpenProfileFromMem(data.GetData(), static_cast<uint32_t>(data.GetLength()));
    };
    std::vector<uint16_t> in, out(size_t{3} * kWidth * kHeight);
    for (int32_t i = 0; i < 4 * kWidth * kHeight; ++i)
        in.push_back(static_cast<uint16_t>(Sample(i % (4 * kWidth)) * 65535));
    for (auto _ : state) {
        const cmsHPROFILE cmyk = open("CMYK"), rgb = open("RGB");
        const cmsHTRANSFORM transform = cmsCreateTransform(cmyk, TYPE_CMYK_16, rgb, TYPE_RGB_16, 1, 0x2000);
        cmsDoTransform(transform, in.data(), out.data(), kWidth * kHeight);
        cmsDeleteTransform(transform);
        cmsCloseProfile(cmyk);
        cmsCloseProfile(rgb);
    }
    GCTermColorManagement();
}
BENCHMARK(LibraryOnWholeBuffer)->Unit(benchmark::kMillisecond)->Iterations(1);

void FirstColor(benchmark::State& state, const char* family) {
    Start();
    for (auto _ : state) {
        GCGetConverterFactory()->ClearCache();
        benchmark::DoNotOptimize(CreateConverter(family));
    }
    GCTermColorManagement();
}
BENCHMARK_CAPTURE(FirstColor, CMYK, "CMYK")->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(FirstColor, RGB, "AdobeRGB")->Unit(benchmark::kMicrosecond);

void StartSettings(benchmark::State& state) {
    for (auto _ : state) {
        GCInitColorManagement();
        GCTermColorManagement();
    }
}
BENCHMARK(StartSettings)->Unit(benchmark::kMicrosecond);

}  // namespace
