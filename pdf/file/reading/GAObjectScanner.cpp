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
    const int c = _input.Peek();
    if (GIsDigit(c) || c == '+' || c == '-' || c == '.') return ScanNumber();
    switch (c) {
        case -1:
            return GASyntaxToken::EndOfInput;
        case '/':
            return ScanName();
        case '(':
            return ScanString();
        case '[':
            _input.Advance();
            return GASyntaxToken::BeginArray;
        case ']':
            _input.Advance();
            return GASyntaxToken::EndArray;
        case '<':
            return _input.Take("<<") ? GASyntaxToken::BeginDict : ScanHexString();
        case '>':
            return _input.Take(">>") ? GASyntaxToken::EndDict : GASyntaxToken::Error;
        default:
            return ScanWord();
    }
}

void GAObjectScanner::SkipWhiteSpace() {
    while (IsWhite(_input.Peek())) _input.Advance();
}

void GAObjectScanner::SkipSpaceAndComments() {
    SkipWhiteSpace();
    while (_input.Peek() == '%') {
        for (int c = _input.Peek(); c != -1 && c != '\r' && c != '\n'; c = _input.Peek()) _input.Advance();
        SkipWhiteSpace();
    }
}

GASyntaxToken GAObjectScanner::ScanNumber() {
    const bool negative = _input.Peek() == '-';
    const bool hasSign = negative || _input.Peek() == '+';
    if (hasSign) _input.Advance();
    uint64_t value = 0;
    double approximate = 0;
    int32_t digits = 0;
    for (int c = _input.Peek(); GIsDigit(c); c = _input.Peek(), ++digits) {
        value = value * 10 + (c - '0');
        approximate = approximate * 10 + (c - '0');
        _input.Advance();
    }
    if (_input.Peek() == '.') return ScanFraction(value, approximate, digits, negative);
    if (digits == 0) return GASyntaxToken::Error;
    _integer = static_cast<int64_t>(negative ? 0 - value : value);
    return hasSign ? GASyntaxToken::Integer : ScanKeywordAfterNumber();
}

GASyntaxToken GAObjectScanner::ScanFraction(uint64_t whole, double approximateWhole, int32_t wholeDigits,
                                            bool negative) {
    _input.Advance();
    uint64_t fraction = 0;
    int32_t places = 0;
    bool hasDigits = wholeDigits > 0;
    for (int c = _input.Peek(); GIsDigit(c); c = _input.Peek()) {
        _input.Advance();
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
    _real = std::min(negative ? -value : value, std::numeric_limits<double>::max());
    _real = std::max(_real, std::numeric_limits<double>::lowest());
    return GASyntaxToken::Real;
}

GASyntaxToken GAObjectScanner::ScanKeywordAfterNumber() {
    if (!IsWhite(_input.Peek())) return GASyntaxToken::Integer;
    SkipWhiteSpace();
    if (_input.Take("R")) return GASyntaxToken::Reference;
    if (_input.Peek() == 'o' && _input.Take("obj")) return GASyntaxToken::ObjectHeader;
    return GASyntaxToken::Integer;
}

GASyntaxToken GAObjectScanner::ScanWord() {
    switch (_input.Peek()) {
        case 't':
            return _input.Take("true") ? GASyntaxToken::True : GASyntaxToken::Error;
        case 'f':
            return _input.Take("false") ? GASyntaxToken::False : GASyntaxToken::Error;
        case 'n':
            return _input.Take("null") ? GASyntaxToken::Null : GASyntaxToken::Error;
        default:
            return GASyntaxToken::Error;
    }
}

bool GAObjectScanner::SkipStrayWord() {
    constexpr int32_t kMostStrayWords = 16;
    if (++_strayWords > kMostStrayWords || _input.Take("endobj")) return false;
    bool skipped = false;
    for (int c = _input.Peek(); c != -1 && (kClasses[c] & (kWhite | kDelimiter)) == 0; c = _input.Peek()) {
        _input.Advance();
        skipped = true;
    }
    return skipped;
}

bool GAObjectScanner::IsAtDigit() {
    SkipSpaceAndComments();
    return GIsDigit(_input.Peek());
}

bool GAObjectScanner::TakeStreamKeyword() {
    SkipSpaceAndComments();
    if (!_input.Take("stream")) return false;
    while (_input.Peek() == ' ') _input.Advance();
    return _input.Take("\r\n") || _input.Take("\n") || _input.Take("\r");
}

GASyntaxToken GAObjectScanner::ScanName() {
    _input.Advance();
    _bytes.SetLength(0);
    while (_input.Peek() != -1) {
        if (!AppendUntil(kWhite | kDelimiter | kNumberSign)) continue;
        if (_input.Peek() != '#') break;
        const int high = GHexDigit(_input.Peek(1));
        const int low = high < 0 ? -1 : GHexDigit(_input.Peek(2));
        _bytes.AppendByte(low < 0 ? '#' : static_cast<uint8_t>(high * 16 + low));
        _input.Advance(low < 0 ? 1 : 3);
    }
    return GASyntaxToken::Name;
}

GASyntaxToken GAObjectScanner::ScanString() {
    _input.Advance();
    _bytes.SetLength(0);
    for (int32_t depth = 1; _input.Peek() != -1;) {
        if (!AppendUntil(kEndsStringRun)) continue;
        const int c = _input.Peek();
        _input.Advance();
        if (c == '\\') {
            ScanEscape();
        } else if (c == '\r' || c == '\n') {
            if (c == '\r') _input.Take("\n");
            _bytes.AppendByte('\n');
        } else {
            depth += c == '(' ? 1 : -1;
            if (depth == 0) return GASyntaxToken::String;
            _bytes.AppendByte(static_cast<uint8_t>(c));
        }
    }
    return GASyntaxToken::Error;
}

void GAObjectScanner::ScanEscape() {
    const int c = _input.Peek();
    if (c == -1) {
        _bytes.AppendByte('\\');
        return;
    }
    if (c >= '0' && c <= '7') {
        int value = 0;
        for (int i = 0, digit = c; i < 3 && digit >= '0' && digit <= '7'; ++i, digit = _input.Peek()) {
            value = value * 8 + (digit - '0');
            _input.Advance();
        }
        _bytes.AppendByte(static_cast<uint8_t>(value));
        return;
    }
    _input.Advance();
    constexpr char kLetters[] = "nrtbf";
    constexpr char kMeanings[] = "\n\r\t\b\f";
    if (c == '\r') {
        _input.Take("\n");
    } else if (c != '\n') {
        const char* const letter = c == 0 ? nullptr : std::strchr(kLetters, c);
        _bytes.AppendByte(static_cast<uint8_t>(letter ? kMeanings[letter - kLetters] : c));
    }
}

GASyntaxToken GAObjectScanner::ScanHexString() {
    _input.Advance();
    _bytes.SetLength(0);
    int pending = -1;
    for (int c = _input.Peek(); c != -1; c = _input.Peek()) {
        const int digit = GHexDigit(c);
        if (digit >= 0) {
            if (pending >= 0) _bytes.AppendByte(static_cast<uint8_t>(pending * 16 + digit));
            pending = pending >= 0 ? -1 : digit;
        } else if (c == '>') {
            _input.Advance();
            if (pending >= 0) _bytes.AppendByte(static_cast<uint8_t>(pending * 16));
            return GASyntaxToken::HexString;
        } else if (!IsWhite(c)) {
            return GASyntaxToken::Error;
        }
        _input.Advance();
    }
    return GASyntaxToken::Error;
}

// Takes the bytes at hand up to one of the given classes; false when there is none among them.
bool GAObjectScanner::AppendUntil(uint8_t classes) {
    const uint8_t* const end = _input.End();
    const uint8_t* at = _input.Begin();
    while (at != end && (kClasses[*at] & classes) == 0) ++at;
    _bytes.AppendBytes(_input.Begin(), static_cast<int32_t>(at - _input.Begin()));
    _input.AdvanceTo(at);
    return at != end;
}
