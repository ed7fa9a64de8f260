#include <benchmark/benchmark.h>

#include "colour/management/GCColorManipulation.h"
#include "colour/spaces/GOColorConversion.h"
#include "colour/spaces/GTestColors.h"

// One colour of a document at a time, as text and drawings bring them.
static void ConvertColor(benchmark::State& state, const char* space, GArray<double> components, bool managed) {
    GCInitColorManagement();
    GCGetColorManipulation()->PushSettings();
    GCGetColorManipulation()->SetEngineType(GCEngineType::LittleCMS);
    {
        GTestObject object(space,
                           "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0 0] /C1 [0 1 1 0] >> endobj\n"
                           "7 0 obj << /FunctionType 4 /Domain [0 1] /Range [0 1 0 1 0 1 0 1] /Length @ >> stream\n"
                           "{ dup 0.5 mul exch dup 0.25 mul exch 0.75 mul 0 }\nendstream endobj\n");
        const GOColor color(object.GetSpace(), GMakeValue(components));
        GOColorSpaceResource& rgb = *GOObjectFactory::Get()->GetDeviceRGB();
        GOConversionSettings settings;
        settings.managed = managed;
        for (auto _ : state) benchmark::DoNotOptimize(GOConvertColor(color, rgb, settings));
    }
    GCTermColorManagement();
}

BENCHMARK_CAPTURE(ConvertColor, FromRGB, "/DeviceRGB", {1, 0, 0}, false);
BENCHMARK_CAPTURE(ConvertColor, FromCMYK, "/DeviceCMYK", {1, 0, 0, 0}, false);
BENCHMARK_CAPTURE(ConvertColor, FromCMYKThroughProfiles, "/DeviceCMYK", {1, 0, 0, 0}, true);
BENCHMARK_CAPTURE(ConvertColor, FromInk, "[/Separation /Spot /DeviceCMYK 6 0 R]", {0.5}, true);
BENCHMARK_CAPTURE(ConvertColor, FromInkByCalculator, "[/Separation /Spot /DeviceCMYK 7 0 R]", {0.5}, true);
