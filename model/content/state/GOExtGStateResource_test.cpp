#include "model/content/state/GOExtGStateResource.h"

#include <gtest/gtest.h>

#include "colour/spaces/functions/GOFunction.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/state/GOSoftMaskDict.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GTestDocument.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/values/GAName.h"

namespace {

// The graphics state after an extended one is applied that has these entries.
class Applied {
  public:
    explicit Applied(const std::string& entries)
        : document_("1 0 obj << /Type /Catalog /G << " + entries + " >> >> endobj\n" + R"(
6 0 obj << /S /Alpha /G 7 0 R >> endobj
7 0 obj << /Subtype /Form /BBox [0 0 1 1] /Length @ >> stream
0 0 1 1 re f
endstream endobj
trailer << /Root 1 0 R >>)") {
        state_.SetMatrix({2, 0, 0, 2, 0, 0});
        GetResource().ApplyTo(state_);
    }
    GOExtGStateResource& GetResource() {
        return *GOObjectFactory::Get()->GetExtGStateResource(document_->GetGADoc().GetCatalog().GetDict(GNameKey("G")));
    }
    const GOGraphicsState* operator->() const { return &state_; }

  private:
    GTestDocument document_;
    GOGraphicsState state_;
};

TEST(GOExtGStateResourceTest, SetsWhatTheDictionaryHas) {
    const Applied state(
        "/LW 3 /LC 3 /LJ 1 /ML 4 /FL 2 /D [[3 5] 2] /RI /Perceptual /SA true /SM 0.5 /ca 0.25 /CA 0.75 /AIS true "
        "/TK false /OPM 1 /HTP [5] /HT /Default /BM [/Foo /Multiply] /Font 7 /Type /ExtGState /Bad null /SMask 99 0 R");
    EXPECT_EQ(state->GetLineWidth(), 3);
    EXPECT_EQ(state->GetLineCap(), 0);
    EXPECT_EQ(state->GetLineJoin(), 1);
    EXPECT_EQ(state->GetMiterLimit(), 4);
    EXPECT_EQ(state->GetFlatness(), 2);
    EXPECT_TRUE(state->GetDashArray() == (GArray<double>{3, 5}));
    EXPECT_EQ(state->GetDashPhase(), 2);
    EXPECT_EQ(state->GetRenderingIntent(), "Perceptual");
    EXPECT_EQ(state->GetStrokeAdjustment(), 2);
    EXPECT_EQ(state->GetSmoothness(), 0.5);
    EXPECT_EQ(state->GetFillAlpha(), 0.25);
    EXPECT_EQ(state->GetStrokeAlpha(), 0.75);
    EXPECT_TRUE(state->GetAlphaIsShape());
    EXPECT_FALSE(state->GetTextKnockout());
    EXPECT_EQ(state->GetOverprintMode(), 1);
    int32_t x = 0, y = 1;
    state->GetHalftonePhase(x, y);
    EXPECT_EQ(x, 5);
    EXPECT_EQ(y, 0);
    EXPECT_TRUE(state->GetHalftone().IsNull());
    GArray<GBuffer> modes;
    state->GetBlendModes(modes);
    EXPECT_TRUE(modes == (GArray<GBuffer>{"Foo", "Multiply"}));
    EXPECT_EQ(state->GetSoftMask(), nullptr);
}

TEST(GOExtGStateResourceTest, OneEntryMayRuleOverAnother) {
    EXPECT_TRUE(Applied("/OP true")->GetFillOverprint());
    for (const char* entries : {"/OP true /op false", "/op false /OP true"}) {
        const Applied state(entries);
        EXPECT_TRUE(state->GetStrokeOverprint()) << entries;
        EXPECT_FALSE(state->GetFillOverprint()) << entries;
    }
    EXPECT_NE(Applied("/BG /Identity")->GetBlackGeneration(), nullptr);
    EXPECT_EQ(Applied("/BG /Identity /BG2 /Default")->GetBlackGeneration(), nullptr);
    GArray<GSharedObject<GOFunction>> functions;
    Applied("/TR /Identity")->GetTransferFunctions(functions);
    EXPECT_EQ(functions.GetCount(), 1);
}

TEST(GOExtGStateResourceTest, MasksKeepWhereTheyWereSet) {
    const Applied masked("/SMask 6 0 R");
    ASSERT_NE(masked->GetSoftMask(), nullptr);
    EXPECT_EQ(masked->GetSoftMaskMatrix(), (GMatrix{2, 0, 0, 2, 0, 0}));
    EXPECT_EQ(masked->GetSoftMaskGraphicsState().GetMatrix(), GMatrix());
    EXPECT_EQ(masked->GetSoftMask()->GetContent()->GetCount(), 1);
    EXPECT_TRUE(Applied("/SMask /None")->IsSoftMaskNone());
}

TEST(GOExtGStateResourceTest, RefusesWrongTypes) {
    try {
        Applied("/LW (3)");
        FAIL();
    } catch (const GOSimpleException& exception) {
        EXPECT_EQ(exception.GetCode(), 1113000);
    }
}

TEST(GOExtGStateResourceTest, WritesWhatItReads) {
    Applied state("/SA true /BG /Identity");
    GOExtGStateResource& resource = state.GetResource();
    const GADict dict = resource.GetPDFObject().ToDict();
    resource.SetStrokeAdjustment(1);
    EXPECT_FALSE(dict.Has(GNameKey("SA")));
    resource.SetBlendModes({"Compatible", "Normal"});
    EXPECT_EQ(dict.GetName(GNameKey("BM")).GetName(), "Normal");
    resource.SetBlackGeneration(nullptr);
    EXPECT_FALSE(dict.Has(GNameKey("BG")));
    EXPECT_EQ(dict.GetName(GNameKey("BG2")).GetName(), "Default");
}

}  // namespace
