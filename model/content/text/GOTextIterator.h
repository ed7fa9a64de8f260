#pragma once

#include <cstdint>
#include <memory>

#include "fonts/access/programs/GFGlyph.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"

class GOFontResource;
class GOTextBase;

// One way of walking a text: by the kind of its font. This base serves a text without a usable font and has no glyphs.
//
// A glyph's outline goes through the font matrix, then the glyph matrix, then the matrix of the text's object. The
// glyph matrix is the pre-matrix (which only vertical writing sets), font size, scaling and rise, and the text matrix.
// The text matrix moves along with each glyph and adjustment.
//
// The text must not change during a walk.
class GOTextIteratorImp {
  public:
    explicit GOTextIteratorImp(const GOTextBase& text);
    virtual ~GOTextIteratorImp() = default;

    virtual bool Next() { return false; }
    // Null when the glyph has none. Lent until the next call.
    const GPathData* GetGlyphOutline();
    virtual void GetCharCode(GCharCode&) const {}
    // -1 when the font has no glyph for the code.
    int32_t GetGlyphID() const;
    // 0 the code has a glyph, 1 there is no font, 2 there is no glyph.
    int32_t GetGlyphStatus() const;
    // Whether the current run holds bytes that are no codes of the font.
    virtual bool HasDecodeError() const { return false; }
    // Of the current code in its run.
    virtual int32_t GetCodeOffset() const { return -1; }

    int32_t GetRunIndex() const { return run_; }
    double GetRunAdjustment() const { return adjustment_; }
    const GRect& GetGlyphBox() const { return box_; }
    double GetGlyphWidth() const { return width_; }
    const GMatrix& GetTextMatrix() const { return textMatrix_; }
    GMatrix GetGlyphMatrix() const;

  protected:
    // Enters the next run that has bytes; false when there is none.
    bool NextRun();
    // Called for each run that is entered, empty ones too: applies the adjustment before it.
    virtual void BeginRun() {}
    // Moves the text matrix in text space.
    void Advance(double tx, double ty);
    bool IsBeforeStart() const { return run_ < 0; }
    bool IsAtEnd() const { return run_ >= runCount_; }

    const GOTextBase& text_;
    GOFontResource* font_;
    int32_t run_ = -1;
    int32_t runCount_;
    GBuffer bytes_;          // the current run
    double adjustment_ = 0;  // at the start of the current run; 0 for its later glyphs
    double width_ = 0;
    GRect box_;
    GMatrix fontMatrix_;
    GMatrix textMatrix_;
    GMatrix preMatrix_;
    double widthUnit_;
    double fontSize_;
    double charSpacing_;
    double wordSpacing_;
    double scaling_;
    double rise_;

  private:
    GCharCode loadedCode_;  // the code whose glyph this is
    GFGlyph glyph_;
};

// Fonts with one byte for a code.
class GOSimpleTextIteratorImp : public GOTextIteratorImp {
  public:
    using GOTextIteratorImp::GOTextIteratorImp;

    bool Next() override;
    void GetCharCode(GCharCode& code) const override;
    int32_t GetCodeOffset() const override { return position_; }

  protected:
    void BeginRun() override;

  private:
    int32_t position_ = 0;
    uint8_t code_ = 0;
};

// A walk over the glyphs of a text:
//
//     for (GOTextIterator glyph(text); glyph.Next();) Use(glyph.GetGlyphOutline(), glyph.GetGlyphMatrix());
//
// After the last glyph the text matrix stands where the next text would start.
class GOTextIterator {
  public:
    explicit GOTextIterator(const GOTextBase& text);

    bool Next() { return imp_->Next(); }
    const GPathData* GetGlyphOutline() { return imp_->GetGlyphOutline(); }
    void GetCharCode(GCharCode& code) const { imp_->GetCharCode(code); }
    const GRect& GetGlyphBox() const { return imp_->GetGlyphBox(); }
    GMatrix GetGlyphMatrix() const { return imp_->GetGlyphMatrix(); }
    const GMatrix& GetTextMatrix() const { return imp_->GetTextMatrix(); }
    double GetGlyphWidth() const { return imp_->GetGlyphWidth(); }
    GOTextIteratorImp& GetImp() const { return *imp_; }

  private:
    std::unique_ptr<GOTextIteratorImp> imp_;
};
