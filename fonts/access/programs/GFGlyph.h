#pragma once

#include "foundation/geometry/GPathData.h"
#include "foundation/memory/GRefCount.h"

struct FT_FaceRec_;

// The outline and the metrics of one glyph, in a space where 1000 units make the font size. A new one is empty.
class GFGlyphImp : public GRefCount, public GFastAllocatable {
  public:
    GFGlyphImp() = default;
    // The glyph that was loaded last; sized tells whether in pixels or in font units. scale leads from font units to
    // glyph space. Outlines that lead astray become empty.
    GFGlyphImp(FT_FaceRec_* face, bool sized, double scale);

    GPathData outline;
    GRect box;
    double advanceWidth = 0;
    double verticalAdvance = 0;
    GPoint verticalOrigin;
};

// A counted handle of a glyph; may be empty.
class GFGlyph {
  public:
    GFGlyph() = default;
    explicit GFGlyph(GFGlyphImp* imp) : imp_(imp) {}

    bool IsValid() const { return static_cast<bool>(imp_); }
    bool IsSame(const GFGlyph& other) const { return imp_ == other.imp_; }

    // These throw 700010 when the handle is empty.
    const GPathData& GetOutline() const { return GetImp().outline; }
    const GRect& GetBBox() const { return GetImp().box; }
    double GetAdvanceWidth() const { return GetImp().advanceWidth; }

  private:
    const GFGlyphImp& GetImp() const;

    GSharedObject<GFGlyphImp> imp_;
};
