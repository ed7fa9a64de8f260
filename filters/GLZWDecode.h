#pragma once

#include <array>

#include "foundation/GBuffer.h"
#include "foundation/GStreamSource.h"

// Decodes LZW codes of 9 to 12 bits, most significant bit first. With earlyChange the width grows one code sooner.
// Codes that can't occur throw GSimpleException 2452; a missing end-of-data code is no error.
class GLZWDecode : public GInStream {
  public:
    GLZWDecode(GStreamSource source, bool earlyChange);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    // The string of a code is its prefix's string followed by its last byte.
    struct Entry {
        int16_t prefix;
        uint16_t length;
        uint8_t first;
        uint8_t last;
    };

    void Start();
    bool FillBlock();
    int ReadCode();
    void ResetTable();
    void WriteString(int code);

    GStreamSource source_;
    GBuffer block_;
    const uint8_t* next_ = nullptr;
    const uint8_t* end_ = nullptr;
    uint64_t bits_ = 0;
    int bitCount_ = 0;
    int width_ = 9;
    int threshold_ = 512;
    int nextCode_ = 0;
    int previous_ = 0;
    bool earlyChange_;
    bool started_ = false;
    bool ended_ = false;

    uint8_t* out_ = nullptr;
    int32_t room_ = 0;
    std::array<Entry, 4096> table_;
    std::array<uint8_t, 4096> overflow_;
    int32_t overflowStart_ = 0;
    int32_t overflowCount_ = 0;
};
