#include "visitors/GOVGatherColorInfo.h"

#include "colour/spaces/GOColorInfoReport.h"
#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/GLimits.h"
#include "model/content/text/GOText.h"
#include "model/resources/fonts/GOType3FontResource.h"

GOVGatherColorInfo::GOVGatherColorInfo(GOColorInfoReport& report) : report_(report) {
    GOTypeMask& wanted = GetProcessingStrategy().EditWantedClasses();
    for (GOType type : {GOType::PageContent, GOType::FormContent, GOType::Type3GlyphContent,
                        GOType::TilingPatternContent, GOType::FontResource, GOType::ColorSpaces}) {
        wanted |= type;
    }
}

void GOVGatherColorInfo::VisitColorSpace(GOColorSpaceResource& space) {
    report_.AddSpace(space);
}

// A font doesn't know which of its glyphs are shown, so its visit enters none.
void GOVGatherColorInfo::VisitText(GOText& text) {
    GOVisitorBase::VisitText(text);
    if (!text.GetFont() || !text.GetFont()->IsKindOf(GOType::Type3FontResource)) return;
    if (!text.IsTextFilled() && !text.IsTextStroked()) return;
    auto& font = static_cast<GOType3FontResource&>(*text.GetFont());
    for (int32_t run = 0; run < text.GetRunCount(); ++run) {
        for (const char code : text.GetRun(run).GetView()) {
            GOType3GlyphContent* glyph = font.GetGlyphContent(static_cast<uint8_t>(code));
            if (glyph && glyph->IsColored()) VisitGlyph(*glyph);
        }
    }
}

void GOVGatherColorInfo::VisitGlyph(GOType3GlyphContent& glyph) {
    const GDepthGuard guard(glyphDepth_, kMaxNestedForms);
    if (!guard || !glyphs_.Add(&glyph) || !glyph.HasOwnColors()) return;
    const GOType3GlyphUse use(glyph);
    glyph.Accept(*this);
}
