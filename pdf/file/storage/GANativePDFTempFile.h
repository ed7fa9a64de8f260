#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/signals/GSignal.h"

class GBuffer;
class PUNIXFileImp;

// Blocks of 256 bytes for the texts of changed objects. They lie in memory until there are 100,000 of them or memory
// runs low; then all go to a file, which is made only now: a thumbnail changes next to nothing.
//
// The file has no name, since what it holds may have been decrypted, and goes with this object. Block n lies at n x
// 256.
class GANativePDFTempFile : GReceiver<GEmptyMessage> {
  public:
    static constexpr int32_t kBlockSize = 256;

    GANativePDFTempFile();
    ~GANativePDFTempFile() override;

    // The free block with the lowest number. It is empty.
    uint32_t TakeBlock();
    // Its bytes are lost.
    void ReleaseBlock(uint32_t block);

    void WriteBlock(uint32_t block, int32_t offset, const uint8_t* bytes, int32_t count);
    // Appends to out.
    void ReadBlock(uint32_t block, int32_t offset, int32_t count, GBuffer& out);
    // Everything leaves memory. What can't be written stays and throws.
    void Flush();

  private:
    struct Block {
        std::array<uint8_t, kBlockSize> bytes;
        bool isChanged = true;
    };
    class Busy;

    void OnMessage(int32_t, const GEmptyMessage&) override;
    Block& Load(uint32_t block);
    void FlushIfFull();
    void OpenFile();

    std::unique_ptr<PUNIXFileImp> file_;
    // By number; null for those that aren't in memory.
    std::vector<std::unique_ptr<Block>> blocks_;
    int32_t blocksInMemory_ = 0;
    // A heap with the lowest number first.
    std::vector<uint32_t> free_;
    // Memory that runs low while a block is worked on can't be helped at once.
    bool isBusy_ = false;
    bool isMemoryLow_ = false;
};
