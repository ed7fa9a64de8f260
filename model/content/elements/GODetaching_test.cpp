#include <gtest/gtest.h>

#include "model/content/elements/GOContent.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GTestDocument.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

// Pages with different spaces named S. The first one paints contents without resources of their own, or such as lead
// to them, with its S. They need its default space too, for the device spaces that they may name.
std::string MakePages(const std::string& content) {
    const std::string stream = " /BBox [0 0 9 9] /Length @ >> stream\n", end = "\nendstream endobj\n";
    return R"(
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 9 9] >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /Contents 5 0 R /Resources <<
  /ColorSpace << /S [/CalGray << /WhitePoint [1 1 1] >>] /P [/Pattern /DeviceGray]
                 /DefaultRGB [/CalRGB << /WhitePoint [1 1 1] >>] >>
  /XObject << /Form 10 0 R /Outer 11 0 R /Self 12 0 R >> /Pattern << /Tile 13 0 R /Stencil 14 0 R >>
  /ExtGState << /Mask << /SMask << /S /Luminosity /G 10 0 R >> >> >> /Font << /Type3 15 0 R >> >> >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Resources << /ColorSpace << /S [/Lab << /WhitePoint [1 1 1] >>] >> >> >> endobj
5 0 obj << /Length @ >> stream
)" + content +
           end + "10 0 obj << /Subtype /Form /Group << /S /Transparency >>" + stream + "/S cs 0 0 9 9 re f" + end +
           "11 0 obj << /Subtype /Form /Resources << /XObject << /Form 10 0 R >> >>" + stream + "/Form Do" + end +
           "12 0 obj << /Subtype /Form" + stream + "/Self Do /S cs 0 0 9 9 re f" + end +
           "13 0 obj << /PatternType 1 /PaintType 1 /XStep 9 /YStep 9" + stream + "/S cs 0 0 9 9 re f" + end +
           "14 0 obj << /PatternType 1 /PaintType 2 /XStep 9 /YStep 9" + stream + "/Form Do" + end +
           "15 0 obj << /Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /Encoding << /Differences [97 /a] >> "
           "/CharProcs << /a 16 0 R >> >> endobj\n16 0 obj << /Length @ >> stream\n1 0 d0 /S cs 0 0 9 9 re f" +
           end + "trailer << /Root 1 0 R >>\n";
}

// The family of the space that S means in the first content below which has that and the default space among resources
// of its own.
std::string FindFamily(const GAObject& object, int32_t depth = 0) {
    if (depth > 9 || (object.GetType() != GAType::Dict && object.GetType() != GAType::Stream)) return "";
    const GADict dict = GAGetDictOf(object), spaces = GAFindDict(GAFindDict(dict, "Resources"), "ColorSpace");
    if (spaces.IsSet() && spaces.Has(GNameKey("S")) && spaces.Has(GNameKey("DefaultRGB"))) {
        return std::string(spaces.GetArray(GNameKey("S")).GetName(0).GetName().GetView());
    }
    std::string family;
    GADictIterator entries(dict);
    GNameKey key;
    for (GAObject value; family.empty() && entries.Next(key, value);) family = FindFamily(value, depth + 1);
    return family;
}

struct LeavingCase {
    const char *name, *content;
};

void PrintTo(const LeavingCase& test, std::ostream* out) {
    *out << test.name;
}

const LeavingCase kLeavingCases[] = {
    {"Form", "/Form Do"},
    {"FormInForm", "/Outer Do"},
    {"FormInItself", "/Self Do"},
    {"Pattern", "/Pattern cs /Tile scn 0 0 9 9 re f"},
    {"FormInUncoloredPattern", "/P CS 0 /Stencil SCN 0 0 9 9 re S"},
    {"SoftMask", "/Mask gs 0 0 9 9 re f"},
    {"Glyph", "BT /Type3 9 Tf (a) Tj ET"},
};

class GODetachingTest : public testing::TestWithParam<LeavingCase> {
  protected:
    static std::string Write(GOPage& page) {
        page.WriteBack(*page.GetContent());
        const GADict resources = page.GetPageDict().GetDict(GNameKey("Resources"));
        std::string family;
        for (const char* category : {"XObject", "Pattern", "ExtGState", "Font"}) {
            if (const GADict entries = GAFindDict(resources, category); family.empty() && entries.IsSet()) {
                family = FindFamily(entries);
            }
        }
        return family;
    }
};

TEST_P(GODetachingTest, TakesWhatItUsesToAnotherPage) {
    for (const bool isMoved : {false, true}) {
        GTestDocument document(MakePages(GetParam().content));
        const GSharedObject<GOPage> target = document->GetPage(1);
        {
            GOContent& content = *document->GetPage(0)->GetContent();
            GOCloneStrategyShallow sharing;
            target->GetContent()->Append(isMoved ? content.RemoveAt(0) : GOCloneOf(*content.GetAt(0), sharing));
            EXPECT_EQ(content.IsChanged(), isMoved);
        }
        EXPECT_EQ(Write(*target), "CalGray") << isMoved;
    }
}

TEST_P(GODetachingTest, TakesWhatItUsesToAnotherDocument) {
    GTestDocument target(GMakePageText(""));
    const GSharedObject<GOPage> page = target->GetPage(0);
    {
        GTestDocument source(MakePages(GetParam().content));
        GOCloneStrategyDeepRes deep(target->GetGADoc(), false);
        page->GetContent()->Append(GOCloneOf(*source->GetPage(0)->GetContent()->GetAt(0), deep));
    }
    EXPECT_EQ(Write(*page), "CalGray");
}

INSTANTIATE_TEST_SUITE_P(, GODetachingTest, testing::ValuesIn(kLeavingCases), testing::PrintToStringParamName());

}  // namespace
