#include "filters/bits/GBitReader.h"

namespace {
constexpr int32_t kBlockSize = 16384;
}

void GBitReader::Continue(const GBitReader& other) {
    block_.AssignBytes(other.next_, static_cast<int32_t>(other.end_ - other.next_));
    next_ = block_.GetBytes();
    end_ = next_ + block_.GetLength();
    bits_ = other.bits_;
    held_ = other.held_;
    ended_ = other.ended_;
    overrun_ = other.overrun_;
}

void GBitReader::Restart() {
    next_ = end_ = nullptr;
    bits_ = 0;
    held_ = 0;
    ended_ = overrun_ = false;
}

void GBitReader::Fill() {
    while (held_ <= 56) {
        if (next_ == end_ && !ReadBlock()) return;
        if (end_ - next_ >= 8) {
            uint64_t word;
            std::memcpy(&word, next_, 8);
            if constexpr (std::endian::native == std::endian::little) word = __builtin_bswap64(word);
            const int bytes = (64 - held_) / 8;
            const int unused = 64 - 8 * bytes;
            bits_ |= (word >> unused << unused) >> held_;
            next_ += bytes;
            held_ += 8 * bytes;
            return;
        }
        bits_ |= uint64_t{*next_++} << (56 - held_);
        held_ += 8;
    }
}

bool GBitReader::ReadBlock() {
    if (ended_ || source_->Read(block_, kBlockSize) <= 0) {
        ended_ = true;
        return false;
    }
    next_ = block_.GetBytes();
    end_ = next_ + block_.GetLength();
    return true;
}
