#pragma once

#include <optional>

#include "fonts/formats/encodings/GFEncodingComposite.h"
#include "model/resources/fonts/GOCIDMetrics.h"
#include "model/resources/fonts/GOFontResourceBase.h"
#include "model/resources/fonts/GOType0FontResource.h"

class GOType0FontResourceImp : public GOFontResourceBase<GOType0FontResource> {
  public:
    GOType0FontResourceImp(const GADict& dict, GOFontKind kind) : GOFontResourceBase(dict), kind_(kind) {}
    GOType0FontResourceImp(const GOType0FontResourceImp& other, GOCloneStrategy& strategy)
        : GOFontResourceBase(other, strategy), kind_(other.kind_) {}

    GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const override;

    GFEncoding* GetEncoding() override;
    int32_t GetWritingMode() override { return GetComposite().GetWritingMode(); }
    void ResetFont() override;
    double GetMHeight() override;
    int32_t GetGlyphID(const GCharCode& code) override;
    bool FillGlyph(const GCharCode& code, GFGlyph& glyph) override;
    int32_t GetGlyphStatus(const GCharCode& code) override;
    bool LacksGlyphs(const GBuffer& codes) override;

    bool ReadCode(const GBuffer& bytes, int32_t position, GCharCode& code, int32_t& cid) override;
    void GetCIDMetrics(int32_t cid, double& width, GRect& box) override;
    double GetVerticalDisplacement(int32_t cid) override { return GetMetrics().cids.GetVerticalDisplacement(cid); }
    void GetPositionVector(int32_t cid, double& x, double& y) override {
        GetMetrics().cids.GetPositionVector(cid, x, y);
    }

  protected:
    GOLoadedFont FindFont() override;
    bool TellsCharacters() override { return GetComposite().TellsCharacters(); }
    bool Embed(const GOLoadedFont& loaded) override;

  private:
    struct Metrics {
        GOFontDescriptor descriptor;
        GOCIDMetrics cids;
    };

    GADict GetDescendant() const { return GOGetDescribedFont(GetDict()); }
    const Metrics& GetMetrics();
    // Without a font until that is loaded: texts are cut into codes before.
    GFEncodingComposite& GetComposite();
    void SetGlyphMap(const GOLoadedFont& loaded);

    const GOFontKind kind_;
    std::optional<Metrics> metrics_;
    GSharedObject<GFEncodingComposite> encoding_;
};
