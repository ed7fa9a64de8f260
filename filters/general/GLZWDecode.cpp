#include "filters/general/GLZWDecode.h"

#include <bit>
#include <cstring>

namespace {

constexpr int32_t kClear = 256;
constexpr int32_t kEndOfData = 257;
constexpr int32_t kFirstFree = 258;
constexpr int32_t kTableSize = 4096;
constexpr int32_t kOutputStep = 65536;
constexpr int32_t kBlock = 8;

// A byte at its place in a block as it lies in memory.
uint64_t PlaceByte(uint8_t byte, int32_t index) {
    return uint64_t{byte} << 8 * (std::endian::native == std::endian::little ? index : kBlock - 1 - index);
}

}  // namespace

GLZWDecode::GLZWDecode(GStreamSource source, bool earlyChange)
    : source_(std::move(source)), bits_(&*source_), earlyChange_(earlyChange) {}

std::unique_ptr<GInStream> GLZWDecode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GLZWDecode>(std::move(source), earlyChange_ != 0);
    clone->bits_.Continue(bits_);
    clone->output_ = output_;
    clone->table_ = table_;
    clone->width_ = width_;
    clone->nextCode_ = nextCode_;
    clone->previous_ = previous_;
    clone->started_ = started_;
    clone->ended_ = ended_;
    clone->damaged_ = damaged_;
    return clone;
}

void GLZWDecode::Reset() {
    source_->Reset();
    bits_.Restart();
    output_ = {};
    started_ = ended_ = damaged_ = false;
}

int32_t GLZWDecode::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this, max](GBuffer& bytes) {
        if (!started_) Start();
        if (damaged_) throw GSimpleException(kErrorInvalidData);
        if (ended_) return false;
        Decode(bytes, std::min(max - bytes.GetLength(), kOutputStep));
        return true;
    });
}

void GLZWDecode::Start() {
    if (!bits_.HasBits(16)) throw GSimpleException(kErrorInvalidData);
    for (int32_t code = 0; code < 256; code++) {
        const uint8_t byte = static_cast<uint8_t>(code);
        table_[code] = {PlaceByte(byte, 0), 0, 1, byte};
    }
    width_ = 9;
    nextCode_ = kFirstFree;
    previous_ = -1;
    started_ = true;
}

// Appends at least wanted bytes unless the data end or are damaged.
void GLZWDecode::Decode(GBuffer& bytes, int32_t wanted) {
    uint8_t* out;
    // The last string may be longer than what is wanted.
    const GRoomToWrite space(bytes, wanted + kTableSize, out);
    const uint8_t* const end = out + wanted;
    while (out < end) {
        const int32_t code = ReadCode();
        if (code == kClear) {
            width_ = 9;
            nextCode_ = kFirstFree;
            previous_ = -1;
            continue;
        }
        if (code == kEndOfData) {
            ended_ = true;
            break;
        }
        if (!AddEntry(code)) {
            damaged_ = true;
            break;
        }
        WriteString(code, out);
        out += table_[code].length;
        previous_ = code;
    }
}

int32_t GLZWDecode::ReadCode() {
    const int32_t code = static_cast<int32_t>(bits_.Peek(width_));
    bits_.Drop(width_);
    return bits_.IsOverrun() ? kEndOfData : code;
}

// The new entry is the previous string and the first byte of this one, which may be the new entry itself. False for a
// code that can't stand here.
bool GLZWDecode::AddEntry(int32_t code) {
    if (previous_ < 0) return code < kClear;
    if (nextCode_ == kTableSize) return true;
    if (code > nextCode_) return false;
    const Entry& previous = table_[previous_];
    const uint8_t last = code == nextCode_ ? previous.first : table_[code].first;
    const int32_t index = previous.length % kBlock;
    const bool opensBlock = index == 0;
    table_[nextCode_] = {(opensBlock ? 0 : previous.block) | PlaceByte(last, index),
                         opensBlock ? static_cast<uint16_t>(previous_) : previous.before,
                         static_cast<uint16_t>(previous.length + 1), previous.first};
    nextCode_++;
    if (nextCode_ + earlyChange_ == 1 << width_ && width_ < 12) width_++;
    return true;
}

// From the end, since the last block may write beyond the string.
void GLZWDecode::WriteString(int32_t code, uint8_t* out) const {
    const Entry* entry = &table_[code];
    for (int32_t start = (entry->length - 1) / kBlock * kBlock; start > 0; start -= kBlock) {
        std::memcpy(out + start, &entry->block, kBlock);
        entry = &table_[entry->before];
    }
    std::memcpy(out, &entry->block, kBlock);
}
