#pragma once

#include <cstdint>

#include "pdf/file/reading/GAFileWindow.h"

// Walks through a whole file and trusts none of its offsets: it stops at everything that looks like the beginning of an
// object, a cross-reference table or a trailer.
//
// It knows no syntax beyond that, so whoever can read what it stopped at tells it where to go on. Keywords in names
// don't count; those in strings and stream data do, unless they are leapt over.
class GARawFileScanner {
  public:
    enum class Event { EndOfFile, ObjectHeader, XRefTable, Trailer };

    // Begins at the file's header.
    explicit GARawFileScanner(GAPDFFile& file);

    Event Next();
    // Of the last event: where it begins and where the text behind its keyword does, from the start of the file.
    int64_t GetStart() const { return start_; }
    int64_t GetPosition() const { return position_; }
    // Of the last object header. Numbers too large for an object end at the largest int32.
    int32_t GetNumber() const { return number_; }
    int32_t GetGeneration() const { return generation_; }

    // Never back behind the last event's keyword.
    void SeekTo(int64_t position);
    GAFileWindow& GetWindow() { return window_; }

  private:
    bool TakeObjectHeader();
    bool TakeTableHeader();
    void SkipName();
    int32_t TakeInteger();
    bool IsAtDigit();

    GAFileWindow window_;
    int64_t position_;
    int64_t start_ = 0;
    int32_t number_ = 0;
    int32_t generation_ = 0;
};
