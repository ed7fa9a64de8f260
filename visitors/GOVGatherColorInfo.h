#pragma once

#include "foundation/GGuards.h"
#include "visitors/GOVisitorBase.h"

class GOColorInfoReport;
class GOType3GlyphContent;

// Tells a report every colour space that a page paints with: in its content, in forms, patterns and glyphs, and in
// images and shadings. Soft masks and annotations aren't looked at, since neither adds ink of its own.
class GOVGatherColorInfo : public GOVisitorBase {
  public:
    // The report outlives the visitor.
    explicit GOVGatherColorInfo(GOColorInfoReport& report);

    void VisitColorSpace(GOColorSpaceResource& space) override;
    void VisitText(GOText& text) override;

  private:
    void VisitGlyph(GOType3GlyphContent& glyph);

    GOColorInfoReport& report_;
    GVisitedSet<const GOType3GlyphContent*> glyphs_;
    int32_t glyphDepth_ = 0;
};
