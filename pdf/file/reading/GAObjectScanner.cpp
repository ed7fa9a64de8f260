#include "pdf/file/reading/GAObjectScanner.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <limits>

#include "foundation/streams/GInStream.h"
#include "foundation/text/GHexText.h"

namespace {

enum CharacterClass : uint8_t { kWhite = 1, kDelimiter = 2, kEndsStringRun = 4, kNumberSign = 8 };

constexpr std::array<uint8_t, 256> MakeClasses() {
    std::array<uint8_t, 256> classes{};
    for (const char c : {'\0', '\t', '\n', '\f', '\r', ' '}) classes[static_cast<uint8_t>(c)] |= kWhite;
    for (const char c : {'%', '(', ')', '/', '<', '>', '[', ']', '{', '}'})
        classes[static_cast<uint8_t>(c)] |= kDelimiter;
    for (const char c : {'(', ')', '\\', '\r', '\n'}) classes[static_cast<uint8_t>(c)] |= kEndsStringRun;
    classes['#'] |= kNumberSign;
    return classes;
}
constexpr std::array<uint8_t, 256> kClasses = MakeClasses();

bool IsWhite(int c) {
    return c >= 0 && (kClasses[c] & kWhite) != 0;
}

constexpr double kPowersOfTen[] = {1e0,  1e1,  1e2,  1e3,  1e4,  1e5,  1e6,  1e7,  1e8, 1e9,
                                   1e10, 1e11, 1e12, 1e13, 1e14, 1e15, 1e16, 1e17, 1e18};
constexpr int32_t kMostPlaces = 18;
constexpr int32_t kExactDigits = 15;

}  // namespace

GASyntaxToken GAObjectScanner::Next() {
    SkipSpaceAndComments();
    const int c = input_.Peek();
    if (GIsDigit(c) || c == '+' || c == '-' || c == '.') return ScanNumber();
    switch (c) {
        case -1:
            return GASyntaxToken::EndOfInput;
        case '/':
            return ScanName();
        case '(':
            return ScanString();
        case '[':
            input_.Advance();
            return GASyntaxToken::BeginArray;
        case ']':
            input_.Advance();
            return GASyntaxToken::EndArray;
        case '<':
            return input_.Take("<<") ? GASyntaxToken::BeginDict : ScanHexString();
        case '>':
            return input_.Take(">>") ? GASyntaxToken::EndDict : GASyntaxToken::Error;
        default:
            return ScanWord();
    }
}

void GAObjectScanner::SkipWhiteSpace() {
    while (IsWhite(input_.Peek())) input_.Advance();
}

void GAObjectScanner::SkipSpaceAndComments() {
    SkipWhiteSpace();
    while (input_.Peek() == '%') {
        for (int c = input_.Peek(); c != -1 && c != '\r' && c != '\n'; c = input_.Peek()) input_.Advance();
        SkipWhiteSpace();
    }
}

GASyntaxToken GAObjectScanner::ScanNumber() {
    const bool negative = input_.Peek() == '-';
    const bool hasSign = negative || input_.Peek() == '+';
    if (hasSign) input_.Advance();
    uint64_t value = 0;
    double approximate = 0;
    int32_t digits = 0;
    for (int c = input_.Peek(); GIsDigit(c); c = input_.Peek(), ++digits) {
        value = value * 10 + (c - '0');
        approximate = approximate * 10 + (c - '0');
        input_.Advance();
    }
    if (input_.Peek() == '.') return ScanFraction(value, approximate, digits, negative);
    if (digits == 0) return GASyntaxToken::Error;
    integer_ = static_cast<int64_t>(negative ? 0 - value : value);
    return hasSign ? GASyntaxToken::Integer : ScanKeywordAfterNumber();
}

GASyntaxToken GAObjectScanner::ScanFraction(uint64_t whole, double approximateWhole, int32_t wholeDigits,
                                            bool negative) {
    input_.Advance();
    uint64_t fraction = 0;
    int32_t places = 0;
    bool hasDigits = wholeDigits > 0;
    for (int c = input_.Peek(); GIsDigit(c); c = input_.Peek()) {
        input_.Advance();
        hasDigits = true;
        if (places == kMostPlaces) continue;
        fraction = fraction * 10 + (c - '0');
        ++places;
    }
    if (!hasDigits) return GASyntaxToken::Error;
    const double scale = kPowersOfTen[places];
    // One division of two exact doubles gives the nearest double, as a compiler would read the text.
    const double value = wholeDigits + places <= kExactDigits
                             ? (static_cast<double>(whole) * scale + static_cast<double>(fraction)) / scale
                             : approximateWhole + static_cast<double>(fraction) / scale;
    real_ = std::min(negative ? -value : value, std::numeric_limits<double>::max());
    real_ = std::max(real_, std::numeric_limits<double>::lowest());
    return GASyntaxToken::Real;
}

GASyntaxToken GAObjectScanner::ScanKeywordAfterNumber() {
    if (!IsWhite(input_.Peek())) return GASyntaxToken::Integer;
    SkipWhiteSpace();
    if (input_.Take("R")) return GASyntaxToken::Reference;
    if (input_.Peek() == 'o' && input_.Take("obj")) return GASyntaxToken::ObjectHeader;
    return GASyntaxToken::Integer;
}

GASyntaxToken GAObjectScanner::ScanWord() {
    switch (input_.Peek()) {
        case 't':
            return input_.Take("true") ? GASyntaxToken::True : GASyntaxToken::Error;
        case 'f':
            return input_.Take("false") ? GASyntaxToken::False : GASyntaxToken::Error;
        case 'n':
            return input_.Take("null") ? GASyntaxToken::Null : GASyntaxToken::Error;
        default:
            return GASyntaxToken::Error;
    }
}

bool GAObjectScanner::SkipStrayWord() {
    constexpr int32_t kMostStrayWords = 16;
    if (++strayWords_ > kMostStrayWords || input_.Take("endobj")) return false;
    bool skipped = false;
    for (int c = input_.Peek(); c != -1 && (kClasses[c] & (kWhite | kDelimiter)) == 0; c = input_.Peek()) {
        input_.Advance();
        skipped = true;
    }
    return skipped;
}

bool GAObjectScanner::IsAtDigit() {
    SkipSpaceAndComments();
    return GIsDigit(input_.Peek());
}

bool GAObjectScanner::TakeStreamKeyword() {
    SkipSpaceAndComments();
    if (!input_.Take("stream")) return false;
    while (input_.Peek() == ' ' || input_.Peek() == '\t') input_.Advance();
    if (!input_.Take("\r\n") && !input_.Take("\n")) input_.Take("\r");
    return true;
}

bool GAObjectScanner::TakeEndKeyword() {
    SkipSpaceAndComments();
    return input_.Take("endobj");
}

GASyntaxToken GAObjectScanner::ScanName() {
    input_.Advance();
    bytes_.SetLength(0);
    while (input_.Peek() != -1) {
        if (!AppendUntil(kWhite | kDelimiter | kNumberSign)) continue;
        if (input_.Peek() != '#') break;
        const int high = GHexDigit(input_.Peek(1));
        const int low = high < 0 ? -1 : GHexDigit(input_.Peek(2));
        bytes_.AppendByte(low < 0 ? '#' : static_cast<uint8_t>(high * 16 + low));
        input_.Advance(low < 0 ? 1 : 3);
    }
    return GASyntaxToken::Name;
}

GASyntaxToken GAObjectScanner::ScanString() {
    input_.Advance();
    bytes_.SetLength(0);
    for (int32_t depth = 1; input_.Peek() != -1;) {
        if (!AppendUntil(kEndsStringRun)) continue;
        const int c = input_.Peek();
        input_.Advance();
        if (c == '\\') {
            ScanEscape();
        } else if (c == '\r' || c == '\n') {
            if (c == '\r') input_.Take("\n");
            bytes_.AppendByte('\n');
        } else {
            depth += c == '(' ? 1 : -1;
            if (depth == 0) return GASyntaxToken::String;
            bytes_.AppendByte(static_cast<uint8_t>(c));
        }
    }
    return GASyntaxToken::Error;
}

void GAObjectScanner::ScanEscape() {
    const int c = input_.Peek();
    if (c == -1) {
        bytes_.AppendByte('\\');
        return;
    }
    if (c >= '0' && c <= '7') {
        int value = 0;
        for (int i = 0, digit = c; i < 3 && digit >= '0' && digit <= '7'; ++i, digit = input_.Peek()) {
            value = value * 8 + (digit - '0');
            input_.Advance();
        }
        bytes_.AppendByte(static_cast<uint8_t>(value));
        return;
    }
    input_.Advance();
    constexpr char kLetters[] = "nrtbf";
    constexpr char kMeanings[] = "\n\r\t\b\f";
    if (c == '\r') {
        input_.Take("\n");
    } else if (c != '\n') {
        const char* const letter = c == 0 ? nullptr : std::strchr(kLetters, c);
        bytes_.AppendByte(static_cast<uint8_t>(letter ? kMeanings[letter - kLetters] : c));
    }
}

GASyntaxToken GAObjectScanner::ScanHexString() {
    input_.Advance();
    bytes_.SetLength(0);
    int pending = -1;
    for (int c = input_.Peek(); c != -1; c = input_.Peek()) {
        const int digit = GHexDigit(c);
        if (digit >= 0) {
            if (pending >= 0) bytes_.AppendByte(static_cast<uint8_t>(pending * 16 + digit));
            pending = pending >= 0 ? -1 : digit;
        } else if (c == '>') {
            input_.Advance();
            if (pending >= 0) bytes_.AppendByte(static_cast<uint8_t>(pending * 16));
            return GASyntaxToken::HexString;
        } else if (!IsWhite(c)) {
            return GASyntaxToken::Error;
        }
        input_.Advance();
    }
    return GASyntaxToken::Error;
}

// Takes the bytes at hand up to one of the given classes; false when there is none among them.
bool GAObjectScanner::AppendUntil(uint8_t classes) {
    const uint8_t* const end = input_.End();
    const uint8_t* at = input_.Begin();
    while (at != end && (kClasses[*at] & classes) == 0) ++at;
    bytes_.AppendBytes(input_.Begin(), static_cast<int32_t>(at - input_.Begin()));
    input_.AdvanceTo(at);
    return at != end;
}
