#include "model/content/text/GOCompositeTextIterator.h"

#include <algorithm>

#include "foundation/geometry/GGeometry.h"
#include "model/content/text/GOTextBase.h"
#include "model/resources/fonts/GOType0FontResource.h"

GOCompositeTextIteratorImp::GOCompositeTextIteratorImp(const GOTextBase& text)
    : GOTextIteratorImp(text), vertical_(font_->GetWritingMode() == 1) {}

GOType0FontResource& GOCompositeTextIteratorImp::GetFont() const {
    return static_cast<GOType0FontResource&>(*font_);
}

void GOCompositeTextIteratorImp::BeginRun() {
    position_ = 0;
    decodeError_ = false;
    adjustment_ = text_.GetAdjustment(run_);
    if (GIsClose(adjustment_, 0)) return;
    const double move = -adjustment_ / 1000 * fontSize_;
    vertical_ ? Advance(0, move) : Advance(move * scaling_, 0);
}

bool GOCompositeTextIteratorImp::Next() {
    if (IsAtEnd()) return false;
    if (IsBeforeStart()) {
        if (!NextRun()) return false;
    } else {
        MovePastGlyph();
        adjustment_ = 0;
        position_ += std::max(code_.GetLength(), 1);
        if (position_ >= bytes_.GetLength() && !NextRun()) return false;
    }
    if (!GetFont().ReadCode(bytes_, position_, code_, cid_)) decodeError_ = true;
    LoadMetrics();
    return true;
}

void GOCompositeTextIteratorImp::MovePastGlyph() {
    const bool isSpace = code_.GetLength() == 1 && code_.GetValue() == ' ';
    const double spacing = charSpacing_ + (isSpace ? wordSpacing_ : 0);
    if (vertical_) {
        Advance(0, displacement_ * fontSize_ + spacing);
    } else {
        Advance((width_ * fontSize_ + spacing) * scaling_, 0);
    }
}

void GOCompositeTextIteratorImp::LoadMetrics() {
    double width = 0;
    GetFont().GetCIDMetrics(cid_, width, box_);
    width_ = width * widthUnit_;
    if (!vertical_) return;
    displacement_ = GetFont().GetVerticalDisplacement(cid_) * widthUnit_;
    double x = 0, y = 0;
    GetFont().GetPositionVector(cid_, x, y);
    preMatrix_ = {1, 0, 0, 1, -x / 1000, -y / 1000};
}
