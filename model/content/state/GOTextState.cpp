#include "model/content/state/GOTextState.h"

#include "model/document/GOCloneStrategy.h"
#include "model/resources/fonts/GOFontResource.h"

GOTextState::GOTextState() = default;
GOTextState::~GOTextState() = default;

GOTextState::GOTextState(const GOTextState& other, GOCloneStrategy& strategy)
    : GRefCount(),
      GFastAllocatable(),
      fontSize_(other.fontSize_),
      charSpacing_(other.charSpacing_),
      wordSpacing_(other.wordSpacing_),
      horizontalScaling_(other.horizontalScaling_),
      leading_(other.leading_),
      textRise_(other.textRise_) {
    GSharedObject<GOResource> font = strategy.CloneResource(other.font_.Get());
    font_ = static_cast<GOFontResource*>(font.Get());
}

GSharedObject<GOTextState> GOTextState::Clone(GOCloneStrategy& strategy) const {
    return GSharedObject<GOTextState>(new GOTextState(*this, strategy));
}

GOFontResource* GOTextState::GetFont() const {
    return font_.Get();
}

void GOTextState::SetFont(GOFontResource* font) {
    font_ = font;
}
