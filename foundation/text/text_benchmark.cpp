// What a page does with texts: names and messages of plain characters are converted, compared and looked up.

#include <benchmark/benchmark.h>
#include <unicode/ustring.h>

#include <string>
#include <unordered_map>

#include "foundation/containers/GHashMap.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUTF8Encoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/text/GString.h"

namespace {

const std::string kPlain(60, 'a');
const std::string kLatin = kPlain + "\xC3\xA4";

void Encode(benchmark::State& state, const std::string& text, GEncoding* target) {
    GString string(text.c_str(), GUTF8Encoding::GetGlobal(), true);
    GBuffer out;
    for (auto _ : state) {
        string.Encode(out, target);
        benchmark::DoNotOptimize(out);
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK_CAPTURE(Encode, plain_to_utf16, kPlain, GUnicodeEncoding::GetGlobal());
BENCHMARK_CAPTURE(Encode, plain_to_winansi, kPlain, GWinAnsiEncoding::GetGlobal());
BENCHMARK_CAPTURE(Encode, latin_to_utf16, kLatin, GUnicodeEncoding::GetGlobal());
BENCHMARK_CAPTURE(Encode, latin_to_winansi, kLatin, GWinAnsiEncoding::GetGlobal());

void ToUTF16ByICU(benchmark::State& state, const std::string& text) {
    char16_t out[100];
    for (auto _ : state) {
        UErrorCode error = U_ZERO_ERROR;
        u_strFromUTF8(out, 100, nullptr, text.data(), static_cast<int32_t>(text.size()), &error);
        benchmark::DoNotOptimize(out);
        benchmark::ClobberMemory();
    }
    state.SetBytesProcessed(state.iterations() * text.size());
}
BENCHMARK_CAPTURE(ToUTF16ByICU, plain, kPlain);
BENCHMARK_CAPTURE(ToUTF16ByICU, latin, kLatin);

GString MakeKey(int32_t i) {
    return GString("Separation colour ") + GString(i);
}

void LookUpGString(benchmark::State& state) {
    GHashMap<GString, int32_t> map;
    for (int32_t i = 0; i < 100; ++i) map.Put(MakeKey(i), i);
    GString key = MakeKey(50);
    if (state.range(0)) key.MakeUnicode();
    for (auto _ : state) benchmark::DoNotOptimize(map.Find(key));
}
BENCHMARK(LookUpGString)->ArgName("other_encoding")->Arg(0)->Arg(1);

void LookUpStdString(benchmark::State& state) {
    std::unordered_map<std::string, int32_t> map;
    for (int32_t i = 0; i < 100; ++i) map["Separation colour " + std::to_string(i)] = i;
    std::string key = "Separation colour 50";
    for (auto _ : state) benchmark::DoNotOptimize(map.find(key));
}
BENCHMARK(LookUpStdString);

void CompareWithLiteral(benchmark::State& state) {
    GString text = "DeviceRGB";
    for (auto _ : state) benchmark::DoNotOptimize(text == "DeviceCMYK");
}
BENCHMARK(CompareWithLiteral);

void FindMessage(benchmark::State& state) {
    GRegisterFoundationStrings();
    for (auto _ : state) benchmark::DoNotOptimize(GGetString(40270));
}
BENCHMARK(FindMessage);

void FindGlyphName(benchmark::State& state) {
    GBuffer name("Acircumflexdotbelow");
    for (auto _ : state) benchmark::DoNotOptimize(GUnicodeEncoding::FindUnicode(name));
}
BENCHMARK(FindGlyphName);

}  // namespace
