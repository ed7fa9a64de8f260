#include "model/content/parsing/GOSimpleContentLexer.h"

#include <array>
#include <string_view>

#include "foundation/messages/GStringTables.h"
#include "foundation/signals/GSignal.h"
#include "foundation/text/GHexText.h"
#include "foundation/text/GString.h"
#include "model/document/GODocumentSignals.h"
#include "model/document/errors/GOException.h"

// Every loop below runs over characters of one class. The zero byte at the end of a chunk belongs to none of them, so
// that only the end of a loop has to ask whether the data goes on in the next chunk.
namespace {

constexpr int32_t kLongestInteger = 2147483647;
constexpr int32_t kLongestString = 65535;
constexpr int32_t kLongestName = 128;

enum CharClass : uint8_t {
    kSpace = 1,  // zero among them
    kDelimiter = 2,
    kDigit = 4,
    kInNumber = 32,  // begins one: digits, signs and the point
    kInName = 8,     // stands for itself in a name
    kInString = 16,  // stands for itself in a string
};

constexpr std::array<uint8_t, 256> kClasses = [] {
    std::array<uint8_t, 256> classes{};
    constexpr std::string_view spaces("\0\t\n\f\r ", 6), delimiters("()<>[]{}/%"), stringSyntax("\0()\\\r", 5);
    for (int c = 0; c < 256; ++c) {
        const char character = static_cast<char>(c);
        const bool space = spaces.find(character) != spaces.npos;
        const bool delimiter = delimiters.find(character) != delimiters.npos;
        classes[c] = (space ? kSpace : 0) | (delimiter ? kDelimiter : 0) |
                     (c >= '0' && c <= '9' ? kDigit | kInNumber : 0) |
                     (character == '+' || character == '-' || character == '.' ? kInNumber : 0) |
                     (!space && !delimiter && character != '#' ? kInName : 0) |
                     (stringSyntax.find(character) == stringSyntax.npos ? kInString : 0);
    }
    return classes;
}();

bool EndsToken(uint8_t c) {
    return kClasses[c] & (kSpace | kDelimiter);
}

// A keyword as a number, its last character lowest. One of more than eight characters keeps the last eight, which no
// operator equals.
constexpr uint64_t PackKeyword(std::string_view text) {
    uint64_t key = 0;
    for (char c : text) key = key << 8 | static_cast<uint8_t>(c);
    return key;
}

// Operators by their packed text: a hash table that is filled when this is compiled.
class OperatorTable {
  public:
    constexpr OperatorTable() {
        using enum GOToken;
        constexpr std::string_view operators[] = {
            "Q",     "q",    "cm", "gs", "i",   "J",   "d",   "j",  "w",  "M",  "k",  "K",  "sc", "SC", "cs", "CS",
            "g",     "G",    "rg", "RG", "ri",  "scn", "SCN", "c",  "v",  "y",  "h",  "l",  "m",  "re", "s",  "b*",
            "b",     "n",    "f*", "f",  "S",   "B*",  "B",   "W*", "W",  "BT", "ET", "T*", "Tc", "Td", "TD", "Tf",
            "Tj",    "TJ",   "TL", "Tm", "Tr",  "Ts",  "Tw",  "Tz", "'",  "\"", "Do", "BI", "ID", "EI", "PS", "true",
            "false", "null", "MP", "DP", "BMC", "BDC", "EMC", "BX", "EX", "sh", "d0", "d1"};
        uint32_t token = static_cast<uint32_t>(Q);
        for (std::string_view text : operators) Add(text, static_cast<GOToken>(token++));
        Add("F", f);
    }

    GOToken Find(uint64_t key) const {
        for (uint32_t slot = GetSlot(key);; slot = (slot + 1) % kSize) {
            if (keys_[slot] == key) return tokens_[slot];
            if (keys_[slot] == 0) return GOToken::Unknown;
        }
    }

  private:
    static constexpr uint32_t kSize = 512;

    static constexpr uint32_t GetSlot(uint64_t key) { return static_cast<uint32_t>(key * 0x9E3779B97F4A7C15 >> 55); }
    constexpr void Add(std::string_view text, GOToken token) {
        const uint64_t key = PackKeyword(text);
        uint32_t slot = GetSlot(key);
        while (keys_[slot] != 0) slot = (slot + 1) % kSize;
        keys_[slot] = key;
        tokens_[slot] = token;
    }

    uint64_t keys_[kSize] = {};
    GOToken tokens_[kSize] = {};
};

constexpr OperatorTable kOperators;

constexpr double kPowersOfTen[] = {1, 1e1, 1e2, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9};

bool IsOctalDigit(uint8_t c) {
    return c >= '0' && c <= '7';
}

}  // namespace

GOToken GOSimpleContentLexer::NextToken() {
    BeginToken();
    for (;;) {
        const uint8_t c = *position_;
        if (kClasses[c] & kSpace) {
            if (position_ != end_) {
                ++position_;
            } else if (!NextBuffer()) {
                return GOToken::End;
            }
            continue;
        }
        if (kClasses[c] & kInNumber) return ReadNumber();
        switch (c) {
            case '%':
                SkipComment();
                continue;
            case '/':
                ++position_;
                return ReadName();
            case '(':
                ++position_;
                return ReadString();
            case '<':
            case '>':
                return ReadAngle();
            case '[':
                ++position_;
                return GOToken::ArrayStart;
            case ']':
                ++position_;
                return GOToken::ArrayEnd;
            case ')':
            case '{':
            case '}':
                ++position_;
                return GOToken::Unknown;
            default:
                return ReadKeyword();
        }
    }
}

void GOSimpleContentLexer::SkipComment() {
    while (!AtEnd()) {
        const uint8_t c = *position_++;
        if (c == '\n' || c == '\r') return;
    }
}

GOToken GOSimpleContentLexer::ReadNumber() {
    magnitude_ = 0;
    negative_ = *position_ == '-';
    if (negative_ || *position_ == '+') ++position_;
    while (kClasses[Peek()] & kDigit) magnitude_ = magnitude_ * 10 + (*position_++ - '0');

    const bool real = *position_ == '.';
    if (real) {
        ++position_;
        ReadFraction();
    }
    if (!EndsToken(Peek())) return SkipUnknown();
    if (real) return GOToken::Real;
    if (magnitude_ <= kLongestInteger) return GOToken::Integer;
    warnings_.set(kIntegerTooLarge);
    return GOToken::Real;
}

void GOSimpleContentLexer::ReadFraction() {
    uint32_t numerator = 0;
    int digits = 0;
    while (digits < 9 && kClasses[Peek()] & kDigit) {
        numerator = numerator * 10 + (*position_++ - '0');
        ++digits;
    }
    double fraction = numerator / kPowersOfTen[digits];
    for (double unit = 1e-10; digits == 9 && kClasses[Peek()] & kDigit; unit /= 10) {
        fraction += (*position_++ - '0') * unit;
    }
    magnitude_ += fraction;
}

GOToken GOSimpleContentLexer::ReadKeyword() {
    uint64_t key = 0;
    while (!EndsToken(Peek())) key = key << 8 | *position_++;
    return kOperators.Find(key);
}

// The rest of the characters that stand in the way of a token.
GOToken GOSimpleContentLexer::SkipUnknown() {
    while (!EndsToken(Peek())) ++position_;
    return GOToken::Unknown;
}

GOToken GOSimpleContentLexer::ReadAngle() {
    const uint8_t first = *position_++;
    if (Peek() == first) {
        ++position_;
        return first == '<' ? GOToken::DictStart : GOToken::DictEnd;
    }
    return first == '<' ? ReadHexString() : SkipUnknown();
}

GOToken GOSimpleContentLexer::ReadName() {
    name_.SetLength(0);
    for (;;) {
        const uint8_t* start = position_;
        while (kClasses[*position_] & kInName) ++position_;
        if (position_ != start) name_.AppendBytes(start, static_cast<int32_t>(position_ - start));
        if (Peek() == '#') {
            ++position_;
            ReadNameEscape();
        } else if (EndsToken(*position_)) {
            break;
        }
    }
    if (name_.GetLength() > kLongestName) warnings_.set(kNameTooLong);
    return GOToken::Name;
}

// An escape that isn't one stands for itself.
void GOSimpleContentLexer::ReadNameEscape() {
    const uint8_t first = Peek();
    const int high = GHexDigit(first);
    if (high < 0) return name_.AppendByte('#');
    ++position_;
    const int low = GHexDigit(Peek());
    if (low < 0) {
        name_.AppendByte('#');
        name_.AppendByte(first);
        return;
    }
    ++position_;
    name_.AppendByte(static_cast<uint8_t>(high << 4 | low));
}

GOToken GOSimpleContentLexer::ReadString() {
    hex_ = false;
    string_.SetLength(0);
    for (int32_t depth = 1; depth > 0;) {
        const uint8_t* start = position_;
        while (kClasses[*position_] & kInString) ++position_;
        if (position_ != start) string_.AppendBytes(start, static_cast<int32_t>(position_ - start));
        if (AtEnd()) {
            ReportUnterminatedString();
            warnings_.set(kUnterminatedString);
            break;
        }
        if (kClasses[*position_] & kInString) continue;
        const uint8_t c = *position_++;
        if (c == '\\') {
            ReadStringEscape();
        } else if (c == '\r') {
            if (Peek() == '\n') ++position_;
            string_.AppendByte('\n');
        } else {
            depth += c == '(' ? 1 : c == ')' ? -1 : 0;
            if (depth > 0) string_.AppendByte(c);
        }
    }
    if (string_.GetLength() > kLongestString) warnings_.set(kStringTooLong);
    return GOToken::String;
}

void GOSimpleContentLexer::ReadStringEscape() {
    if (AtEnd()) return;
    const uint8_t c = *position_++;
    if (IsOctalDigit(c)) {
        uint32_t value = c - '0';
        for (int digits = 1; digits < 3 && IsOctalDigit(Peek()); ++digits) value = value * 8 + (*position_++ - '0');
        return string_.AppendByte(static_cast<uint8_t>(value));
    }
    switch (c) {
        case 'n':
            return string_.AppendByte('\n');
        case 'r':
            return string_.AppendByte('\r');
        case 't':
            return string_.AppendByte('\t');
        case 'b':
            return string_.AppendByte('\b');
        case 'f':
            return string_.AppendByte('\f');
        case '(':
        case ')':
        case '\\':
            return string_.AppendByte(c);
        case '\r':
            if (Peek() == '\n') ++position_;
            return;
        case '\n':
        case 0:
            return;
        default:
            --position_;  // the backslash counts for nothing
    }
}

GOToken GOSimpleContentLexer::ReadHexString() {
    hex_ = true;
    string_.SetLength(0);
    int32_t high = -1;
    for (;;) {
        if (AtEnd()) {
            ReportUnterminatedString();
            break;
        }
        const uint8_t c = *position_++;
        if (c == '>') break;
        if (c == '\t' || c == '\n' || c == '\r' || c == ' ' || c == 0) continue;
        // What is no digit counts as one of four set bits.
        const uint8_t digit = static_cast<uint8_t>(GHexDigit(c));
        if (high < 0) {
            high = digit;
        } else {
            string_.AppendByte(static_cast<uint8_t>(high << 4 | digit));
            high = -1;
        }
    }
    if (high >= 0) string_.AppendByte(static_cast<uint8_t>(high << 4));
    return GOToken::String;
}

void GOSimpleContentLexer::ReportUnterminatedString() {
    GSignal<GString>::Get(GOSignalLexerMessage).Send(GGetString(kGOUnterminatedString));
}

void GOContentLexerRegisterMessages() {
    static constexpr GDefaultString messages[] = {{kGOUnterminatedString, "Unterminated string"}};
    GRegisterDefaultStrings(GString("enUS"), "WinAnsiEncoding", messages, 1);
}
