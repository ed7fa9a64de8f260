#pragma once

#include <optional>

#include "fonts/formats/encodings/GFEncodingSimple.h"
#include "model/resources/fonts/GOCodeWidths.h"
#include "model/resources/fonts/GOFontResourceBase.h"
#include "model/resources/fonts/GOSimpleFontResource.h"

// Simple fonts that have a program: all but Type 3. What differs between their formats, the program itself knows.
class GOSimpleFontResourceImp : public GOFontResourceBase<GOSimpleFontResource> {
  public:
    GOSimpleFontResourceImp(const GADict& dict, GOFontKind kind) : GOFontResourceBase(dict), kind_(kind) {}
    GOSimpleFontResourceImp(const GOSimpleFontResourceImp& other, GOCloneStrategy& strategy)
        : GOFontResourceBase(other, strategy), kind_(other.kind_) {}

    GOFontType GetFontType() const override;
    GFEncoding* GetEncoding() override;
    void ResetFont() override;
    double GetMHeight() override;
    int32_t GetGlyphID(const GCharCode& code) override;
    bool FillGlyph(const GCharCode& code, GFGlyph& glyph) override;
    int32_t GetGlyphStatus(const GCharCode& code) override;
    bool LacksGlyphs(const GBuffer& codes) override;
    void GetCodeMetrics(uint8_t code, double& width, GRect& box) override;

  protected:
    GOLoadedFont FindFont() override;
    bool TellsCharacters() override { return GONamesItsCharacters(GetDict(), kind_); }
    bool Embed(const GOLoadedFont& loaded) override;

  private:
    struct Metrics {
        GOFontDescriptor descriptor;
        GOCodeWidths widths;
    };
    const Metrics& GetMetrics();

    const GOFontKind kind_;
    std::optional<Metrics> metrics_;
    GSharedObject<GFEncodingSimple> encoding_;  // made with the font
};

class GOType1FontResource : public GOSimpleFontResourceImp {
  public:
    explicit GOType1FontResource(const GADict& dict) : GOSimpleFontResourceImp(dict, GOFontKind::Type1) {}
    using GOSimpleFontResourceImp::GOSimpleFontResourceImp;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Type1FontResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
};

class GOTrueTypeFontResource : public GOSimpleFontResourceImp {
  public:
    explicit GOTrueTypeFontResource(const GADict& dict) : GOSimpleFontResourceImp(dict, GOFontKind::TrueType) {}
    using GOSimpleFontResourceImp::GOSimpleFontResourceImp;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::TrueTypeFontResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
};

// An instance of a multiple-master font. Its name ends in its place on each axis, as in "Name_400_600".
class GOMMFontResource : public GOSimpleFontResourceImp {
  public:
    explicit GOMMFontResource(const GADict& dict) : GOSimpleFontResourceImp(dict, GOFontKind::MultipleMaster) {}
    using GOSimpleFontResourceImp::GOSimpleFontResourceImp;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::MMFontResource); }
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;
};
