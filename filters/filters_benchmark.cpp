// The filters of the way to a thumbnail, each beside the library under it called directly.

#include <benchmark/benchmark.h>
#include <jpeglib.h>
#include <zlib.h>

#include <cstdio>

#include "filters/GCCITTDecode.h"
#include "filters/GCCITTEncode.h"
#include "filters/GDCTDecode.h"
#include "filters/GDCTEncode.h"
#include "filters/GFlateDecode.h"
#include "filters/GFlateEncode.h"
#include "filters/GLZWDecode.h"
#include "filters/GLZWTestEncoder.h"
#include "filters/GPNGEncode.h"
#include "filters/GPNGOptiDecode.h"
#include "foundation/GMemoryInStream.h"

namespace {

constexpr int32_t kWidth = 2000;
constexpr int32_t kHeight = 1500;
constexpr int32_t kImageSize = kWidth * kHeight * 3;
constexpr int32_t kStep = 102400;

GBuffer ReadAll(GInStream& stream) {
    GBuffer all;
    for (GBuffer part; stream.Read(part, kStep) > 0;) all += part;
    return all;
}

// Something between a drawing and a photo.
const GBuffer& GetImage() {
    static const GBuffer image = [] {
        GBuffer samples;
        samples.Reserve(kImageSize);
        uint32_t seed = 1;
        for (int32_t y = 0; y < kHeight; y++) {
            for (int32_t x = 0; x < kWidth; x++) {
                seed = seed * 1664525 + 1013904223;
                const uint32_t noise = x % 500 < 250 ? seed >> 29 : 0;
                for (int32_t c = 0; c < 3; c++) {
                    samples.AppendByte(static_cast<uint8_t>(x / 8 + y / 16 * c + noise + (x * y / 30000 % 2) * 60));
                }
            }
        }
        return samples;
    }();
    return image;
}

GBuffer Deflate(GStreamSource source) {
    GFlateEncode stream(std::move(source), 6);
    return ReadAll(stream);
}

void InflateWithZlib(benchmark::State& state, const GBuffer& data) {
    std::vector<Bytef> out(kStep);
    int64_t length = 0;
    for (auto _ : state) {
        z_stream zlib{};
        inflateInit(&zlib);
        zlib.next_in = const_cast<Bytef*>(data.GetBytes());
        zlib.avail_in = static_cast<uInt>(data.GetLength());
        int result = Z_OK;
        while (result == Z_OK) {
            zlib.next_out = out.data();
            zlib.avail_out = static_cast<uInt>(out.size());
            result = inflate(&zlib, Z_SYNC_FLUSH);
        }
        length += static_cast<int64_t>(zlib.total_out);
        inflateEnd(&zlib);
    }
    state.SetBytesProcessed(length);
}

template <class Stream, class... Args>
void Decode(benchmark::State& state, const GBuffer& data, Args... args) {
    int64_t length = 0;
    for (auto _ : state) {
        Stream stream(std::make_unique<GMemoryInStream>(data), args...);
        for (GBuffer part; stream.Read(part, kStep) > 0;) length += part.GetLength();
    }
    state.SetBytesProcessed(length);
}

const GBuffer& GetPlain() {
    static const GBuffer data = Deflate(std::make_unique<GMemoryInStream>(GetImage()));
    return data;
}

template <class Encoder>
const GBuffer& GetPredicted() {
    static const GBuffer data =
        Deflate(std::make_unique<Encoder>(std::make_unique<GMemoryInStream>(GetImage()), kWidth, 3, 8));
    return data;
}

void Flate(benchmark::State& state) {
    Decode<GFlateDecode>(state, GetPlain());
}
void Flate_zlib(benchmark::State& state) {
    InflateWithZlib(state, GetPlain());
}
BENCHMARK(Flate);
BENCHMARK(Flate_zlib);

template <class Encoder>
void FlateWithPredictor(benchmark::State& state) {
    const GBuffer& data = GetPredicted<Encoder>();
    int64_t length = 0;
    for (auto _ : state) {
        GPNGOptiDecode stream(std::make_unique<GFlateDecode>(std::make_unique<GMemoryInStream>(data)), kWidth, 3, 8);
        for (GBuffer part; stream.Read(part, kStep) > 0;) length += part.GetLength();
    }
    state.SetBytesProcessed(length);
}
template <class Encoder>
void FlateWithPredictor_zlib(benchmark::State& state) {
    InflateWithZlib(state, GetPredicted<Encoder>());
}
BENCHMARK(FlateWithPredictor<GPNGSubEncode>);
BENCHMARK(FlateWithPredictor_zlib<GPNGSubEncode>);
BENCHMARK(FlateWithPredictor<GPNGUpEncode>);
BENCHMARK(FlateWithPredictor_zlib<GPNGUpEncode>);
BENCHMARK(FlateWithPredictor<GPNGAvgEncode>);
BENCHMARK(FlateWithPredictor_zlib<GPNGAvgEncode>);
BENCHMARK(FlateWithPredictor<GPNGPaethEncode>);
BENCHMARK(FlateWithPredictor_zlib<GPNGPaethEncode>);

// There is no library under this one: zlib is what the same image usually comes through.
void LZW(benchmark::State& state) {
    static const GBuffer data = GEncodeLZW(GetImage().GetView(), 1, 4094);
    Decode<GLZWDecode>(state, data, true);
}
BENCHMARK(LZW);

void Fax(benchmark::State& state) {
    const GCCITTParameters parameters{.K = -1, .Columns = kWidth * 8, .Rows = kHeight};
    static const GBuffer data = [&] {
        GBuffer rows;
        for (int32_t i = 0; i < kWidth * kHeight; i++) {
            // Strokes in lines, as on a printed page.
            const bool inLine = i / kWidth % 60 < 40;
            rows.AppendByte(inLine && (i % kWidth + i / kWidth / 9) % 5 < 2 ? 0x87 : 0xff);
        }
        GCCITTEncode stream(std::make_unique<GMemoryInStream>(rows), parameters);
        return ReadAll(stream);
    }();
    Decode<GCCITTDecode>(state, data, parameters);
}
BENCHMARK(Fax);

const GBuffer& GetJPEG() {
    static const GBuffer data = [] {
        GDCTEncode stream(std::make_unique<GMemoryInStream>(GetImage()), kWidth, kHeight, 3, -1, 85);
        return ReadAll(stream);
    }();
    return data;
}

void DCT(benchmark::State& state) {
    const GBuffer& data = GetJPEG();
    for (auto _ : state) {
        GDCTDecode stream(std::make_unique<GMemoryInStream>(data), -1);
        stream.SetReduction(static_cast<int32_t>(state.range(0)));
        for (GBuffer part; stream.Read(part, kStep) > 0;) benchmark::DoNotOptimize(part.GetData());
    }
}
void DCT_libjpeg(benchmark::State& state) {
    const GBuffer& data = GetJPEG();
    std::vector<JSAMPLE> samples(kWidth * 3);
    for (auto _ : state) {
        jpeg_decompress_struct jpeg{};
        jpeg_error_mgr errors;
        jpeg.err = jpeg_std_error(&errors);
        jpeg_create_decompress(&jpeg);
        jpeg_mem_src(&jpeg, data.GetBytes(), static_cast<unsigned long>(data.GetLength()));
        jpeg_read_header(&jpeg, TRUE);
        jpeg.scale_num = 1;
        jpeg.scale_denom = static_cast<unsigned>(state.range(0));
        jpeg_start_decompress(&jpeg);
        while (jpeg.output_scanline < jpeg.output_height) {
            JSAMPROW row = samples.data();
            jpeg_read_scanlines(&jpeg, &row, 1);
        }
        jpeg_finish_decompress(&jpeg);
        jpeg_destroy_decompress(&jpeg);
    }
}
BENCHMARK(DCT)->Arg(1)->Arg(2)->Arg(8);
BENCHMARK(DCT_libjpeg)->Arg(1)->Arg(2)->Arg(8);

}  // namespace
