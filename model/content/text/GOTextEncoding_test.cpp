#include <gtest/gtest.h>

#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/text/GString.h"
#include "model/content/text/GOText.h"
#include "model/content/text/GTestFont.h"
#include "model/document/GOModel.h"

namespace {

class GOTextEncodingTest : public testing::Test {
  protected:
    GOTextEncodingTest() {
        GOInitialize();
        text_ = std::make_unique<GOText>();
        text_->SetFont(new GTestSimpleFont("MacRomanEncoding"));
        text_->SetFontSize(10);
        text_->AppendRun("caf", GMatrix());
        text_->AppendRun("\x8E", GMatrix());
    }
    ~GOTextEncodingTest() override {
        text_.reset();
        GOTerminate();
    }

    std::unique_ptr<GOText> text_;
};

TEST_F(GOTextEncodingTest, IsTextInTheEncodingOfItsFont) {
    GString text;
    text_->GetText(text);
    EXPECT_EQ(text, GString("caf\xE9", GWinAnsiEncoding::GetGlobal(), false));
    text_->SetFont(new GTestSimpleFont);
    text_->GetText(text);
    EXPECT_EQ(text, GString("caf\xE9", GWinAnsiEncoding::GetGlobal(), false));
}

TEST_F(GOTextEncodingTest, ChangesFontsWhereTheyHaveItsCharacters) {
    int32_t status = -1;
    EXPECT_TRUE(text_->ChangeFont(new GTestSimpleFont("WinAnsiEncoding"), status));
    EXPECT_EQ(status, GOText::kFontChanged);
    EXPECT_EQ(text_->GetAllBytes(), "caf\xE9");

    const GSharedObject<GOFontResource> font(text_->GetFont());
    const GSharedObject<GOFontResource> wide(new GTestSimpleFont("MacRomanEncoding", 1200));
    EXPECT_FALSE(text_->ChangeFontEx(wide.Get(), false, true, status));
    EXPECT_EQ(status, GOText::kWidthChanged);
    EXPECT_EQ(text_->GetFont(), font.Get());
    EXPECT_EQ(text_->GetAllBytes(), "caf\xE9");
    EXPECT_TRUE(text_->ChangeFontEx(wide.Get(), false, false, status));
    EXPECT_EQ(status, GOText::kWidthChanged);
    EXPECT_EQ(text_->GetAllBytes(), "caf\x8E");

    struct {
        const char* run;
        int32_t status;
    } obstacles[] = {{"\xDE", GOText::kNotFromUnicode}, {"\xAD", GOText::kNotToUnicode}};  // "fi", and no character
    for (const auto& obstacle : obstacles) {
        text_->SetRun(1, obstacle.run);
        EXPECT_FALSE(text_->ChangeFont(font.Get(), status));
        EXPECT_EQ(status, obstacle.status);
        EXPECT_EQ(text_->GetFont(), wide.Get());
    }
}

}  // namespace
