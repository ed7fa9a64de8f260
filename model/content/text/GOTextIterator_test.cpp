#include "model/content/text/GOTextIterator.h"

#include <gmock/gmock.h>

#include <vector>

#include "model/content/text/GOText.h"
#include "model/content/text/GTestFont.h"
#include "model/document/GOModel.h"

namespace {

using testing::DoubleNear;
using testing::ElementsAre;
using testing::Pointwise;

MATCHER(IsNear, "") {
    return testing::ExplainMatchResult(DoubleNear(std::get<1>(arg), 1e-9), std::get<0>(arg), result_listener);
}

class GOTextIteratorTest : public testing::Test {
  protected:
    GOTextIteratorTest() { GOInitialize(); }
    ~GOTextIteratorTest() override {
        text_.reset();
        GOTerminate();
    }

    GOText& Make(GOFontResource* font, std::initializer_list<GBuffer> runs) {
        text_ = std::make_unique<GOText>();
        text_->SetFont(font);
        text_->SetFontSize(10);
        for (const GBuffer& run : runs) text_->AppendRun(run, GMatrix());
        return *text_;
    }
    // The x, or y, of every glyph's origin, and at last of the place after them.
    static std::vector<double> GetPlaces(const GOText& text, double GMatrix::*coordinate = &GMatrix::e) {
        std::vector<double> places;
        GOTextIterator glyph(text);
        while (glyph.Next()) places.push_back(glyph.GetGlyphMatrix().*coordinate);
        places.push_back(glyph.GetTextMatrix().*coordinate);
        return places;
    }

    std::unique_ptr<GOText> text_;
};

TEST_F(GOTextIteratorTest, PlacesGlyphsOfSimpleFonts) {
    GOText& text = Make(new GTestSimpleFont, {"AB", "C"});
    text.SetAdjustment(1, -500);
    EXPECT_THAT(GetPlaces(text), Pointwise(IsNear(), {0.0, 6.0, 17.0, 23.0}));
    text.SetHorizontalScaling(0.5);
    EXPECT_THAT(GetPlaces(text), Pointwise(IsNear(), {0.0, 3.0, 8.5, 11.5}));
    // The one after the last run moves what follows the text.
    text.AddAdjustment(1000);
    EXPECT_THAT(GetPlaces(text), Pointwise(IsNear(), {0.0, 3.0, 8.5, 6.5}));
}

TEST_F(GOTextIteratorTest, SpacesAndRaises) {
    GOText& text = Make(new GTestSimpleFont, {"A B", "", "C"});
    text.SetCharSpacing(1);
    text.SetWordSpacing(2);
    text.SetTextRise(5);
    text.SetAdjustment(1, -1000);
    text.SetTextMatrix({2, 0, 0, 2, 0, 100});
    EXPECT_THAT(GetPlaces(text), Pointwise(IsNear(), {0.0, 14.0, 32.0, 66.0, 80.0}));
    EXPECT_THAT(GetPlaces(text, &GMatrix::f), Pointwise(IsNear(), {110.0, 110.0, 110.0, 110.0, 100.0}));
}

TEST_F(GOTextIteratorTest, ReadsLongCodesToTheLastByte) {
    GOText& text = Make(new GTestCompositeFont(false), {GBuffer("\0 \0B\0", 5), GBuffer("\0C", 2)});
    text.SetWordSpacing(100);
    EXPECT_THAT(GetPlaces(text), Pointwise(IsNear(), {0.0, 6.0, 12.0, 18.0, 24.0}));
    GOTextIterator glyph(text);
    std::vector<bool> errors;
    while (glyph.Next()) errors.push_back(glyph.GetImp().HasDecodeError());
    EXPECT_THAT(errors, ElementsAre(false, false, true, false));
}

TEST_F(GOTextIteratorTest, WritesDown) {
    GOText& text = Make(new GTestCompositeFont(true), {GBuffer("\0A\0B", 4)});
    text.SetHorizontalScaling(0.5);
    text.SetCharSpacing(1);
    text.AddAdjustment(1000);
    EXPECT_THAT(GetPlaces(text), Pointwise(IsNear(), {-1.5, -1.5, 0.0}));
    EXPECT_THAT(GetPlaces(text, &GMatrix::f), Pointwise(IsNear(), {-8.8, -17.8, -28.0}));
}

TEST_F(GOTextIteratorTest, HasNoGlyphsWithoutAFont) {
    GOText& text = Make(nullptr, {"A"});
    EXPECT_THAT(GetPlaces(text), ElementsAre(0.0));
    EXPECT_EQ(text.GetGlyphCount(), 0);
    GRect bounds;
    text.GetBounds(bounds, kContentSpace);
    EXPECT_EQ(bounds, GRect());
}

TEST_F(GOTextIteratorTest, BoundsFollowTheTextAndItsChanges) {
    GOText& text = Make(new GTestSimpleFont, {"AB", "C"});
    const auto corner = [&](int i) { return text.GetQuadrilateral()[i]; };
    text.SetTextMatrix({1, 0, 0, 1, 100, 200});
    EXPECT_NEAR(corner(2).x, 118, 1e-9);
    EXPECT_NEAR(corner(2).y, 207, 1e-9);
    text.SetTextMatrix({0, 1, -1, 0, 100, 200});
    EXPECT_NEAR(corner(2).x, 93, 1e-9);
    EXPECT_NEAR(corner(2).y, 218, 1e-9);
    text.GetRunRef(2) = "D";
    EXPECT_EQ(text.GetGlyphCount(), 4);
    EXPECT_NEAR(corner(2).y, 224, 1e-9);

    GRect filled, stroked;
    text.GetBounds(filled, kContentSpace);
    text.SetLineWidth(4);
    text.SetTextStroke(true);
    text.GetBounds(stroked, kContentSpace);
    EXPECT_EQ(stroked, (GRect{filled.x0 - 2, filled.y0 - 2, filled.x1 + 2, filled.y1 + 2}));
}

TEST_F(GOTextIteratorTest, InsertsAdjustmentsAnywhere) {
    GOText& text = Make(new GTestSimpleFont, {"ABCD"});
    text.InsertAdjustment(0, 2, -100);
    text.InsertAdjustment(0, 0, 7);
    text.InsertAdjustment(1, 2, 9);
    EXPECT_EQ(text.GetRun(0), "AB");
    EXPECT_EQ(text.GetRun(1), "CD");
    EXPECT_EQ(text.GetAdjustment(0), 7);
    EXPECT_EQ(text.GetAdjustment(1), -100);
    EXPECT_EQ(text.GetAdjustment(2), 9);
}

}  // namespace
