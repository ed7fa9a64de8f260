#include "filters/bilevel/GJBIG2Decode.h"

#include <jbig2.h>
// That header defines the keyword away.
#undef inline

#include <algorithm>
#include <csetjmp>
#include <cstddef>
#include <cstdlib>
#include <memory>
#include <optional>

#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GLimitException.h"
#include "foundation/streams/GPartBeforeDamage.h"

// jbig2dec is fed with the data and draws the page in memory. It takes every number in them at its word, so that a file
// of a few bytes can ask for pages of gigabytes, for thousands of regions as large, or for billions of symbols that
// need no bits. Three guards hold it back, and none keeps the page from coming out as far as it was drawn:
// - Memory once given counts as spent, which limits the pixels that are drawn. A refusal is taken as damage.
// - Every step of a symbol dictionary is told by a message. Too many of them end the decoding.
// - Text regions go on without a word. One that has more symbols than its data can name is not shown to the library.
// What is slow in other ways, a large symbol painted a million times, can only be ended with the process.

namespace {

constexpr int32_t kInputBlock = 65536;
constexpr uint32_t kUnknownLength = 0xffffffff;
constexpr int64_t kMaxSymbolsPerByte = 16;
constexpr int64_t kMaxMessagesPerByte = 64;

// Frees what is left when it goes, since a decoding that is broken off leaves its blocks behind.
class SpendingAllocator : public Jbig2Allocator {
  public:
    SpendingAllocator(int64_t dataLength, int64_t pageSize)
        : left_(std::min(kMaxJBIG2MemoryOfSmallFile + dataLength * kMaxJBIG2MemoryPerByte + 2 * pageSize,
                         kMaxJBIG2Memory)) {
        alloc = [](Jbig2Allocator* self, size_t size) { return Get(self).Resize(nullptr, size); };
        realloc = [](Jbig2Allocator* self, void* data, size_t size) { return Get(self).Resize(data, size); };
        free = [](Jbig2Allocator* self, void* data) { Get(self).Free(data); };
    }
    SpendingAllocator(const SpendingAllocator&) = delete;
    SpendingAllocator& operator=(const SpendingAllocator&) = delete;
    ~SpendingAllocator() {
        while (first_) Free(first_ + 1);
    }

    bool HasRefused() const { return hasRefused_; }

  private:
    // Stands in front of the library's bytes.
    struct alignas(std::max_align_t) Block {
        Block* previous;
        Block* next;
        int64_t size;
    };

    static SpendingAllocator& Get(Jbig2Allocator* self) { return *static_cast<SpendingAllocator*>(self); }

    void* Resize(void* data, size_t size) {
        if (size > static_cast<size_t>(left_)) {
            hasRefused_ = true;
            return nullptr;
        }
        Block* block = data ? static_cast<Block*>(data) - 1 : nullptr;
        const int64_t before = block ? block->size : 0;
        Block* moved = static_cast<Block*>(std::realloc(block, size + sizeof(Block)));
        if (!moved) return nullptr;
        if (!block) {
            moved->previous = nullptr;
            moved->next = first_;
        }
        moved->size = static_cast<int64_t>(size);
        (moved->previous ? moved->previous->next : first_) = moved;
        if (moved->next) moved->next->previous = moved;
        left_ -= std::max<int64_t>(moved->size - before, 0);
        return moved + 1;
    }

    void Free(void* data) {
        if (!data) return;
        Block* block = static_cast<Block*>(data) - 1;
        (block->previous ? block->previous->next : first_) = block->next;
        if (block->next) block->next->previous = block->previous;
        std::free(block);
    }

    Block* first_ = nullptr;
    int64_t left_;
    bool hasRefused_ = false;
};

// Numbers from the data; zeros behind their end.
class SegmentReader {
  public:
    SegmentReader(const GBuffer& data, int64_t position) : data_(data), position_(position) {}

    uint32_t Read(int32_t size) {
        uint32_t number = 0;
        for (int32_t i = 0; i < size; i++, position_++) {
            number = number << 8 | (position_ < data_.GetLength() ? data_[static_cast<int32_t>(position_)] : 0);
        }
        return number;
    }
    void Skip(int64_t count) { position_ += count; }
    int64_t GetPosition() const { return position_; }

  private:
    const GBuffer& data_;
    int64_t position_;
};

struct SegmentHeader {
    uint32_t type;
    uint32_t length;
};

SegmentHeader ReadSegmentHeader(SegmentReader& reader) {
    const uint32_t number = reader.Read(4);
    const uint32_t flags = reader.Read(1);
    uint32_t references = reader.Read(1) >> 5;
    if (references == 7) {
        reader.Skip(-1);
        references = reader.Read(4) & 0x1fffffff;
        reader.Skip((references + 8) / 8);
    }
    reader.Skip(int64_t{references} * (number <= 256 ? 1 : number <= 65536 ? 2 : 4));
    reader.Skip(flags & 0x40 ? 4 : 1);
    return {flags & 0x3f, reader.Read(4)};
}

// The bytes of the first page. Its width and height are the first that its segment tells; the height may be unknown.
int64_t GetPageSize(const GBuffer& data) {
    constexpr uint32_t kPage = 48, kUnknownHeight = 0xffffffff;
    for (SegmentReader reader(data, 0); reader.GetPosition() < data.GetLength();) {
        const SegmentHeader header = ReadSegmentHeader(reader);
        if (header.type == kPage) {
            const int64_t rowSize = (int64_t{reader.Read(4)} + 7) / 8;
            const uint32_t height = reader.Read(4);
            return height == kUnknownHeight ? 0 : std::min(rowSize * height, kMaxJBIG2Memory);
        }
        if (header.length == kUnknownLength) break;
        reader.Skip(header.length);
    }
    return 0;
}

// Whether the region has more symbols than its data can name. Its number of symbols stands behind the region's place
// and flags; which of the optional fields are there depends on the flags.
bool IsBottomless(SegmentReader reader, uint32_t length) {
    reader.Skip(17);
    const uint32_t flags = reader.Read(2);
    const bool huffman = flags & 1;
    const bool refines = flags & 2;
    if (huffman) reader.Skip(2);
    if (refines && !(flags & 0x8000)) reader.Skip(4);
    return length == kUnknownLength || reader.Read(4) > length * kMaxSymbolsPerByte;
}

// A region may leave its length open. It then ends with two bytes that its coding never has, and a number of rows.
int64_t FindLengthOfRegion(const GBuffer& data, SegmentReader reader) {
    const int64_t start = reader.GetPosition();
    reader.Skip(17);
    const std::string_view end(reader.Read(1) & 1 ? "\0\0" : "\xff\xac", 2);
    const size_t found = data.GetView().find(end, static_cast<size_t>(reader.GetPosition()));
    return found == std::string_view::npos ? data.GetLength() : static_cast<int64_t>(found) + 6 - start;
}

// The length of the data up to the first segment that must not be decoded.
int32_t FindEndOfGoodSegments(const GBuffer& data) {
    SegmentReader reader(data, 0);
    while (reader.GetPosition() < data.GetLength()) {
        const int64_t start = reader.GetPosition();
        const SegmentHeader header = ReadSegmentHeader(reader);
        const bool isText = header.type == 4 || header.type == 6 || header.type == 7;
        if (isText && IsBottomless(reader, header.length)) return static_cast<int32_t>(start);
        reader.Skip(header.length == kUnknownLength ? FindLengthOfRegion(data, reader) : header.length);
    }
    return data.GetLength();
}

// What takes longer than its bytes tell, in bytes that take as long: the patterns that halftone regions paint, whose
// grids need no data, and refined regions. 133 bytes can ask for minutes of work.
int64_t CountSlowBytes(std::initializer_list<const GBuffer*> parts) {
    constexpr double kBytesAsSlowAsRefinedPixel = 16;
    double patternSize = 0, slowBytes = 0;
    // Nothing is done for those that the allocator refuses.
    const auto add = [&](double count, double memory, double cost) {
        if (count * memory <= kMaxJBIG2Memory) slowBytes += count * cost;
    };
    for (const GBuffer* const data : parts) {
        for (SegmentReader reader(*data, 0); reader.GetPosition() < data->GetLength();) {
            const SegmentHeader header = ReadSegmentHeader(reader);
            SegmentReader fields = reader;
            const auto readSize = [&](int64_t place, int32_t bytes) {
                fields.Skip(place);
                const double width = fields.Read(bytes);
                return std::pair(width, fields.Read(bytes));
            };
            if (header.type == 16) {
                const auto [width, height] = readSize(1, 1);
                patternSize = std::max(patternSize, (width / 8 + 1) * height);
            } else if (header.type == 20 || header.type == 22 || header.type == 23) {
                const auto [columns, rows] = readSize(18, 4);
                add(columns * rows, sizeof(uint16_t), patternSize);
            } else if (header.type == 40 || header.type == 42 || header.type == 43) {
                const auto [width, height] = readSize(0, 4);
                add(width * height, 1.0 / 8, kBytesAsSlowAsRefinedPixel);
            }
            reader.Skip(header.length == kUnknownLength ? FindLengthOfRegion(*data, reader) : header.length);
        }
    }
    return static_cast<int64_t>(std::min(slowBytes, 1e18));
}

struct ContextDeleter {
    void operator()(Jbig2Ctx* context) const { jbig2_ctx_free(context); }
    void operator()(Jbig2GlobalCtx* context) const { jbig2_global_ctx_free(context); }
};
using ContextPtr = std::unique_ptr<Jbig2Ctx, ContextDeleter>;
using GlobalContextPtr = std::unique_ptr<Jbig2GlobalCtx, ContextDeleter>;

class SegmentDecoder {
  public:
    SegmentDecoder(SpendingAllocator& allocator, Jbig2GlobalCtx* globals, const GBuffer& data)
        : messagesLeft_((data.GetLength() + 100) * kMaxMessagesPerByte),
          context_(jbig2_ctx_new(&allocator, JBIG2_OPTIONS_EMBEDDED, globals, CountMessage, this)) {
        if (!context_) throw GMemoryException();
        Decode(data.GetBytes(), static_cast<size_t>(FindEndOfGoodSegments(data)));
    }

    ContextPtr TakeContext() { return std::move(context_); }

  private:
    static void CountMessage(void* decoder, const char*, Jbig2Severity, uint32_t) {
        auto& self = *static_cast<SegmentDecoder*>(decoder);
        if (self.isDecoding_ && --self.messagesLeft_ < 0) std::longjmp(self.jump_, 1);
    }

    void Decode(const uint8_t* data, size_t length) {
        isDecoding_ = true;
        if (setjmp(jump_) == 0) jbig2_data_in(context_.get(), data, length);
        isDecoding_ = false;
    }

    std::jmp_buf jump_;
    int64_t messagesLeft_;
    bool isDecoding_ = false;
    ContextPtr context_;
};

GBuffer ReadAll(GInStream& source) {
    GBuffer all;
    for (GBuffer block; source.Read(block, kInputBlock) > 0;) {
        if (all.GetLength() >= kMaxDataInMemory) throw GLimitException();
        all += block;
    }
    return all;
}

void CopyInverted(const Jbig2Image& image, GBuffer& page) {
    const int64_t rowSize = (int64_t{image.width} + 7) / 8;
    page.SetLength(GToInt32(rowSize * image.height));
    uint8_t* out = reinterpret_cast<uint8_t*>(page.GetWritableData());
    for (uint32_t y = 0; y < image.height; y++) {
        const uint8_t* row = image.data + int64_t{image.stride} * y;
        out = std::transform(row, row + rowSize, out, [](uint8_t byte) { return static_cast<uint8_t>(~byte); });
    }
}

}  // namespace

GJBIG2Decode::GJBIG2Decode(GStreamSource source) : GJBIG2Decode(std::move(source), std::unique_ptr<GInStream>()) {}

GJBIG2Decode::GJBIG2Decode(GStreamSource source, GStreamSource globals)
    : source_(std::move(source)), globals_(std::move(globals)) {}

std::unique_ptr<GInStream> GJBIG2Decode::Clone() {
    return nullptr;
}

void GJBIG2Decode::Reset() {
    source_->Reset();
    position_ = 0;
    decoded_ = false;
}

int32_t GJBIG2Decode::GetWidth() {
    if (!decoded_) Decode();
    return width_;
}

int32_t GJBIG2Decode::Read(GBuffer& out, int32_t max) {
    if (!decoded_) Decode();
    const int32_t count = std::min(max, page_.GetLength() - position_);
    out.SetLength(0);
    if (count <= 0 && failure_) std::rethrow_exception(failure_);
    if (count <= 0) return -1;
    out.AssignBytes(page_.GetData() + position_, count);
    position_ += count;
    return count;
}

void GJBIG2Decode::Decode() {
    page_.SetLength(0);
    width_ = 0;
    GBuffer sharedData;
    if (globals_) {
        globals_->Reset();
        sharedData = ReadAll(*globals_);
    }
    GPartBeforeDamage source(*source_);
    const GBuffer data = ReadAll(source);
    failure_ = source.GetFailure();
    GWorkBudget::SpendDecodedBytes(CountSlowBytes({&sharedData, &data}));
    SpendingAllocator allocator(int64_t{data.GetLength()} + sharedData.GetLength(), GetPageSize(data));
    std::optional<SegmentDecoder> shared;
    GlobalContextPtr globals;
    if (globals_) {
        shared.emplace(allocator, nullptr, sharedData);
        globals.reset(jbig2_make_global_ctx(shared->TakeContext().release()));
    }
    SegmentDecoder decoder(allocator, globals.get(), data);
    const ContextPtr context = decoder.TakeContext();
    jbig2_complete_page(context.get());
    if (Jbig2Image* image = jbig2_page_out(context.get())) {
        CopyInverted(*image, page_);
        width_ = GToInt32(int64_t{image->width});
        jbig2_release_page(context.get(), image);
    }
    if (page_.IsEmpty() && allocator.HasRefused()) failure_ = std::make_exception_ptr(GLimitException());
    GWorkBudget::SpendDecodedBytes(page_.GetLength());
    decoded_ = true;
}
