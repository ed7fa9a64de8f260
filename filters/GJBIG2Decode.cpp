#include "filters/GJBIG2Decode.h"

#include <jbig2.h>
// That header defines the keyword away.
#undef inline

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <memory>

#include "foundation/GException.h"
#include "foundation/GGuards.h"

// jbig2dec is fed with the data and draws the page in memory. It reports damage by messages, which nobody would read,
// and leaves what it could draw.

namespace {

constexpr int32_t kInputBlock = 65536;

// A file of a few bytes can ask for a page of gigabytes, or for thousands of regions that cover all of it. jbig2dec
// takes a refusal as damage. The size of every block stands in front of it.
class LimitedAllocator : public Jbig2Allocator {
  public:
    LimitedAllocator() {
        alloc = [](Jbig2Allocator* self, size_t size) {
            return static_cast<LimitedAllocator*>(self)->Resize(nullptr, size);
        };
        free = [](Jbig2Allocator* self, void* block) { static_cast<LimitedAllocator*>(self)->Free(block); };
        realloc = [](Jbig2Allocator* self, void* block, size_t size) {
            return static_cast<LimitedAllocator*>(self)->Resize(block, size);
        };
    }

  private:
    static constexpr size_t kHeader = alignof(std::max_align_t);

    static char* GetStart(void* block) { return block ? static_cast<char*>(block) - kHeader : nullptr; }
    static int64_t GetSize(void* block) { return block ? *reinterpret_cast<int64_t*>(GetStart(block)) : 0; }

    void* Resize(void* block, size_t size) {
        if (size > static_cast<size_t>(kMaxJBIG2Bytes)) return nullptr;
        const int64_t wanted = static_cast<int64_t>(size);
        const int64_t before = GetSize(block);
        if (held_ - before + wanted > kMaxJBIG2Bytes || spent_ + wanted > kMaxJBIG2Work) return nullptr;
        char* start = static_cast<char*>(std::realloc(GetStart(block), size + kHeader));
        if (!start) return nullptr;
        *reinterpret_cast<int64_t*>(start) = wanted;
        held_ += wanted - before;
        spent_ += wanted;
        return start + kHeader;
    }

    void Free(void* block) {
        held_ -= GetSize(block);
        std::free(GetStart(block));
    }

    int64_t held_ = 0;
    int64_t spent_ = 0;
};

struct ContextDeleter {
    void operator()(Jbig2Ctx* context) const { jbig2_ctx_free(context); }
    void operator()(Jbig2GlobalCtx* context) const { jbig2_global_ctx_free(context); }
};
using ContextPtr = std::unique_ptr<Jbig2Ctx, ContextDeleter>;
using GlobalContextPtr = std::unique_ptr<Jbig2GlobalCtx, ContextDeleter>;

ContextPtr ReadSegments(LimitedAllocator& allocator, Jbig2GlobalCtx* globals, GInStream& source) {
    ContextPtr context(jbig2_ctx_new(
        &allocator, JBIG2_OPTIONS_EMBEDDED, globals, [](void*, const char*, Jbig2Severity, uint32_t) {}, nullptr));
    if (!context) throw GMemoryException();
    GBuffer block;
    while (source.Read(block, kInputBlock) > 0) {
        if (jbig2_data_in(context.get(), block.GetBytes(), static_cast<size_t>(block.GetLength())) < 0) break;
    }
    return context;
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
    if (count <= 0) return -1;
    out.AssignBytes(page_.GetData() + position_, count);
    position_ += count;
    return count;
}

void GJBIG2Decode::Decode() {
    page_.SetLength(0);
    width_ = 0;
    LimitedAllocator allocator;
    GlobalContextPtr globals;
    if (globals_) {
        globals_->Reset();
        globals.reset(jbig2_make_global_ctx(ReadSegments(allocator, nullptr, *globals_).release()));
    }
    ContextPtr context = ReadSegments(allocator, globals.get(), *source_);
    jbig2_complete_page(context.get());
    if (Jbig2Image* image = jbig2_page_out(context.get())) {
        CopyInverted(*image, page_);
        width_ = GToInt32(int64_t{image->width});
        jbig2_release_page(context.get(), image);
    }
    GWorkBudget::SpendDecodedBytes(page_.GetLength());
    decoded_ = true;
}
