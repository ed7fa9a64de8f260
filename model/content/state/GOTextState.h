#pragma once

#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"

class GOCloneStrategy;
class GOFontResource;

// The text parameters of a graphics state. The way text is painted is part of the line state.
class GOTextState : public GRefCount, public GFastAllocatable {
  public:
    GOTextState();
    GOTextState(const GOTextState& other, GOCloneStrategy& strategy);
    ~GOTextState() override;

    GSharedObject<GOTextState> Clone(GOCloneStrategy& strategy) const;

    // May be null.
    GOFontResource* GetFont() const;
    double GetFontSize() const { return fontSize_; }
    double GetCharSpacing() const { return charSpacing_; }
    double GetWordSpacing() const { return wordSpacing_; }
    // A fraction: 1 for the natural width.
    double GetHorizontalScaling() const { return horizontalScaling_; }
    double GetLeading() const { return leading_; }
    double GetTextRise() const { return textRise_; }

    void SetFont(GOFontResource* font);
    void SetFontSize(double size) { fontSize_ = size; }
    void SetCharSpacing(double spacing) { charSpacing_ = spacing; }
    void SetWordSpacing(double spacing) { wordSpacing_ = spacing; }
    void SetHorizontalScaling(double scaling) { horizontalScaling_ = scaling; }
    void SetLeading(double leading) { leading_ = leading; }
    void SetTextRise(double rise) { textRise_ = rise; }

  private:
    GSharedObject<GOFontResource> font_;
    double fontSize_ = 0;
    double charSpacing_ = 0;
    double wordSpacing_ = 0;
    double horizontalScaling_ = 1;
    double leading_ = 0;
    double textRise_ = 0;
};
