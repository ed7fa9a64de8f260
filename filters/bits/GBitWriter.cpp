#include "filters/bits/GBitWriter.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"

GBitWriter::GBitWriter(GOutStream* target) : target_(target) {}

GBitWriter::~GBitWriter() {
    try {
        Flush();
    } catch (...) {
        // Whoever must know has called Flush.
    }
}

void GBitWriter::Write(uint32_t value, int32_t n) {
    while (n > 0) {
        if (bitsFree_ == 0) {
            if (count_ == static_cast<int32_t>(buffer_.size())) Send();
            buffer_[count_++] = 0;
            bitsFree_ = 8;
        }
        const int32_t taken = std::min(n, bitsFree_);
        const uint32_t bits = (value >> (n - taken)) & ((1u << taken) - 1);
        buffer_[count_ - 1] |= static_cast<uint8_t>(bits << (bitsFree_ - taken));
        bitsFree_ -= taken;
        n -= taken;
    }
}

void GBitWriter::Write64(uint32_t low, uint32_t high, int32_t n) {
    if (n > 32) Write(high, n - 32);
    Write(low, std::min(n, 32));
}

void GBitWriter::WriteFill(uint32_t bit, int32_t n) {
    for (; n > 0; n -= 32) Write(bit ? UINT32_MAX : 0, std::min(n, 32));
}

void GBitWriter::AlignToByte() {
    bitsFree_ = 0;
}

void GBitWriter::Flush() {
    AlignToByte();
    if (count_ > 0) Send();
}

void GBitWriter::Send() {
    const int32_t count = count_;
    // What can't be written isn't written again by the destructor.
    count_ = 0;
    target_->Write(GBuffer::Borrow(buffer_.data(), count));
}
