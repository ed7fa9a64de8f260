#include "fonts/access/programs/GFFontMMType1.h"

#include <gtest/gtest.h>

#include "fonts/access/GFTestType1Fonts.h"

namespace {

double GetStem(const GFFont& instance) {
    return instance.GetGlyph(1).GetBBox().x1;
}

}  // namespace

TEST(GFFontMMType1, BlendsItsInstances) {
    const GFFontMMType1 font(GFTestType1Font::MultipleMaster().Parse());
    EXPECT_EQ(font.GetAxisNames(), std::vector<std::string>{"Weight"});
    EXPECT_EQ(GetStem(font.CreateInstance({})), 300);
    EXPECT_EQ(GetStem(font.CreateInstance({{"Weight", 300}})), 300);
    EXPECT_EQ(GetStem(font.CreateInstance({{"Weight", 500}, {"Width", 1}})), 500);
    EXPECT_EQ(GetStem(font.CreateInstance({{"Weight", 5000}})), 900);
}

TEST(GFFontMMType1, LeavesANamelessAxisAtItsDefault) {
    const GFFontMMType1 font(GFTestType1Font::MultipleMaster("").Parse());
    EXPECT_EQ(font.GetAxisNames(), std::vector<std::string>{""});
    EXPECT_EQ(GetStem(font.CreateInstance({{"", 700}})), 300);
}
