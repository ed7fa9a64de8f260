#include "filters/general/GFlateEncode.h"

#include <algorithm>

namespace {
// A shorter block is the last one of the source.
constexpr int32_t kInputBlock = 102400;
constexpr int32_t kFirstOutput = 131072;
}  // namespace

GFlateEncode::GFlateEncode(GStreamSource source, int32_t level) : source_(std::move(source)) {
    Restart(level);
}

GFlateEncode::~GFlateEncode() {
    End();
}

std::unique_ptr<GInStream> GFlateEncode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    source->Reset();
    auto clone = std::make_unique<GFlateEncode>(std::move(source), level_);
    clone->Skip(delivered_);
    return clone;
}

void GFlateEncode::Reset() {
    source_->Reset();
    Restart(level_);
}

int32_t GFlateEncode::Restart(int32_t level) {
    End();
    level_ = std::clamp(level, 0, 9);
    output_ = {};
    delivered_ = 0;
    const int32_t count = GReadFully(*source_, input_, kInputBlock);
    if (count == 0) return -1;
    zlib_ = {};
    if (deflateInit(&zlib_, level_) != Z_OK) throw GSimpleException(kErrorZLib);
    TakeInput(count);
    return 0;
}

void GFlateEncode::End() {
    if (state_ != State::Finished) deflateEnd(&zlib_);
    state_ = State::Finished;
}

void GFlateEncode::TakeInput(int32_t count) {
    zlib_.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(input_.GetData()));
    zlib_.avail_in = static_cast<uInt>(count);
    state_ = count < kInputBlock ? State::SourceExhausted : State::Reading;
}

int32_t GFlateEncode::Read(GBuffer& out, int32_t max) {
    const int32_t count =
        output_.Read(out, max, [this, max](GBuffer& bytes) { return Deflate(bytes, max - bytes.GetLength()); });
    if (count > 0) delivered_ += count;
    return count;
}

// zlib writes straight into the caller's buffer.
bool GFlateEncode::Deflate(GBuffer& out, int32_t wanted) {
    if (state_ == State::Finished) return false;
    const int32_t room = std::min(wanted, std::max(out.GetLength(), kFirstOutput));
    const GRoomToWrite space(out, room, zlib_.next_out);
    zlib_.avail_out = static_cast<uInt>(room);
    while (state_ != State::Finished && zlib_.avail_out > 0) DeflateBlock();
    return true;
}

void GFlateEncode::DeflateBlock() {
    const int result = deflate(&zlib_, state_ == State::Reading ? Z_NO_FLUSH : Z_FINISH);
    if (result == Z_STREAM_END) {
        End();
    } else if (result != Z_OK && result != Z_BUF_ERROR) {
        throw GSimpleException(kErrorZLib);
    } else if (state_ == State::Reading && zlib_.avail_in == 0) {
        TakeInput(GReadFully(*source_, input_, kInputBlock));
    }
}
