#pragma once

#include <bitset>
#include <cstdint>
#include <exception>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"

class GAStream;
class GInStream;

// clang-format off
// What the lexer finds in a content stream: operands and delimiters, one code for each operator, and the rest.
enum class GOToken : uint32_t {
    Name, String, ArrayStart, ArrayEnd, DictStart, DictEnd, Real, Integer,
    Q, q, cm, gs, i, J, d, j, w, M, k, K, sc, SC, cs, CS, g, G, rg, RG, ri, scn, SCN,
    c, v, y, h, l, m, re, s, bStar, b, n, fStar, f, S, BStar, B, WStar, W,
    BT, ET, TStar, Tc, Td, TD, Tf, Tj, TJ, TL, Tm, Tr, Ts, Tw, Tz, Quote, DoubleQuote,
    Do, BI, ID, EI, PS, True, False, Null, MP, DP, BMC, BDC, EMC, BX, EX, sh, d0, d1,
    Unknown, None, End
};
// clang-format on

// Warnings that a lexer gathers, and a content keeps.
enum GOLexerWarning : uint32_t { kUnterminatedString = 0, kIntegerTooLarge = 1, kStringTooLong = 3, kNameTooLong = 4 };

// Cuts content into tokens. Values are those of the last token of their kind.
//
// This base supplies the characters: the decoded data of all streams in a row, with one space between two streams. They
// come in chunks that end in a zero byte, so that most loops over characters need no other test for the end of a chunk.
// The next chunk is read only when its first character is wanted: so the last character that was read can always be
// taken back.
class GOContentLexer {
  public:
    virtual ~GOContentLexer();
    GOContentLexer(const GOContentLexer&) = delete;
    GOContentLexer& operator=(const GOContentLexer&) = delete;

    virtual GOToken NextToken() = 0;
    virtual int32_t GetInteger() const = 0;
    virtual double GetReal() const = 0;
    // Without the slash.
    virtual const GBuffer& GetName() const = 0;
    virtual const GBuffer& GetString() const = 0;
    // Whether the last string was written in hexadecimal.
    virtual bool IsHexString() const = 0;
    // One bit for each warning.
    virtual std::bitset<8> GetWarnings() const = 0;

    // The characters themselves, for data that is no token: that of inline images.
    bool AtEnd() { return position_ == end_ && !NextBuffer(); }
    // Zero at the end of all data; AtEnd tells it from a zero byte.
    uint8_t Read() {
        const uint8_t byte = Peek();
        if (position_ != end_) ++position_;
        return byte;
    }
    // Takes back the character that was read last. At the end of all data nothing was read.
    void Unread() { --position_; }
    // Goes on to the next chunk. False at the end of all data.
    bool NextBuffer();
    // At the end of all data: these characters come next, once more.
    void ReadAgain(GBuffer characters);

    // What kept a stream from being read to its end; null when nothing did. The content then isn't the whole of what
    // the file has.
    const std::exception_ptr& GetDamage() const { return damage_; }

  protected:
    // The streams stay the caller's and must outlive the lexer.
    explicit GOContentLexer(const GArray<GAStream>& streams);

    // Strings and names are kept while they are read, so no token may be longer than data in memory may be.
    void BeginToken() { bytesOfToken_ = 0; }

    uint8_t Peek() {
        if (*position_ == 0 && position_ == end_) NextBuffer();
        return *position_;
    }

    const uint8_t* position_;
    const uint8_t* end_;  // a zero byte stands here

  private:
    bool ReadChunk();
    void OpenNextStream();

    const GArray<GAStream>& streams_;
    int32_t nextStream_ = 0;
    std::unique_ptr<GInStream> input_;
    GBuffer chunk_;
    int64_t bytesOfToken_ = 0;
    std::exception_ptr damage_;
};
