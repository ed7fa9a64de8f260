#pragma once

#include "model/resources/fonts/GOFontResource.h"

// Fonts with codes of one or more bytes, which a CMap turns into the numbers (CIDs) under which the font has its glyphs
// and metrics.
class GOType0FontResource : public GOFontResource {
  public:
    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Type0FontResource); }
    GOFontType GetFontType() const final { return GOFontType::Type0; }

    // The code that begins at a position within the bytes, and its CID. False for bytes that are no code: then as many
    // of them as the shortest code has, and 0.
    virtual bool ReadCode(const GBuffer& bytes, int32_t position, GCharCode& code, int32_t& cid) = 0;

    // All in glyph space, without loading an outline.
    virtual void GetCIDMetrics(int32_t cid, double& width, GRect& box) = 0;
    virtual double GetVerticalDisplacement(int32_t cid) = 0;
    virtual void GetPositionVector(int32_t cid, double& x, double& y) = 0;
};
