#pragma once

#include <cstdint>
#include <string_view>

#include "pdf/file/reading/GAInputWindow.h"

// Cuts a classic cross-reference table into words. Tables are read as words, not as lines of 20 bytes: files hold every
// kind of spacing and line end. White space here includes backspace and vertical tab, but no form feed; "<" separates
// too, so that "trailer<<" ends the table. A word that begins with "%" starts a comment.
class GAXRefScanner {
  public:
    enum class Word { End, Integer, Other };

    explicit GAXRefScanner(GInStream& input) : input_(input) {}

    Word Next();
    struct Entry {
        int64_t offset;
        uint16_t generation;
        bool inUse;
    };
    // Takes an entry that is written as it should be, with ten and five digits. Nearly all are, and there may be a
    // million of them. Otherwise false, and the entry is there to be read word by word.
    bool TakeRegularEntry(Entry& entry);
    int64_t GetInteger() const { return integer_; }
    // The last word, without what lies beyond its first bytes.
    std::string_view GetText() const { return {text_, static_cast<size_t>(length_)}; }
    // The number of bytes up to the end of the last word.
    int64_t GetPosition() const { return input_.GetPosition(); }

  private:
    bool SkipToWord();

    GAInputWindow input_;
    int64_t integer_ = 0;
    char text_[16];
    int32_t length_ = 0;
};
