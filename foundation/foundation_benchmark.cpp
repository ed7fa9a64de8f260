#include <benchmark/benchmark.h>

#include <cstdlib>
#include <cstring>
#include <random>
#include <string>
#include <unordered_map>
#include <vector>

#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GAllocator.h"
#include "foundation/streams/GBufferedInStreamDecorator.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GNameKey.h"

// What a page uses most, each beside the nearest standard tool.

namespace {

// A page's way with memory: blocks of many sizes live for a while and go in another order.
template <class Allocate, class Free>
void RunBlocks(benchmark::State& state, Allocate allocate, Free free) {
    std::mt19937 random(1);
    struct Block {
        void* bytes;
        size_t size;
    };
    std::vector<Block> blocks(1024);
    std::vector<uint32_t> order(1 << 14);
    for (uint32_t& next : order) next = random();
    for (Block& block : blocks) {
        block.size = 8 + random() % static_cast<uint32_t>(state.range(0));
        block.bytes = allocate(block.size);
    }
    size_t i = 0;
    for (auto _ : state) {
        uint32_t next = order[i++ % order.size()];
        Block& block = blocks[next % blocks.size()];
        free(block.bytes, block.size);
        block.size = 8 + (next >> 10) % static_cast<uint32_t>(state.range(0));
        block.bytes = allocate(block.size);
        benchmark::DoNotOptimize(block.bytes);
    }
    for (Block& block : blocks) free(block.bytes, block.size);
}

void BlocksOfPool(benchmark::State& state) {
    RunBlocks(
        state, [](size_t size) { return GAllocator::GetGlobal().Allocate(size); },
        [](void* block, size_t size) { GAllocator::GetGlobal().Free(block, size); });
}
BENCHMARK(BlocksOfPool)->Arg(120)->Arg(1000);

void BlocksOfMalloc(benchmark::State& state) {
    RunBlocks(
        state, [](size_t size) { return std::malloc(size); }, [](void* block, size_t) { std::free(block); });
}
BENCHMARK(BlocksOfMalloc)->Arg(120)->Arg(1000);

// The keys of a usual page and its resources.
const char* const kNames[] = {
    "Type",     "Page",       "Parent", "Resources", "MediaBox",    "CropBox",       "Contents",
    "Font",     "XObject",    "F1",     "F2",        "Im0",         "ExtGState",     "GS0",
    "ProcSet",  "ColorSpace", "Length", "Filter",    "FlateDecode", "Subtype",       "Image",
    "Width",    "Height",     "Rotate", "Group",     "Annots",      "StructParents", "Tabs",
    "BaseFont", "Encoding",   "Widths", "FirstChar", "LastChar",    "FontDescriptor"};

// Goes round a list without a division, which would cost as much as a lookup.
template <class T>
class Round {
  public:
    explicit Round(const std::vector<T>& items) : items_(items) {}
    const T& Next() {
        if (++next_ == items_.size()) next_ = 0;
        return items_[next_];
    }

  private:
    const std::vector<T>& items_;
    size_t next_ = 0;
};

void FindInGHashMap(benchmark::State& state) {
    GHashMap<GBuffer, int> map;
    std::vector<GBuffer> keys;
    for (const char* name : kNames) {
        map.Put(name, 1);
        keys.emplace_back(name);
    }
    Round round(keys);
    for (auto _ : state) benchmark::DoNotOptimize(map.Find(round.Next()));
}
BENCHMARK(FindInGHashMap);

void FindInUnorderedMap(benchmark::State& state) {
    std::unordered_map<std::string, int> map;
    std::vector<std::string> keys;
    for (const char* name : kNames) {
        map[name] = 1;
        keys.emplace_back(name);
    }
    Round round(keys);
    for (auto _ : state) benchmark::DoNotOptimize(map.find(round.Next()));
}
BENCHMARK(FindInUnorderedMap);

void FindNameKey(benchmark::State& state) {
    GHashMap<GNameKey, int> map;
    std::vector<GNameKey> keys;
    for (const char* name : kNames) {
        keys.emplace_back(name);
        map.Put(keys.back(), 1);
    }
    Round round(keys);
    for (auto _ : state) benchmark::DoNotOptimize(map.Find(round.Next()));
}
BENCHMARK(FindNameKey);

void InternName(benchmark::State& state) {
    std::vector<GBuffer> names(std::begin(kNames), std::end(kNames));
    Round round(names);
    for (auto _ : state) benchmark::DoNotOptimize(GNameKey(round.Next()));
}
BENCHMARK(InternName);

void ReadSingleBytes(benchmark::State& state) {
    GMemoryInStream source(GBuffer(std::string(1 << 20, 'x')));
    GBufferedInStreamDecorator stream(source, 1 << 16);
    for (auto _ : state) {
        int32_t byte = stream.ReadByte();
        if (byte < 0) stream.Reset();
        benchmark::DoNotOptimize(byte);
    }
}
BENCHMARK(ReadSingleBytes);

void ReadBuffersOfOneByte(benchmark::State& state) {
    GMemoryInStream source(GBuffer(std::string(1 << 20, 'x')));
    GBufferedInStreamDecorator stream(source, 1 << 16);
    GBuffer byte;
    for (auto _ : state) {
        if (stream.Read(byte, 1) < 0) stream.Reset();
        benchmark::DoNotOptimize(byte);
    }
}
BENCHMARK(ReadBuffersOfOneByte);

void ReadBytesByGetc(benchmark::State& state) {
    std::string data(1 << 20, 'x');
    FILE* file = fmemopen(data.data(), data.size(), "r");
    for (auto _ : state) {
        int byte = std::getc(file);
        if (byte < 0) std::rewind(file);
        benchmark::DoNotOptimize(byte);
    }
    std::fclose(file);
}
BENCHMARK(ReadBytesByGetc);

}  // namespace
