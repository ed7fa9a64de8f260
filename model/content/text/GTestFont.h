#pragma once

#include "fonts/formats/encodings/GFEncodingSimple.h"
#include "foundation/encodings/GCharCode.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "model/resources/fonts/GOSimpleFontResource.h"
#include "model/resources/fonts/GOType0FontResource.h"
#include "pdf/objects/values/GANull.h"

// Fonts for tests of text. Every glyph is 600 wide, unless told otherwise, and 700 high. The composite one has codes of
// two bytes, which are their own CIDs; written vertically, glyphs hang by (300, 880) and go down by 1000.
template <class Base>
class GTestFontBase : public Base {
  public:
    GSharedObject<GOResource> CreateCopy(GOCloneStrategy&) const override { return nullptr; }
    void Accept(GOVisitor&) override {}
    const GAObject& GetPDFObject() const override { return object_; }
    void SetPDFObject(const GAObject&) override {}
    GOResource* CreateFromPDFObject(const GAObject&) const override { return nullptr; }

    void LoadFont() override {}
    bool HasFont() override { return false; }
    GFFont& GetFont() override { throw GSimpleException(1114001); }
    GFEncoding* GetEncoding() override { return nullptr; }
    void GetName(GString&, bool) override {}
    void GetFontMatrix(GMatrix& matrix) override { matrix = {0.001, 0, 0, 0.001, 0, 0}; }
    double GetMHeight() override { return 700; }
    int32_t GetGlyphID(const GCharCode&) override { return -1; }
    bool FillGlyph(const GCharCode&, GFGlyph&) override { return false; }
    int32_t GetGlyphStatus(const GCharCode&) override { return 1; }
    bool LacksGlyphs(const GBuffer&) override { return false; }
    bool IsEmbedded() override { return false; }
    bool IsSubset() override { return false; }
    bool EmbedFont() override { return false; }
    void UnembedFont() override {}

  private:
    GANull object_;
};

class GTestSimpleFont : public GTestFontBase<GOSimpleFontResource> {
  public:
    // With the name of an encoding, texts in this font have characters.
    explicit GTestSimpleFont(const char* encoding = nullptr, double width = 600) : width_(width) {
        if (!encoding) return;
        encoding_ = GMakeShared<GFEncodingSimple>();
        encoding_->SetBaseEncoding(encoding);
    }

    GOFontType GetFontType() const override { return GOFontType::Type1; }
    GFEncoding* GetEncoding() override { return encoding_.Get(); }
    void GetCodeMetrics(uint8_t, double& width, GRect& box) override {
        width = width_;
        box = {0, 0, width_, 700};
    }

  private:
    GSharedObject<GFEncodingSimple> encoding_;
    const double width_;
};

class GTestCompositeFont : public GTestFontBase<GOType0FontResource> {
  public:
    explicit GTestCompositeFont(bool vertical) : vertical_(vertical) {}

    int32_t GetWritingMode() override { return vertical_ ? 1 : 0; }
    bool ReadCode(const GBuffer& bytes, int32_t position, GCharCode& code, int32_t& cid) override {
        const bool whole = position + 2 <= bytes.GetLength();
        code.Assign(bytes.GetData() + position, whole ? 2 : 1);
        cid = whole ? static_cast<int32_t>(code.GetValue()) : 0;
        return whole;
    }
    void GetCIDMetrics(int32_t, double& width, GRect& box) override {
        width = 600;
        box = {0, 0, 600, 700};
    }
    double GetVerticalDisplacement(int32_t) override { return -1000; }
    void GetPositionVector(int32_t, double& x, double& y) override {
        x = 300;
        y = 880;
    }

  private:
    const bool vertical_;
};
