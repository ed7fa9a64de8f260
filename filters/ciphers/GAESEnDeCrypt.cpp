#include "filters/ciphers/GAESEnDeCrypt.h"

#include <unistd.h>

#include <cstring>

#include "filters/ciphers/GAES.h"

// Only the last block carries padding, and only the end of the source tells which one that is. So at least one block is
// always held back while the source may have more.

namespace {
constexpr int32_t kReadSize = 16384;
}

GAESEnDeCrypt::GAESEnDeCrypt(GStreamSource source, const GBuffer& key, int32_t decrypt, int32_t chainingMode,
                             const GBuffer& iv)
    : source_(std::move(source)),
      decrypt_(decrypt != 0),
      chained_(chainingMode != 0),
      iv_(iv.GetData(), iv.GetLength()) {
    const auto setUp = decrypt_ ? AESKeySetupDecrypt : AESKeySetupEncrypt;
    const int32_t length = key.GetLength();
    rounds_ = length > 32 ? 0 : setUp(schedule_.data(), key.GetBytes(), 8 * length);
    if (rounds_ == 0) throw GSimpleException(kErrorAESKeyLength);
    StartChain();
}

GAESEnDeCrypt::GAESEnDeCrypt(const GAESEnDeCrypt& other, std::unique_ptr<GInStream> source)
    : source_(std::move(source)),
      schedule_(other.schedule_),
      rounds_(other.rounds_),
      decrypt_(other.decrypt_),
      chained_(other.chained_),
      tolerant_(other.tolerant_),
      vectorPending_(other.vectorPending_),
      endReached_(other.endReached_),
      iv_(other.iv_),
      chain_(other.chain_),
      input_(other.input_),
      position_(other.position_),
      output_(other.output_) {}

std::unique_ptr<GInStream> GAESEnDeCrypt::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    return std::unique_ptr<GInStream>(new GAESEnDeCrypt(*this, std::move(source)));
}

void GAESEnDeCrypt::Reset() {
    source_->Reset();
    endReached_ = false;
    input_.SetLength(0);
    position_ = 0;
    output_ = {};
    StartChain();
}

int32_t GAESEnDeCrypt::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this](GBuffer& bytes) { return CipherBlocks(bytes); });
}

void GAESEnDeCrypt::StartChain() {
    if (!chained_) return;
    if (decrypt_) {
        ReadVector();
    } else {
        if (iv_.IsEmpty()) {
            Block random;
            if (getentropy(random.data(), random.size()) != 0) throw GSimpleException(kErrorGeneral);
            iv_.AssignBytes(random.data(), kBlockSize);
        }
        if (iv_.GetLength() != kBlockSize) throw GSimpleException(kErrorInvalidDataToEncode);
        vectorPending_ = true;
    }
    if (!iv_.IsEmpty()) std::memcpy(chain_.data(), iv_.GetData(), kBlockSize);
}

void GAESEnDeCrypt::ReadVector() {
    const int32_t count = GReadFully(*source_, iv_, kBlockSize);
    if (count > 0 && count < kBlockSize) throw GSimpleException(kErrorInvalidData);
    if (count <= 0) {
        iv_.SetLength(0);
        endReached_ = true;
    }
}

void GAESEnDeCrypt::ReadAhead() {
    GBuffer block;
    const int32_t count = GReadFully(*source_, block, kReadSize);
    input_.Erase(0, position_);
    input_.AppendBytes(block.GetData(), count);
    position_ = 0;
    if (count == kReadSize) return;
    endReached_ = true;
    if (!decrypt_) AddPadding();
}

void GAESEnDeCrypt::AddPadding() {
    const int32_t count = kBlockSize - input_.GetLength() % kBlockSize;
    std::memset(GExtend(input_, count), count, count);
}

bool GAESEnDeCrypt::CipherBlocks(GBuffer& out) {
    if (vectorPending_) {
        out += iv_;
        vectorPending_ = false;
        return true;
    }
    if (!endReached_ && input_.GetLength() - position_ <= kBlockSize) ReadAhead();
    const int32_t rest = input_.GetLength() - position_;
    if (rest == 0) return false;
    if (rest < kBlockSize) {
        if (tolerant_) return false;
        throw GSimpleException(kErrorUnexpectedEnd);
    }

    const bool isLast = rest == kBlockSize;
    const int32_t count = isLast ? kBlockSize : (rest - 1) / kBlockSize * kBlockSize;
    const uint8_t* in = input_.GetBytes() + position_;
    uint8_t* target = GExtend(out, count);
    for (int32_t i = 0; i < count; i += kBlockSize) CipherBlock(in + i, target + i);
    position_ += count;
    if (!isLast || !decrypt_) return true;

    const uint8_t padding = target[kBlockSize - 1];
    bool isGood = padding <= kBlockSize;
    for (int32_t i = 1; isGood && i <= padding; i++) isGood = target[kBlockSize - i] == padding;
    if (!isGood && tolerant_) return true;
    out.SetLength(out.GetLength() - (isGood ? padding : kBlockSize));
    if (!isGood) throw GSimpleException(kErrorInvalidData);
    return true;
}

void GAESEnDeCrypt::CipherBlock(const uint8_t* in, uint8_t* out) {
    if (decrypt_) {
        AESDecryptBlock(schedule_.data(), rounds_, in, out);
        if (!chained_) return;
        for (int32_t i = 0; i < kBlockSize; i++) out[i] ^= chain_[i];
        std::memcpy(chain_.data(), in, kBlockSize);
        return;
    }
    if (!chained_) {
        AESEncryptBlock(schedule_.data(), rounds_, in, out);
        return;
    }
    for (int32_t i = 0; i < kBlockSize; i++) chain_[i] ^= in[i];
    AESEncryptBlock(schedule_.data(), rounds_, chain_.data(), chain_.data());
    std::memcpy(out, chain_.data(), kBlockSize);
}
