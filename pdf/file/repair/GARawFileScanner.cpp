#include "pdf/file/repair/GARawFileScanner.h"

#include <algorithm>

#include "foundation/GGuards.h"
#include "foundation/text/GHexText.h"
#include "pdf/file/storage/GAPDFFile.h"

GARawFileScanner::GARawFileScanner(GAPDFFile& file) : _window(file), _position(file.CheckHeader()) {}

GARawFileScanner::Event GARawFileScanner::Next() {
    for (;;) {
        _start = _position;
        const int c = _window.At(_position);
        if (c == -1) return Event::EndOfFile;
        if (GIsDigit(c)) {
            if (TakeObjectHeader()) return Event::ObjectHeader;
        } else if (c == '/') {
            SkipName();
        } else if (c == 't' && _window.Take(_position, "trailer")) {
            return Event::Trailer;
        } else if (c == 'x' && TakeTableHeader()) {
            return Event::XRefTable;
        } else if (c != 's' || !_window.Take(_position, "startxref")) {
            ++_position;
        }
    }
}

void GARawFileScanner::SeekTo(int64_t position) {
    _position = std::max(_position, position);
}

// Otherwise goes on behind the number, or at the next one, with which a header may begin.
bool GARawFileScanner::TakeObjectHeader() {
    _number = TakeInteger();
    if (_window.At(_position) == '.') {
        ++_position;
        TakeInteger();
        return false;
    }
    if (!_window.SkipSpace(_position) || !IsAtDigit()) return false;
    const int64_t next = _position;
    _generation = TakeInteger();
    if (_window.SkipSpace(_position) && _window.Take(_position, "obj")) return true;
    _position = next;
    return false;
}

// A table begins with the first number and the count of its first subsection.
bool GARawFileScanner::TakeTableHeader() {
    const int64_t keyword = _position;
    if (_window.Take(_position, "xref")) {
        _window.SkipSpace(_position);
        if (IsAtDigit()) {
            TakeInteger();
            if (_window.SkipSpace(_position) && IsAtDigit()) return true;
        }
    }
    _position = keyword;
    return false;
}

void GARawFileScanner::SkipName() {
    int c;
    do {
        c = _window.At(++_position) | 0x20;
    } while (c >= 'a' && c <= 'z');
}

int32_t GARawFileScanner::TakeInteger() {
    int64_t value = 0;
    for (; IsAtDigit(); ++_position) {
        value = std::min<int64_t>(value * 10 + (_window.At(_position) - '0'), INT32_MAX);
    }
    return GToInt32(value);
}

bool GARawFileScanner::IsAtDigit() {
    return GIsDigit(_window.At(_position));
}
