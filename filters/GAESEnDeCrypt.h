#pragma once

#include <array>

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Encrypts or decrypts its source with AES and padding. In CBC mode the data begin with their 16-byte initialisation
// vector. Keys of other than 16, 24 or 32 bytes throw GSimpleException 2463, broken data 2452 or 2453, a given vector
// of other than 16 bytes 2462.
class GAESEnDeCrypt : public GInStream {
  public:
    // decrypt: 1 decrypts, 0 encrypts. chainingMode: 1 CBC, 0 ECB. When decrypting, the vector is read from the source
    // at once and iv doesn't count; when encrypting, an empty one is replaced by random bytes.
    GAESEnDeCrypt(GStreamSource source, const GBuffer& key, int32_t decrypt, int32_t chainingMode, const GBuffer& iv);

    // The vector in use; empty when decrypting empty data.
    void GetIV(GBuffer& out) const;

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    using Block = std::array<uint8_t, 16>;

    GAESEnDeCrypt(const GAESEnDeCrypt& other, std::unique_ptr<GInStream> source);

    void StartChain();
    int32_t ReadBlock(Block& block);
    int32_t TakeBlock(Block& block);
    void Pad(Block& block, int32_t& length);
    void Cipher(Block& block);
    int32_t LengthWithoutPadding(const Block& block) const;

    GStreamSource source_;
    std::array<uint32_t, 60> schedule_;
    int32_t rounds_;
    bool decrypt_;
    bool chained_;
    GBuffer iv_;
    Block chain_{};
    // The next block, read one ahead so that the last one is recognised.
    Block ahead_{};
    int32_t aheadLength_ = 0;
    bool endReached_ = false;
    bool lastBlock_ = false;
    GBuffer pending_;
};
