#pragma once

#include <cstdint>

#include "foundation/memory/GBuffer.h"
#include "pdf/file/reading/GAInputWindow.h"

class GInStream;

// The tokens of PDF object syntax.
enum class GASyntaxToken : uint8_t {
    EndOfInput,
    Error,  // the input starts no token
    Integer,
    Real,
    Reference,     // a generation number and "R"; the object number is the integer before it
    ObjectHeader,  // a generation number and "obj"; the same
    Name,
    String,
    HexString,
    BeginArray,
    EndArray,
    BeginDict,
    EndDict,
    True,
    False,
    Null,
};

// Cuts the bytes of a stream into the tokens of PDF object syntax. The longest match decides: the digits of "12 0 R"
// are an integer and a reference token, those of "12 0 /A" two integers. White space is NUL, tab, LF, form feed, CR and
// space; a comment counts as white space, except between a generation number and its keyword.
class GAObjectScanner {
  public:
    explicit GAObjectScanner(GInStream& input) : input_(input) {}

    // After Error and EndOfInput nothing more can be read, unless SkipStrayWord gets over the error.
    GASyntaxToken Next();
    // Takes a word that stands where a key should. Some writers put names with spaces into files: "/BaseFont /Arial
    // Unicode MS". False when there is none, or one that ends the object, and after a few of them.
    bool SkipStrayWord();

    // Whether a number without a sign comes next.
    bool IsAtDigit();
    // Takes the keyword that ends a stream's dictionary, if it comes next, and what of a line end follows: some writers
    // begin the data at once.
    bool TakeStreamKeyword();
    // The same for the keyword that ends an object.
    bool TakeEndKeyword();

    // The value of the last token. The bytes stay valid until the next call of Next.
    int64_t GetInteger() const { return integer_; }
    double GetReal() const { return real_; }
    const GBuffer& GetBytes() const { return bytes_; }

    // The number of input bytes taken so far. After a stream keyword this is where the data begins.
    int64_t GetPosition() const { return input_.GetPosition(); }

  private:
    void SkipWhiteSpace();
    void SkipSpaceAndComments();
    GASyntaxToken ScanNumber();
    GASyntaxToken ScanFraction(uint64_t whole, double approximateWhole, int32_t wholeDigits, bool negative);
    GASyntaxToken ScanKeywordAfterNumber();
    GASyntaxToken ScanWord();
    GASyntaxToken ScanName();
    GASyntaxToken ScanString();
    void ScanEscape();
    GASyntaxToken ScanHexString();
    bool AppendUntil(uint8_t classes);

    GAInputWindow input_;

    int64_t integer_ = 0;
    double real_ = 0;
    GBuffer bytes_;
    int32_t strayWords_ = 0;
};
