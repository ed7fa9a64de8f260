#include "pdf/file/repair/GARawFileScanner.h"

#include <algorithm>

#include "foundation/GGuards.h"
#include "foundation/text/GHexText.h"
#include "pdf/file/storage/GAPDFFile.h"

GARawFileScanner::GARawFileScanner(GAPDFFile& file) : window_(file), position_(file.CheckHeader()) {}

GARawFileScanner::Event GARawFileScanner::Next() {
    for (;;) {
        start_ = position_;
        const int c = window_.At(position_);
        if (c == -1) return Event::EndOfFile;
        if (GIsDigit(c)) {
            if (TakeObjectHeader()) return Event::ObjectHeader;
        } else if (c == '/') {
            SkipName();
        } else if (c == 't' && window_.Take(position_, "trailer")) {
            return Event::Trailer;
        } else if (c == 'x' && TakeTableHeader()) {
            return Event::XRefTable;
        } else if (c != 's' || !window_.Take(position_, "startxref")) {
            ++position_;
        }
    }
}

void GARawFileScanner::SeekTo(int64_t position) {
    position_ = std::max(position_, position);
}

// Otherwise goes on behind the number, or at the next one, with which a header may begin.
bool GARawFileScanner::TakeObjectHeader() {
    number_ = TakeInteger();
    if (window_.At(position_) == '.') {
        ++position_;
        TakeInteger();
        return false;
    }
    if (!window_.SkipSpace(position_) || !IsAtDigit()) return false;
    const int64_t next = position_;
    generation_ = TakeInteger();
    if (window_.SkipSpace(position_) && window_.Take(position_, "obj")) return true;
    position_ = next;
    return false;
}

// A table begins with the first number and the count of its first subsection.
bool GARawFileScanner::TakeTableHeader() {
    const int64_t keyword = position_;
    if (window_.Take(position_, "xref")) {
        window_.SkipSpace(position_);
        if (IsAtDigit()) {
            TakeInteger();
            if (window_.SkipSpace(position_) && IsAtDigit()) return true;
        }
    }
    position_ = keyword;
    return false;
}

void GARawFileScanner::SkipName() {
    int c;
    do {
        c = window_.At(++position_) | 0x20;
    } while (c >= 'a' && c <= 'z');
}

int32_t GARawFileScanner::TakeInteger() {
    int64_t value = 0;
    for (; IsAtDigit(); ++position_) {
        value = std::min<int64_t>(value * 10 + (window_.At(position_) - '0'), INT32_MAX);
    }
    return GToInt32(value);
}

bool GARawFileScanner::IsAtDigit() {
    return GIsDigit(window_.At(position_));
}
