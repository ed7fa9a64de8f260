#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GRefCount.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/text/GOTextImp.h"

class GOCloneStrategy;
class GOContentObject;
class GOFontResource;
class GOGraphicsState;
class GOTextState;
class GOVisitor;
class GString;

// What painted texts and clipping texts have in common: runs of bytes, the text state, and all that needs the glyphs.
// Positions of glyphs are never kept: whoever needs them walks the text with a GOTextIterator. The bounds and the
// number of glyphs are kept until something changes.
//
// The object that contains this part answers for the matrix and hears of changes.
class GOTextBase {
  public:
    virtual ~GOTextBase();

    // The transformation of the containing object, applied after the text's own.
    virtual const GMatrix& GetMatrix() const = 0;
    virtual void SetMatrix(const GMatrix& matrix) = 0;
    virtual GOContentObject* GetOwnerObject() = 0;
    const GOContentObject* GetOwnerObject() const { return const_cast<GOTextBase*>(this)->GetOwnerObject(); }
    GOContentObject* GetOwnerElement() { return GetOwnerObject(); }
    virtual bool IsSelected() const = 0;
    virtual void Changed() {}

    int32_t GetRunCount() const { return imp_->GetRunCount(); }
    const GBuffer& GetRun(int32_t index) const { return imp_->GetRun(index); }
    // The matrix of the first run is the text's. Later runs follow the one before, and theirs counts for nothing.
    void AppendRun(const GBuffer& bytes, const GMatrix& matrix);
    void SetRun(int32_t index, const GBuffer& bytes);
    // For writing in place; adds empty runs up to the index.
    GBuffer& GetRunRef(int32_t index);
    // Before the run at the index, in thousandths of the font size. What follows moves back by it, as with TJ.
    double GetAdjustment(int32_t index) const { return imp_->GetAdjustment(index); }
    void SetAdjustment(int32_t index, double adjustment);
    void AddAdjustment(double adjustment);
    // Adds one before the byte at the offset; splits the run where it must.
    void InsertAdjustment(int32_t run, int32_t offset, double adjustment);
    // Where the first glyph stands.
    const GMatrix& GetTextMatrix() const { return imp_->GetTextMatrix(); }
    void SetTextMatrix(const GMatrix& matrix);

    GOTextState* GetTextState() const;
    // May be null.
    GOFontResource* GetFont() const;
    double GetFontSize() const;
    double GetCharSpacing() const;
    double GetWordSpacing() const;
    double GetRelativeWordSpacing() const;
    double GetHorizontalScaling() const;
    double GetLeading() const;
    double GetTextRise() const;
    void SetFont(GOFontResource* font);
    void SetFontSize(double size);
    void SetCharSpacing(double spacing);
    void SetWordSpacing(double spacing);
    void SetHorizontalScaling(double scaling);
    void SetLeading(double leading);
    void SetTextRise(double rise);

    // As they appear in the content's space.
    double GetUserFontSize() const;
    double GetUserCapHeight() const;
    void SetUserFontSize(double size);

    bool IsVerticalComposite() const;
    int32_t GetGlyphCount() const;
    // Around all glyphs, along the text's own axes; all zero without glyphs.
    const GOQuadrilateral& GetQuadrilateral() const;
    virtual void GetBounds(GRect& bounds, int32_t space) const;
    // False without glyphs.
    bool GetBaseline(GPoint& start, GPoint& end) const;
    virtual bool IntersectsQuadrilateral(const GOQuadrilateral& area) const {
        return IntersectsQuadrilateralEx(area, false);
    }
    // The flag counts the inside of a clipping text's glyphs too.
    bool IntersectsQuadrilateralEx(const GOQuadrilateral& area, bool clip) const;

    // Why a font change was refused, or what it did.
    enum FontChange : int32_t {
        kFontChanged = 0,
        kMissingGlyphs = 1,
        kNotToUnicode = 2,
        kNotFromUnicode = 3,
        kWidthChanged = 4
    };
    bool ChangeFont(GOFontResource* font, int32_t& status) { return ChangeFontEx(font, false, false, status); }
    bool ChangeFontAllowMissing(GOFontResource* font, bool allowMissing, int32_t& status) {
        return ChangeFontEx(font, allowMissing, false, status);
    }
    bool ChangeFontEx(GOFontResource* font, bool allowMissing, bool strictWidth, int32_t& status);

    GBuffer GetAllBytes() const;
    // Leaves the text as it was when the bytes have no Unicode.
    void GetText(GString& text) const;
    // Whether the font's ToUnicode map disagrees with its character collection.
    bool CheckCompositeText() const;

    virtual void SetGraphicsState(const GOGraphicsState& state);
    virtual void GetGraphicsState(GOGraphicsState& state) const;
    void AcceptFont(GOVisitor& visitor);

  protected:
    GOTextBase();
    GOTextBase(const GOTextBase& other);
    GOTextBase(const GOTextBase& other, GOCloneStrategy& strategy);
    GOTextBase& operator=(const GOTextBase&) = delete;

    void ForgetBounds() { boundsKnown_ = false; }
    // Whether a glyph painted as the state says meets the area.
    bool HitsGlyph(const GOQuadrilateral& area, const GOGraphicsState& state) const;

  private:
    void ForgetGlyphs();
    GOQuadrilateral ComputeQuadrilateral() const;

    std::unique_ptr<GOTextImp> imp_;
    GSharedObject<GOTextState> text_;
    mutable GOQuadrilateral bounds_;
    mutable int32_t glyphCount_ = -1;
    mutable bool boundsKnown_ = false;
};
