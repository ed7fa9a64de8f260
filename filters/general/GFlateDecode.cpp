#include "filters/general/GFlateDecode.h"

#include <algorithm>

namespace {
constexpr int32_t kInputBlock = 102400;
// The first room for output is a guess from the input, up to what most callers ask for at a time. Fonts and forms are
// small and many, and their readers ask for everything.
constexpr int32_t kUsualRatio = 3, kLeastFirstOutput = 1024, kMostFirstOutput = 131072;
// The budget hears of the work in steps no larger than this.
constexpr int32_t kMostOutput = 4 * 1024 * 1024;

// Callers go on behind damaged data, but must not where memory is lacking.
[[noreturn]] void ThrowFailure(int result) {
    if (result == Z_MEM_ERROR) throw GMemoryException();
    throw GSimpleException(kErrorZLib);
}
}  // namespace

GFlateDecode::GFlateDecode(GStreamSource source) : source_(std::move(source)) {}

GFlateDecode::~GFlateDecode() {
    End();
}

std::unique_ptr<GInStream> GFlateDecode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    source->Reset();
    auto clone = std::make_unique<GFlateDecode>(std::move(source));
    clone->Skip(delivered_);
    return clone;
}

void GFlateDecode::Reset() {
    End();
    source_->Reset();
    state_ = State::NotStarted;
    output_ = {};
    delivered_ = 0;
}

int32_t GFlateDecode::Read(GBuffer& out, int32_t max) {
    const int32_t count =
        output_.Read(out, max, [this, max](GBuffer& bytes) { return Inflate(bytes, max - bytes.GetLength()); });
    if (count > 0) delivered_ += count;
    return count;
}

void GFlateDecode::Start() {
    zlib_ = {};
    if (!Refill()) {
        state_ = State::Ended;
        return;
    }
    if (const int result = inflateInit(&zlib_); result != Z_OK) ThrowFailure(result);
    // The checksum stands behind the data, which are delivered whatever it says.
    inflateValidate(&zlib_, 0);
    state_ = State::Running;
}

void GFlateDecode::End() {
    if (state_ == State::Running) inflateEnd(&zlib_);
    state_ = State::Ended;
}

bool GFlateDecode::Refill() {
    if (source_->Read(input_, kInputBlock) <= 0) return false;
    zlib_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input_.GetData()));
    zlib_.avail_in = static_cast<uInt>(input_.GetLength());
    return true;
}

// zlib writes straight into the caller's buffer.
bool GFlateDecode::Inflate(GBuffer& out, int32_t wanted) {
    if (state_ == State::NotStarted) Start();
    if (state_ == State::Ended) return false;
    const int32_t length = out.GetLength();
    const int32_t guess = std::clamp(kUsualRatio * input_.GetLength(), kLeastFirstOutput, kMostFirstOutput);
    const int32_t room = std::min({wanted, std::max({length, guess, out.GetCapacity() - length}), kMostOutput});
    const GRoomToWrite space(out, room, zlib_.next_out);
    zlib_.avail_out = static_cast<uInt>(room);
    while (state_ == State::Running && zlib_.avail_out > 0) InflateBlock();
    return true;
}

void GFlateDecode::InflateBlock() {
    const int result = inflate(&zlib_, Z_SYNC_FLUSH);
    const bool isLineEnd =
        zlib_.avail_in == 1 && (*zlib_.next_in == '\n' || *zlib_.next_in == '\r' || *zlib_.next_in == ' ');
    if (result == Z_STREAM_END || (result == Z_DATA_ERROR && isLineEnd)) {
        End();
    } else if (result != Z_OK && (result != Z_BUF_ERROR || zlib_.avail_in > 0)) {
        ThrowFailure(result);
    } else if (zlib_.avail_in == 0 && zlib_.avail_out > 0 && !Refill()) {
        End();
    }
}
