// The filters of the way to a thumbnail, each beside the library under it called directly.

#include <benchmark/benchmark.h>
#include <jpeglib.h>
#include <png.h>
#include <zlib.h>

#include <cstdio>
#include <cstring>
#include <vector>

#include "filters/bilevel/GCCITTDecode.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/general/GFlateDecode.h"
#include "filters/general/GFlateEncode.h"
#include "filters/general/GLZWDecode.h"
#include "filters/general/GLZWTestEncoder.h"
#include "filters/general/GPNGOptiDecode.h"
#include "filters/jpeg/GDCTDecode.h"
#include "filters/jpeg/GDCTEncode.h"
#include "foundation/streams/GMemoryInStream.h"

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

void Flate(benchmark::State& state) {
    Decode<GFlateDecode>(state, GetPlain());
}
void Flate_zlib(benchmark::State& state) {
    InflateWithZlib(state, GetPlain());
}
BENCHMARK(Flate);
BENCHMARK(Flate_zlib);

// The picture as a PNG file whose rows all have the filter.
GBuffer MakePNG(int filter) {
    GBuffer file;
    png_structp png = png_create_write_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
    png_infop info = png_create_info_struct(png);
    const auto write = [](png_structp to, png_bytep data, size_t size) {
        static_cast<GBuffer*>(png_get_io_ptr(to))->AppendBytes(data, static_cast<int32_t>(size));
    };
    png_set_write_fn(png, &file, write, nullptr);
    png_set_IHDR(png, info, kWidth, kHeight, 8, PNG_COLOR_TYPE_RGB, PNG_INTERLACE_NONE, PNG_COMPRESSION_TYPE_DEFAULT,
                 PNG_FILTER_TYPE_DEFAULT);
    png_set_filter(png, PNG_FILTER_TYPE_BASE, filter);
    png_write_info(png, info);
    for (int32_t y = 0; y < kHeight; y++) png_write_row(png, GetImage().GetBytes() + y * kWidth * 3);
    png_write_end(png, nullptr);
    png_destroy_write_struct(&png, &info);
    return file;
}

// The compressed rows, as a PDF has them.
GBuffer GetRows(const GBuffer& file) {
    GBuffer rows;
    constexpr int32_t kSignature = 8, kAroundData = 12;
    for (int32_t at = kSignature; at < file.GetLength();) {
        const uint8_t* const chunk = file.GetBytes() + at;
        const int32_t size = static_cast<int32_t>(png_get_uint_32(chunk));
        if (std::memcmp(chunk + 4, "IDAT", 4) == 0) rows.AppendBytes(chunk + 8, size);
        at += size + kAroundData;
    }
    return rows;
}

void FlateWithPredictor(benchmark::State& state, int filter) {
    const GBuffer data = GetRows(MakePNG(filter));
    int64_t length = 0;
    for (auto _ : state) {
        GPNGOptiDecode stream(std::make_unique<GFlateDecode>(std::make_unique<GMemoryInStream>(data)), kWidth, 3, 8);
        for (GBuffer part; stream.Read(part, kStep) > 0;) length += part.GetLength();
    }
    state.SetBytesProcessed(length);
}

void FlateWithPredictor_libpng(benchmark::State& state, int filter) {
    const GBuffer file = MakePNG(filter);
    std::vector<uint8_t> row(kWidth * 3);
    for (auto _ : state) {
        const uint8_t* next = file.GetBytes();
        png_structp png = png_create_read_struct(PNG_LIBPNG_VER_STRING, nullptr, nullptr, nullptr);
        png_infop info = png_create_info_struct(png);
        png_set_read_fn(png, &next, [](png_structp from, png_bytep data, size_t size) {
            const uint8_t*& at = *static_cast<const uint8_t**>(png_get_io_ptr(from));
            std::memcpy(data, at, size);
            at += size;
        });
        png_set_crc_action(png, PNG_CRC_QUIET_USE, PNG_CRC_QUIET_USE);
        png_read_info(png, info);
        for (int32_t y = 0; y < kHeight; y++) png_read_row(png, row.data(), nullptr);
        png_destroy_read_struct(&png, &info, nullptr);
    }
    state.SetBytesProcessed(state.iterations() * kImageSize);
}
BENCHMARK_CAPTURE(FlateWithPredictor, Sub, PNG_FILTER_SUB);
BENCHMARK_CAPTURE(FlateWithPredictor_libpng, Sub, PNG_FILTER_SUB);
BENCHMARK_CAPTURE(FlateWithPredictor, Up, PNG_FILTER_UP);
BENCHMARK_CAPTURE(FlateWithPredictor_libpng, Up, PNG_FILTER_UP);
BENCHMARK_CAPTURE(FlateWithPredictor, Average, PNG_FILTER_AVG);
BENCHMARK_CAPTURE(FlateWithPredictor_libpng, Average, PNG_FILTER_AVG);
BENCHMARK_CAPTURE(FlateWithPredictor, Paeth, PNG_FILTER_PAETH);
BENCHMARK_CAPTURE(FlateWithPredictor_libpng, Paeth, PNG_FILTER_PAETH);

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
