#pragma once

#include <cstdint>

#include "foundation/text/GString.h"

class GADict;
class GADoc;

enum class GOPageLabelStyle : int32_t { None, Decimal, UpperRoman, LowerRoman, UpperLetters, LowerLetters };

// What stands on a page in place of its number: a prefix, and a number in some style. Pages that follow go on counting.
class GOPageLabel {
  public:
    GOPageLabel() = default;
    GOPageLabel(GOPageLabelStyle style, const GString& prefix, int32_t start)
        : style_(style), prefix_(prefix), start_(start) {}

    int32_t GetStart() const { return start_; }
    void SetStart(int32_t start) { start_ = start; }

    bool operator==(const GOPageLabel& other) const = default;
    // Whether this is what the page after one with the previous label gets by itself.
    bool Continues(const GOPageLabel& previous) const;

    // A new indirect dictionary.
    GADict ToDict(const GADoc& doc) const;
    // The label of the page so many after the first. Entries of the wrong type count as absent.
    void FromDict(const GADict& dict, int32_t pageOffset);

  private:
    GOPageLabelStyle style_ = GOPageLabelStyle::None;
    GString prefix_;
    int32_t start_ = 1;
};
