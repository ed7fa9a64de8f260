#include <benchmark/benchmark.h>
#include <freetype/freetype.h>

#include <string>

#include "fonts/access/GFModule.h"
#include "fonts/access/finding/GFFileManager.h"
#include "fonts/access/finding/GFParsedStreamManagerFiles.h"
#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFGlyph.h"
#include "fonts/formats/cmaps/GFCMapCID.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/streams/GMemoryInStream.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileSystem.h"

namespace {

const GPathName kOpenType = "/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf";
const GPathName kTrueType = "/usr/share/fonts/truetype/dejavu/DejaVuSans.ttf";
constexpr char kText[] = "The quick brown fox jumps over the lazy dog";

GBuffer ReadFile(const GPathName& path) {
    GBuffer bytes;
    GFileInStream(path).Read(bytes, 1 << 26);
    return bytes;
}

// What a page does with a font that it brings along.
void OpenEmbedded(benchmark::State& state, const GPathName& path) {
    GMemoryInStream stream(ReadFile(path));
    for (auto _ : state) {
        const GFFont font{GFParsedStream(stream)};
        int32_t gid = 0;
        for (const char* c = kText; *c; ++c) {
            font.GetGIDForUnicode(GCharCode(static_cast<uint16_t>(*c)), font.GetCharmapKind(), gid);
            benchmark::DoNotOptimize(font.GetGlyph(gid));
        }
    }
}
BENCHMARK_CAPTURE(OpenEmbedded, CFF, kOpenType);
BENCHMARK_CAPTURE(OpenEmbedded, TrueType, kTrueType);

void OpenWithFreeTypeAlone(benchmark::State& state, const GPathName& path) {
    FT_Library library;
    FT_Init_FreeType(&library);
    const GBuffer bytes = ReadFile(path);
    for (auto _ : state) {
        FT_Face face;
        FT_New_Memory_Face(library, bytes.GetBytes(), bytes.GetLength(), 0, &face);
        for (const char* c = kText; *c; ++c) {
            FT_Load_Glyph(face, FT_Get_Char_Index(face, static_cast<FT_ULong>(*c)), FT_LOAD_NO_SCALE);
        }
        FT_Done_Face(face);
    }
    FT_Done_FreeType(library);
}
BENCHMARK_CAPTURE(OpenWithFreeTypeAlone, CFF, kOpenType);
BENCHMARK_CAPTURE(OpenWithFreeTypeAlone, TrueType, kTrueType);

// Outlines of all glyphs. FreeType's rate is without making a path of them.
void LoadOutlines(benchmark::State& state, const GPathName& path) {
    GMemoryInStream stream(ReadFile(path));
    int64_t glyphs = 0;
    for (auto _ : state) {
        const GFFont font{GFParsedStream(stream)};
        for (int32_t gid = 0; gid < font.GetGlyphCount(); ++gid) benchmark::DoNotOptimize(font.GetGlyph(gid));
        glyphs += font.GetGlyphCount();
    }
    state.SetItemsProcessed(glyphs);
}
BENCHMARK_CAPTURE(LoadOutlines, CFF, kOpenType);
BENCHMARK_CAPTURE(LoadOutlines, TrueType, kTrueType);

void LoadOutlinesWithFreeTypeAlone(benchmark::State& state, const GPathName& path) {
    FT_Library library;
    FT_Init_FreeType(&library);
    const GBuffer bytes = ReadFile(path);
    int64_t glyphs = 0;
    for (auto _ : state) {
        FT_Face face;
        FT_New_Memory_Face(library, bytes.GetBytes(), bytes.GetLength(), 0, &face);
        for (FT_Long gid = 0; gid < face->num_glyphs; ++gid) {
            FT_Load_Glyph(face, static_cast<FT_UInt>(gid), FT_LOAD_NO_SCALE);
        }
        glyphs += face->num_glyphs;
        FT_Done_Face(face);
    }
    FT_Done_FreeType(library);
    state.SetItemsProcessed(glyphs);
}
BENCHMARK_CAPTURE(LoadOutlinesWithFreeTypeAlone, CFF, kOpenType);
BENCHMARK_CAPTURE(LoadOutlinesWithFreeTypeAlone, TrueType, kTrueType);

const GPathName kCMap = "/usr/share/poppler/cMap/Adobe-Japan1/UniJIS-UTF16-H";

void ReadCMap(benchmark::State& state) {
    for (auto _ : state) benchmark::DoNotOptimize(GFCMapCID(GFParsedStream(kCMap)));
}
BENCHMARK(ReadCMap);

// Kanji in the order of their characters.
void FindCIDs(benchmark::State& state) {
    const GFCMapCID cmap{GFParsedStream(kCMap)};
    GBuffer text;
    for (int32_t unicode = 0x4E00; unicode < 0x9000; ++unicode) {
        text += GBuffer(std::string{static_cast<char>(unicode >> 8), static_cast<char>(unicode)});
    }
    GArray<int32_t> cids;
    for (auto _ : state) cmap.GetCIDs(text, cids);
    state.SetItemsProcessed(state.iterations() * cids.GetCount());
}
BENCHMARK(FindCIDs);

// The first look-up of a run, with what the build has put beside the programs.
void FirstLookup(benchmark::State& state, const char* name) {
    const GPathName resources = GFileSystem::GetExecutablePath().GetParent().Combine("Resources");
    for (auto _ : state) {
        auto files = std::make_unique<GFFileManager>();
        files->UseCache(resources.Combine("FontInfoCache"), true);
        files->AddFolder(resources.Combine("CMaps"));
        files->AddFolder(resources.Combine("Fonts"));
        GFParsedStreamManagerFiles manager(std::move(files));
        GFParsedStream font;
        benchmark::DoNotOptimize(manager.Find(name, GFKinds::Get().font, font, false));
    }
}
BENCHMARK_CAPTURE(FirstLookup, Found, "NimbusSans-Regular");
BENCHMARK_CAPTURE(FirstLookup, Missing, "Unheard-Of");

const bool isStarted = GFInitialize();

}  // namespace
