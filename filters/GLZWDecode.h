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

    GStreamSource _source;
    GBuffer _block;
    const uint8_t* _next = nullptr;
    const uint8_t* _end = nullptr;
    uint64_t _bits = 0;
    int _bitCount = 0;
    int _width = 9;
    int _threshold = 512;
    int _nextCode = 0;
    int _previous = 0;
    bool _earlyChange;
    bool _started = false;
    bool _ended = false;

    uint8_t* _out = nullptr;
    int32_t _room = 0;
    std::array<Entry, 4096> _table;
    std::array<uint8_t, 4096> _overflow;
    int32_t _overflowStart = 0;
    int32_t _overflowCount = 0;
};
