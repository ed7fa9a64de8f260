#include "pdf/file/GAXRefScanner.h"

namespace {

bool Separates(int c) {
    return c <= ' ' ? c == ' ' || (c >= '\b' && c <= '\r' && c != '\f') || c == 0 : c == '<';
}

}  // namespace

GAXRefScanner::Word GAXRefScanner::Next() {
    _length = 0;
    if (!SkipToWord()) return Word::End;
    int c = _input.Peek();
    const bool hasSign = c == '-' || c == '+';
    bool isInteger = true;
    uint64_t value = 0;
    for (bool first = true; c != -1 && !Separates(c); c = _input.Peek(), first = false) {
        if (_length < static_cast<int32_t>(sizeof _text)) _text[_length++] = static_cast<char>(c);
        if (c >= '0' && c <= '9') {
            value = value * 10 + (c - '0');
        } else if (!first || !hasSign) {
            isInteger = false;
        }
        _input.Advance();
    }
    if (!isInteger) return Word::Other;
    _integer = static_cast<int64_t>(_text[0] == '-' ? 0 - value : value);
    return Word::Integer;
}

bool GAXRefScanner::SkipToWord() {
    for (int c = _input.Peek(); c != -1; c = _input.Peek()) {
        if (c == '%') {
            while (c != -1 && c != '\r' && c != '\n') {
                _input.Advance();
                c = _input.Peek();
            }
        } else if (Separates(c)) {
            _input.Advance();
        } else {
            return true;
        }
    }
    return false;
}
