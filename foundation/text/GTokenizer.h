#pragma once

#include <array>
#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"

// Cuts a byte stream into words, numbers and delimiters, for syntaxes that need no full parser, such as a PDF's
// cross-reference tables. Every byte is delivered exactly once, in a word or as a delimiter of one character, so the
// bytes delivered so far tell where the tokenizer stands.
class GTokenizer {
  public:
    // What NextToken answers, unless the word has a code in the table of keywords.
    enum Token : int32_t {
        kWord = -3,
        kEnd = -2,
        kDelimiter = -1,
        kReal = 251,
        kInteger = 252,
        kBadNumber = 253,  // begins like a number
    };
    using Keywords = GHashMap<GBuffer, int32_t>;

    GTokenizer(std::unique_ptr<GInStream> source, const Keywords& keywords, const GArray<char>& delimiters);
    // Tab, backspace, vertical tab, CR, LF, NUL and space: the usual delimiters.
    static const GArray<char>& GetWhiteSpace();

    int32_t NextToken();
    // Of the token that was returned last.
    int32_t GetToken() const { return token_; }
    const GBuffer& GetText() const { return text_; }
    // The value of a number, without its fraction; the nearest one when it is out of range.
    int32_t GetInteger() const;
    int64_t GetInteger64() const { return isNegative_ ? -integer_ : integer_; }
    // The digits behind the point, never negative.
    double GetFraction() const { return fraction_; }
    bool IsNegative() const { return isNegative_; }

    // The length of all tokens returned so far.
    int64_t GetBytesDelivered() const { return bytesDelivered_; }

  private:
    enum CharacterClass : uint8_t { kIsDelimiter = 1, kStartsKeyword = 2 };

    bool Refill();
    void ReadWord();
    int32_t ClassifyWord();
    int32_t ReadNumber();

    std::unique_ptr<GInStream> source_;
    Keywords keywords_;
    std::array<uint8_t, 256> classes_ = {};
    GBuffer buffer_;
    int32_t position_ = 0;
    int64_t bytesDelivered_ = 0;

    int32_t token_ = kWord;
    GBuffer text_;
    int64_t integer_ = 0;
    double fraction_ = 0;
    bool isNegative_ = false;
};
