#pragma once

#include <memory>
#include <optional>
#include <utility>

#include "fonts/access/programs/GFGlyph.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/text/GString.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/resources/fonts/GOFontEmbedding.h"
#include "model/resources/fonts/GOFontLoader.h"
#include "model/resources/fonts/GOFontNames.h"
#include "model/resources/fonts/GOFontResource.h"
#include "model/resources/fonts/GOFontResourceContext.h"
#include "visitors/GOVisitGuard.h"

// What the kinds of fonts have in common that stand in a PDF: the dictionary, and the font that is loaded when somebody
// asks for it.
template <class Base>
class GOFontResourceBase : public Base {
  public:
    explicit GOFontResourceBase(const GADict& dict) : dict_(dict) {}
    GOFontResourceBase(const GOFontResourceBase& other, GOCloneStrategy& strategy) : Base(other), dict_(other.dict_) {
        strategy.ClonePDFObject(dict_);
    }

    void Accept(GOVisitor& visitor) override {
        GOGuardVisit(visitor, [&] { visitor.VisitFontResource(*this); });
    }
    const GAObject& GetPDFObject() const override { return dict_; }
    void SetPDFObject(const GAObject& object) override {
        dict_ = object.ToDict();
        this->ResetFont();
    }
    GOResource* CreateFromPDFObject(const GAObject& object) const override {
        return GOObjectFactory::Get()->GetFontResource(object.ToDict());
    }

    void LoadFont() override { Load(); }
    bool HasFont() override { return !Load().font.IsEmpty(); }
    GFFont& GetFont() override {
        if (!HasFont()) {
            const GOPushFontResourceContext context(*this);
            throw GOSimpleException(kGONoFont);
        }
        return loaded_->font;
    }
    void ResetFont() override { loaded_.reset(); }
    void GetName(GString& name, bool withoutSubsetTag) override {
        name = GOGetFontNameText(GetDict(), withoutSubsetTag);
    }
    void GetFontMatrix(GMatrix& matrix) override { matrix = {0.001, 0, 0, 0.001, 0, 0}; }

    bool IsEmbedded() override { return GOHasFontProgram(GetDict()); }
    bool IsSubset() override {
        const GOPushFontResourceContext context(*this);
        const GADict described = GOGetDescribedFont(GetDict());
        return !(GOGetFontName(described, true) == GOGetFontName(described, false));
    }
    bool EmbedFont() override {
        const GOPushFontResourceContext context(*this);
        if (IsEmbedded()) return true;
        if (!HasFont() || !Embed(Load())) return false;
        this->ResetFont();
        return true;
    }
    void UnembedFont() override {
        const GOPushFontResourceContext context(*this);
        if (this->GetFontType() == GOFontType::Type3) throw GOSimpleException(kGOFontNotUnembedded);
        if (!IsEmbedded()) return;
        if (!TellsCharacters()) throw GOSimpleException(kGOFontNotUnembedded);
        GORemoveFontProgram(GetDict());
        this->ResetFont();
    }

  protected:
    // Finds the font and prepares it for drawing.
    virtual GOLoadedFont FindFont() = 0;
    // Whether the text outlasts the program: it must stand elsewhere which letter each code is, and where viewers look
    // for that when they choose the glyphs of another font. A CMap to Unicode only tells them what to copy.
    virtual bool TellsCharacters() { return true; }
    // Writes that font into the dictionary; false when it may not.
    virtual bool Embed(const GOLoadedFont&) { return false; }

    // Whether the PDF has no room for a glyph that needs some, or for a blank without a glyph.
    bool LacksWidth(const GCharCode& code, double width) {
        GFGlyph glyph;
        return width == 0 &&
               (this->GetGlyphID(code) < 0 || (this->FillGlyph(code, glyph) && glyph.GetAdvanceWidth() > 0));
    }

    GADict GetDict() const { return dict_.ToDict(); }
    const GOLoadedFont& Load() {
        if (!loaded_) {
            const GOPushFontResourceContext context(*this);
            loaded_.emplace();  // a font that fails isn't tried again
            *loaded_ = FindFont();
        }
        GOObjectFactory::Get()->TouchFontResource(*this);
        return *loaded_;
    }

  private:
    GAObject dict_;
    std::optional<GOLoadedFont> loaded_;
};
