#include "model/content/text/GOTextIterator.h"

#include "foundation/geometry/GGeometry.h"
#include "model/content/text/GOCompositeTextIterator.h"
#include "model/content/text/GOTextBase.h"
#include "model/resources/fonts/GOSimpleFontResource.h"

GOTextIteratorImp::GOTextIteratorImp(const GOTextBase& text)
    : text_(text),
      font_(text.GetFont()),
      runCount_(text.GetRunCount()),
      textMatrix_(text.GetTextMatrix()),
      fontSize_(text.GetFontSize()),
      charSpacing_(text.GetCharSpacing()),
      wordSpacing_(text.GetWordSpacing()),
      scaling_(text.GetHorizontalScaling()),
      rise_(text.GetTextRise()) {
    if (font_) font_->GetFontMatrix(fontMatrix_);
    widthUnit_ = fontMatrix_.a + fontMatrix_.c;
}

int32_t GOTextIteratorImp::GetGlyphID() const {
    GCharCode code;
    GetCharCode(code);
    return font_ && !code.IsEmpty() ? font_->GetGlyphID(code) : -1;
}

int32_t GOTextIteratorImp::GetGlyphStatus() const {
    GCharCode code;
    GetCharCode(code);
    return font_ && !code.IsEmpty() ? font_->GetGlyphStatus(code) : 1;
}

GMatrix GOTextIteratorImp::GetGlyphMatrix() const {
    return preMatrix_ * GMatrix{fontSize_ * scaling_, 0, 0, fontSize_, 0, rise_} * textMatrix_;
}

bool GOTextIteratorImp::NextRun() {
    while (++run_ < runCount_) {
        bytes_ = text_.GetRun(run_);
        BeginRun();
        if (!bytes_.IsEmpty()) return true;
    }
    run_ = runCount_;
    BeginRun();  // none: but an adjustment may follow the last one
    return false;
}

void GOTextIteratorImp::Advance(double tx, double ty) {
    const GPoint move = textMatrix_.TransformVector({tx, ty});
    textMatrix_.e += move.x;
    textMatrix_.f += move.y;
}

void GOSimpleTextIteratorImp::BeginRun() {
    position_ = 0;
    adjustment_ = text_.GetAdjustment(run_);
    if (!GIsClose(adjustment_, 0)) Advance(-adjustment_ / 1000 * fontSize_ * scaling_, 0);
}

bool GOSimpleTextIteratorImp::Next() {
    if (IsAtEnd()) return false;
    if (IsBeforeStart()) {
        if (!NextRun()) return false;
    } else {
        // Every byte 32 gets the word spacing, whatever the font makes of it.
        Advance((width_ * fontSize_ + charSpacing_ + (code_ == ' ' ? wordSpacing_ : 0)) * scaling_, 0);
        adjustment_ = 0;
        if (++position_ == bytes_.GetLength() && !NextRun()) return false;
    }
    code_ = bytes_[position_];
    double width = 0;
    static_cast<GOSimpleFontResource*>(font_)->GetCodeMetrics(code_, width, box_);
    width_ = width * widthUnit_;
    return true;
}

const GPathData* GOTextIteratorImp::GetGlyphOutline() {
    GCharCode code;
    GetCharCode(code);
    if (code.IsEmpty()) return nullptr;
    if (!(code == loadedCode_)) {
        if (!font_->FillGlyph(code, glyph_)) glyph_ = GFGlyph();
        loadedCode_ = code;
    }
    return glyph_.IsValid() ? &glyph_.GetOutline() : nullptr;
}

void GOSimpleTextIteratorImp::GetCharCode(GCharCode& code) const {
    code = code_;
}

namespace {

std::unique_ptr<GOTextIteratorImp> MakeImp(const GOTextBase& text) {
    const GOFontResource* font = text.GetFont();
    if (font && font->IsKindOf(GOType::Type0FontResource)) return std::make_unique<GOCompositeTextIteratorImp>(text);
    if (font && font->IsKindOf(GOType::SimpleFontResource)) return std::make_unique<GOSimpleTextIteratorImp>(text);
    return std::make_unique<GOTextIteratorImp>(text);
}

}  // namespace

GOTextIterator::GOTextIterator(const GOTextBase& text) : imp_(MakeImp(text)) {}
