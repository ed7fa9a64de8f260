#pragma once

#include <array>

#include "filters/bits/GBitReader.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

// Decodes LZW codes of 9 to 12 bits, most significant bit first. With earlyChange the width grows one code sooner.
// Codes that can't occur throw GSimpleException 2452; a missing end-of-data code is no error.
class GLZWDecode : public GInStream {
  public:
    GLZWDecode(GStreamSource source, bool earlyChange);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    // The string of a code in blocks of 8 bytes: the last one, which may be shorter, stands here, and those before it
    // are the string of another code. So most strings are written with a single store.
    struct Entry {
        uint64_t block;
        uint16_t before;
        uint16_t length;
        uint8_t first;
    };

    void Start();
    void Decode(GBuffer& bytes, int32_t wanted);
    int32_t ReadCode();
    bool AddEntry(int32_t code);
    void WriteString(int32_t code, uint8_t* out) const;

    GStreamSource source_;
    GBitReader bits_;
    GDecoderOutput output_;
    std::array<Entry, 4096> table_;
    int32_t earlyChange_;
    int32_t width_ = 9;
    int32_t nextCode_ = 0;
    // -1 after a clear code.
    int32_t previous_ = -1;
    bool started_ = false;
    bool ended_ = false;
    bool damaged_ = false;
};
