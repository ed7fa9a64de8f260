#pragma once

#include <array>

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Encrypts or decrypts its source with AES and padding. In CBC mode the data begin with their 16-byte initialisation
// vector. Keys of other than 16, 24 or 32 bytes throw GSimpleException 2463, broken data 2452 or 2453, a given vector
// of other than 16 bytes 2462.
class GAESEnDeCrypt : public GInStream {
  public:
    // decrypt: 1 decrypts, 0 encrypts. chainingMode: 1 CBC, 0 ECB. When decrypting, the vector is read from the source
    // at once and iv doesn't count; when encrypting, an empty one is replaced by random bytes.
    GAESEnDeCrypt(GStreamSource source, const GBuffer& key, int32_t decrypt, int32_t chainingMode, const GBuffer& iv);

    // For data that shall be read as far as it is good: a last block with wrong padding is delivered whole and an
    // incomplete one dropped, where otherwise both throw.
    void SetTolerant() { tolerant_ = true; }

    // The vector in use; empty when decrypting empty data.
    void GetIV(GBuffer& out) const { out.AssignBytes(iv_.GetData(), iv_.GetLength()); }

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    static constexpr int32_t kBlockSize = 16;
    using Block = std::array<uint8_t, kBlockSize>;

    GAESEnDeCrypt(const GAESEnDeCrypt& other, std::unique_ptr<GInStream> source);

    void StartChain();
    void ReadVector();
    void ReadAhead();
    void AddPadding();
    bool CipherBlocks(GBuffer& out);
    void CipherBlock(const uint8_t* in, uint8_t* out);

    GStreamSource source_;
    std::array<uint32_t, 60> schedule_;
    int32_t rounds_;
    bool decrypt_;
    bool chained_;
    bool tolerant_ = false;
    // The vector has still to be delivered.
    bool vectorPending_ = false;
    bool endReached_ = false;
    GBuffer iv_;
    Block chain_{};
    GBuffer input_;
    int32_t position_ = 0;
    GFilterOutput output_;
};
