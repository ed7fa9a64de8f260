#include "pdf/file/reading/GAXRefScanner.h"

namespace {

bool Separates(int c) {
    return c <= ' ' ? c == ' ' || (c >= '\b' && c <= '\r' && c != '\f') || c == 0 : c == '<';
}

// Digits followed by a space.
template <int32_t kDigits>
bool ReadNumber(const uint8_t*& at, int64_t& number) {
    number = 0;
    uint32_t wrong = 0;
    for (int32_t i = 0; i < kDigits; ++i) {
        const uint32_t digit = at[i] - uint32_t{'0'};
        wrong |= digit > 9;
        number = number * 10 + digit;
    }
    at += kDigits + 1;
    return !wrong && at[-1] == ' ';
}

}  // namespace

bool GAXRefScanner::TakeRegularEntry(Entry& entry) {
    constexpr int32_t kLongest = 22;  // with the line end before it
    if (input_.Peek(kLongest) == -1) return false;
    const uint8_t* at = input_.Begin();
    while (at < input_.Begin() + 3 && (*at == ' ' || *at == '\r' || *at == '\n')) ++at;
    int64_t generation;
    if (!ReadNumber<10>(at, entry.offset) || !ReadNumber<5>(at, generation)) return false;
    if ((*at != 'n' && *at != 'f') || !Separates(at[1])) return false;
    entry.inUse = *at == 'n';
    entry.generation = static_cast<uint16_t>(generation);
    input_.AdvanceTo(at + 1);
    return true;
}

GAXRefScanner::Word GAXRefScanner::Next() {
    length_ = 0;
    if (!SkipToWord()) return Word::End;
    int c = input_.Peek();
    const bool hasSign = c == '-' || c == '+';
    bool isInteger = true;
    uint64_t value = 0;
    for (bool first = true; c != -1 && !Separates(c); c = input_.Peek(), first = false) {
        if (length_ < static_cast<int32_t>(sizeof text_)) text_[length_++] = static_cast<char>(c);
        if (c >= '0' && c <= '9') {
            value = value * 10 + (c - '0');
        } else if (!first || !hasSign) {
            isInteger = false;
        }
        input_.Advance();
    }
    if (!isInteger) return Word::Other;
    integer_ = static_cast<int64_t>(text_[0] == '-' ? 0 - value : value);
    return Word::Integer;
}

bool GAXRefScanner::SkipToWord() {
    for (int c = input_.Peek(); c != -1; c = input_.Peek()) {
        if (c == '%') {
            while (c != -1 && c != '\r' && c != '\n') {
                input_.Advance();
                c = input_.Peek();
            }
        } else if (Separates(c)) {
            input_.Advance();
        } else {
            return true;
        }
    }
    return false;
}
