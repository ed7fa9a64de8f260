#include "colour/spaces/GOColorSpaceResource.h"

#include <gtest/gtest.h>

#include "colour/spaces/GOColorSpaceHelpers.h"
#include "colour/spaces/GODeviceNSpace.h"
#include "colour/spaces/GOICCSpace.h"
#include "colour/spaces/GOIndexedSpace.h"
#include "colour/spaces/GTestColors.h"
#include "colour/spaces/patterns/GOShadingColorSpace.h"
#include "colour/spaces/patterns/GOShadingImp.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "colour/spaces/patterns/GOUncoloredTilingColorSpace.h"
#include "foundation/GLimits.h"
#include "model/content/elements/GOPaintedElement.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/errors/GOException.h"
#include "model/resources/images/GOImageChainingFilter.h"
#include "visitors/GOVisitorBase.h"

namespace {

struct Case {
    const char* name;
    const char* space;
    GArray<double> components;
    // What the colour is in the end, or the code of the failure.
    const char* color;
    int32_t error = 0;
};

void PrintTo(const Case& test, std::ostream* out) {
    *out << test.name;
}

// To inks by name: object 6 gives (0, 0, 0, t), object 7 twice its input in gray, object 8 fails.
constexpr char kFunctions[] =
    "6 0 obj << /FunctionType 2 /Domain [0 1] /N 1 /C0 [0 0 0 0] /C1 [0 0 0 1] >> endobj\n"
    "7 0 obj << /FunctionType 4 /Domain [0 1 0 1] /Range [0 1] /Length @ >> stream\n{ add }\nendstream endobj\n"
    "8 0 obj << /FunctionType 2 /Domain [0 1] >> endobj\n"
    "9 0 obj << /FunctionType 9 >> endobj\n"
    "10 0 obj << /N 3 /Length @ >> stream\nnot a profile\nendstream endobj\n"
    "11 0 obj << /N 2000000000 /Length @ >> stream\nnot a profile\nendstream endobj\n"
    "12 0 obj [/Separation /A 13 0 R 6 0 R] endobj 13 0 obj [/Indexed 12 0 R 0 <00>] endobj\n"
    "14 0 obj << /PatternType 1 /PaintType 1 /Length 0 >> stream\n\nendstream endobj\n";

class ColorSpaceTest : public testing::TestWithParam<Case> {};

// Each space is used twice: what failed once must fail again, not work with what is left of it.
TEST_P(ColorSpaceTest, LeadsToThisColor) {
    const Case& test = GetParam();
    GTestObject object(test.space, kFunctions);
    for (int use = 0; use < 2; ++use) {
        try {
            GOColorSpaceResource* space = object.GetSpace();
            ASSERT_TRUE(space);
            const auto color = GOColor(space, GMakeValue(test.components)).ResolveToBase();
            EXPECT_EQ(GPrintColor(color.get()), test.color);
        } catch (const GException& exception) {
            EXPECT_EQ(exception.GetCode(), test.error);
        }
    }
}

INSTANTIATE_TEST_SUITE_P(
    Sound, ColorSpaceTest,
    testing::Values(Case{"Gray", "/DeviceGray", {0.5}, "DeviceGray 0.5"},
                    Case{"WrongCount", "/DeviceRGB", {0.5}, "none"},
                    Case{"CalGray", "[/CalGray << /WhitePoint [1 1 1] >>]", {0.5}, "CalGray 0.5"},
                    Case{"Lab", "[/Lab << /WhitePoint [1 1 1] >>]", {50, -200, 10}, "Lab 50 -200 10"},
                    Case{"ICCBased", "[/ICCBased 10 0 R]", {1, 0.5, 0}, "ICCBased 1 0.5 0"},
                    Case{"Separation", "[/Separation /Spot /DeviceCMYK 6 0 R]", {0.25}, "DeviceCMYK 0 0 0 0.25"},
                    Case{"DeviceN", "[/DeviceN [/A /B] /DeviceGray 7 0 R]", {0.25, 0.5}, "DeviceGray 0.75"},
                    Case{"Indexed", "[/Indexed /DeviceRGB 1 <ff000000ff00>]", {1.9}, "DeviceRGB 0 1 0"},
                    Case{"IndexedBeyondItsEnd", "[/Indexed /DeviceRGB 1 <ff000000ff00>]", {5}, "DeviceRGB 0 1 0"},
                    Case{"IndexedInNegative", "[/Indexed /DeviceRGB 1 <ff000000ff00>]", {-3}, "DeviceRGB 1 0 0"},
                    Case{"IndexedOverLab",
                         "[/Indexed [/Lab << /WhitePoint [1 1 1] /Range [-128 127 -128 127] >>] 0 <0080ff>]",
                         {0},
                         "Lab 0 0 127"},
                    Case{"IndexedOverSeparation",
                         "[/Indexed [/Separation /Spot /DeviceCMYK 6 0 R] 0 <ff>]",
                         {0},
                         "DeviceCMYK 0 0 0 1"},
                    Case{"UnknownTintTransform", "[/Separation /Spot /DeviceCMYK 9 0 R]", {0.25}, "none"}),
    testing::PrintToStringParamName());

INSTANTIATE_TEST_SUITE_P(
    Hostile, ColorSpaceTest,
    testing::Values(Case{"IndexedInItself", "[/Indexed 5 0 R 1 <0001>]", {1}, "", 1112022},
                    Case{"SeparationInItself", "[/Separation /A 5 0 R 6 0 R]", {1}, "", 1112024},
                    Case{"SpacesInOneAnother", "[/Indexed 12 0 R 0 <00>]", {0}, "", 1112022},
                    Case{"IndexedOverPattern", "[/Indexed 14 0 R 0 <00>]", {0}, "", 1112022},
                    Case{"IndexedOverNothing", "[/Indexed null 0 <00>]", {0}, "", 1112022},
                    Case{"ShortLookup", "[/Indexed /DeviceRGB 1 <ff000000ff>]", {0}, "", 1112026},
                    Case{"LookupIsNumber", "[/Indexed /DeviceRGB 1 7]", {0}, "", 1112026},
                    Case{"HighestIndexIsName", "[/Indexed /DeviceRGB /X <ff0000>]", {0}, "", 1112019},
                    Case{"HugePalette", "[/Indexed /DeviceRGB 2147483647 <ff000000ff>]", {0}, "", 1112026},
                    Case{"NegativePalette", "[/Indexed /DeviceRGB -2 <ff000000ff>]", {0}, "", 1112026},
                    Case{"HugeComponentCount", "[/ICCBased 11 0 R]", {0}, "", 1112009},
                    Case{"NoInks", "[/DeviceN [] /DeviceGray 7 0 R]", {}, "", 1112009},
                    Case{"BadTintTransform", "[/Separation /A /DeviceCMYK 8 0 R]", {1}, "", 1000000},
                    Case{"NoTintTransform", "[/Separation /A /DeviceCMYK]", {1}, "", 1112013},
                    Case{"NoAlternate", "[/Separation /A]", {1}, "", 1112013}),
    testing::PrintToStringParamName());

// Used from the innermost outwards, no call has more than one space to look for.
TEST(ColorSpace, CountsSpacesThatAreKnownAlready) {
    for (const auto& [before, behind] :
         {std::pair{"[/Indexed ", " 0 <00>]"}, {"[/Separation /A ", " << /FunctionType 2 /Domain [0 1] /N 1 >>]"}}) {
        std::string levels = "6 0 obj /DeviceGray endobj\n", list;
        for (int i = 7; i <= 7 + kMaxNestedColorSpaces; ++i) {
            levels += std::to_string(i) + " 0 obj " + before + std::to_string(i - 1) + " 0 R" + behind + " endobj\n";
            list += std::to_string(i) + " 0 R ";
        }
        GTestObject object("[" + list + "]", levels);
        const auto resolve = [&](int32_t i) {
            GOColorSpaceResource* space = GOObjectFactory::Get()->GetColorSpace(object.Get().ToArray().Get(i));
            return GPrintColor(GOColor(space, GMakeValue({0})).ResolveToBase().get());
        };
        for (int32_t i = 0; i < kMaxNestedColorSpaces; ++i) EXPECT_EQ(resolve(i), "DeviceGray 0") << before;
        EXPECT_THROW(resolve(kMaxNestedColorSpaces), GOSimpleException) << before;
    }
}

TEST(ColorSpace, TellsSpacesApart) {
    GTestObject object(
        "[[/CalGray << /WhitePoint [1 1 1] >>] [/CalGray << /WhitePoint [1 1.0 1] >>]"
        "[/CalGray << /WhitePoint [1 1 2] >>] [/CalRGB << /WhitePoint [1 1 1] >>] /DeviceGray]");
    const auto get = [&](int32_t i) { return GOObjectFactory::Get()->GetColorSpace(object.Get().ToArray().Get(i)); };
    EXPECT_TRUE(get(0)->IsSameSpace(*get(1)));
    EXPECT_FALSE(get(0)->IsSameSpace(*get(2)));
    EXPECT_FALSE(get(0)->IsSameSpace(*get(3)));
    EXPECT_TRUE(get(4)->IsSameSpace(*GOObjectFactory::Get()->GetDeviceGray()));
}

TEST(ColorSpace, HasTheColorantNoneOnlyAmongInks) {
    EXPECT_TRUE(GOColorSpaceHasNoneColorant(*GTestObject("[/DeviceN [/A /None] /DeviceGray null]").GetSpace()));
    EXPECT_FALSE(GOColorSpaceHasNoneColorant(*GTestObject("/DeviceRGB").GetSpace()));
}

TEST(IndexedSpace, GivesImagesWhatAShortPaletteHas) {
    GTestObject object("[/Indexed /DeviceRGB 1 <ff000000ff>]");
    EXPECT_EQ(GPrintNumbers(static_cast<GOIndexedSpace&>(*object.GetSpace()).GetColors()), "1 0 0 0 1 0");
}

TEST(IndexedSpace, TakesAnotherPalette) {
    GTestObject object("[/Indexed /DeviceRGB 0 <000000>]");
    auto& space = static_cast<GOIndexedSpace&>(*object.GetSpace());
    EXPECT_EQ(GPrintNumbers(space.GetColors()), "0 0 0");
    space.SetLookup(GAString(object.Get().GetDoc(), GBuffer("\xff\0\0\0\xff\0\0\0\xff?", 10), GAStorage::Direct));
    EXPECT_EQ(space.GetHival(), 2);
    EXPECT_EQ(GPrintNumbers(space.GetColors()), "1 0 0 0 1 0 0 0 1");
}

TEST(IndexedSpace, ReadsItsPaletteAgainOverABaseOfOtherComponents) {
    GTestObject object("[/Indexed /DeviceGray 0 <ff00ff>]");
    auto& space = static_cast<GOIndexedSpace&>(*object.GetSpace());
    EXPECT_EQ(GPrintNumbers(space.GetColors()), "1");
    space.SetBaseSpace(*GOObjectFactory::Get()->GetDeviceRGB());
    EXPECT_EQ(GPrintNumbers(space.GetColors()), "1 0 1");
}

// Turns red, green and blue around.
class Turned : public GOImageChainingFilter {
  public:
    bool ReadPixels(GArray<double>& out, int32_t count) override {
        if (!GOImageChainingFilter::ReadPixels(out, count)) return false;
        for (int32_t i = 0; i < out.GetCount(); i += 3) std::swap(out[i], out[i + 2]);
        return true;
    }
    bool KeepsSampleValues() const override { return false; }
};

TEST(IndexedSpace, GoesThroughImageFilters) {
    GTestObject object("[/Indexed /DeviceRGB 1 <ff000000ff00>]");
    auto& space = static_cast<GOIndexedSpace&>(*object.GetSpace());
    GOImageChainingFilter nothing;
    EXPECT_EQ(space.CreateFromImage(nothing), nullptr);
    Turned turned;
    const auto& result = static_cast<const GOIndexedSpace&>(*space.CreateFromImage(turned));
    EXPECT_EQ(GPrintNumbers(result.GetColors()), "0 0 1 0 1 0");
}

// Every place that names an ink changes, and names can be exchanged.
TEST(DeviceNSpace, RenamesInks) {
    GTestObject object(
        "[/DeviceN [/A /B] /DeviceGray 7 0 R << /Colorants << /A [/Separation /A /DeviceCMYK 6 0 R]"
        "/B [/Separation /B /DeviceCMYK 6 0 R] >> /MixingHints << /PrintingOrder [/B /A] >> >>]",
        kFunctions);
    auto& space = static_cast<GODeviceNSpace&>(*object.GetSpace());
    GOColorSpaceResource* const a = space.GetColorantSpace("A");
    GOColorantNames names;
    EXPECT_FALSE(space.RenameColorants(names));
    names.Put("A", "B");
    names.Put("B", "A");
    EXPECT_TRUE(space.RenameColorants(names));
    GArray<GBuffer> colorants;
    space.GetColorantNames(colorants);
    EXPECT_EQ(colorants, (GArray<GBuffer>{"B", "A"}));
    EXPECT_EQ(space.GetColorantSpace("B"), a);
    GBuffer name;
    static_cast<GOSeparationSpace*>(a)->GetColorantName(name);
    EXPECT_EQ(name, "B");
    EXPECT_TRUE(space.GetMixingHints().ToDict().GetArray(GNameKey("PrintingOrder")).GetName(0).EqualsText("A"));
}

TEST(DeviceNSpace, RenamesAnInkThatOnlyItsColorantsName) {
    GTestObject object(
        "[/DeviceN [/B /C] /DeviceGray 7 0 R << /Colorants << /A [/Separation /A /DeviceCMYK 6 0 R] >> >>]",
        kFunctions);
    auto& space = static_cast<GODeviceNSpace&>(*object.GetSpace());
    const GOColor color(space.GetColorantSpace("A"), GMakeValue({0.5}));
    EXPECT_FALSE(color.ToDeviceCMYK());
    GOColorantNames names;
    names.Put("A", "Cyan");
    EXPECT_TRUE(space.RenameColorants(names));
    EXPECT_EQ(GPrintColor(color.ToDeviceCMYK().get()), "DeviceCMYK 0.5 0 0 0");
}

TEST(DeviceNSpace, GivesProcessInksTheirUsualNames) {
    GTestObject object(
        "[/DeviceN [/C1 /Spot /K1] /DeviceGray 7 0 R << /Subtype /NChannel /MixingHints << >>"
        "/Process << /ColorSpace /DeviceCMYK /Components [/C1 /M1 /Y1 /K1] >> >>]",
        kFunctions);
    auto& space = static_cast<GODeviceNSpace&>(*object.GetSpace());
    EXPECT_TRUE(space.IsNChannel());
    EXPECT_TRUE(space.HasNonStandardProcess());
    EXPECT_EQ(space.ConvertToDeviceN(), GODeviceNSpace::kChanged);
    GArray<GBuffer> colorants;
    space.GetColorantNames(colorants);
    EXPECT_EQ(colorants, (GArray<GBuffer>{"Cyan", "Spot", "Black"}));
    EXPECT_FALSE(space.IsNChannel());
    EXPECT_TRUE(space.GetProcess().IsNull());
}

TEST(ICCSpace, FindsWhatStandsIn) {
    struct {
        const char* entries;
        std::string colorSpace;
        const char* alternate;
    } const cases[] = {
        {"/N 3 /Alternate /DeviceGray", "CMYK", "DeviceGray"},
        {"/N 3", "CMYK", "DeviceCMYK"},
        {"/N 3", "Lab ", "Lab"},
        {"/N 1", "XYZ ", "DeviceGray"},
    };
    for (const auto& test : cases) {
        GTestObject object("[/ICCBased 6 0 R]", "6 0 obj << /Length @ " + std::string(test.entries) +
                                                    " >> stream\n0123456789abcdef" + test.colorSpace +
                                                    "\nendstream endobj");
        GBuffer family;
        static_cast<GOICCSpace&>(*object.GetSpace()).GetAlternateSpace()->GetFamilyName(family);
        EXPECT_EQ(family, test.alternate) << test.colorSpace;
    }
}

// Others divide by it.
TEST(ICCSpace, RefusesAnImpossibleNumberOfComponents) {
    GTestObject object("[/ICCBased 6 0 R]", "6 0 obj << /N 3 /Length @ >> stream\n\nendstream endobj");
    auto& space = static_cast<GOICCSpace&>(*object.GetSpace());
    for (int32_t count : {0, 33}) EXPECT_THROW(space.SetComponentCount(count), GOSimpleException);
    EXPECT_EQ(space.GetComponentCount(), 3);
}

// The copy lives in the other document, and is what the factory knows there, also when its caller has let go of it.
TEST(ColorSpace, IsCopiedIntoAnotherDocument) {
    for (const char* space : {"[/Separation /Spot /DeviceCMYK 6 0 R]", "/DeviceRGB"}) {
        GTestObject object(space, kFunctions);
        GTestObject other("null");
        const GADoc target = other.GetDocument().GetGADoc();
        GOCloneStrategyDeepRes strategy(target, false);
        const GOObject& source = *object.GetSpace();
        const auto* copy = static_cast<const GOResource*>(source.Clone(strategy).Get());
        EXPECT_EQ(copy->GetPDFObject().GetDoc(), target) << space;
        EXPECT_EQ(GOObjectFactory::Get()->GetColorSpace(copy->GetPDFObject()), copy) << space;
    }
}

TEST(ColorSpace, StaysTheFactorysWhenACopySharesItsObject) {
    GTestObject object("[/Separation /Spot /DeviceCMYK 6 0 R]", kFunctions);
    const GOColorSpaceResource* space = object.GetSpace();
    GOCloneStrategyShallow sharing;
    const auto copy = GOCloneOf(*space, sharing);
    EXPECT_EQ(object.GetSpace(), space);
}

// A direct object can't stand in two places.
TEST(Pattern, TakesPartsThatStandInsideOtherObjects) {
    GTestObject object(
        "[<< /PatternType 2 /Shading << /ShadingType 2 /ColorSpace /DeviceCMYK /Function 6 0 R >> >> << /LW 2 >>"
        "<< /FunctionType 2 /Domain [0 1] /N 1 /C0 [1 1 1 1] /C1 [0 0 0 0] >>"
        "[/UncoloredPattern 14 0 R [/Pattern /DeviceGray]] [/Pattern /DeviceRGB]]",
        kFunctions);
    GOObjectFactory& factory = *GOObjectFactory::Get();
    const GAArray parts = object.Get().ToArray();
    auto& shaded = static_cast<GOShadingColorSpace&>(*factory.GetColorSpace(parts.Get(0)));
    EXPECT_NO_THROW(shaded.SetExtGState(factory.GetExtGStateResource(parts.GetDict(1))));
    EXPECT_TRUE(parts.GetDict(0).Get(GNameKey("ExtGState")).IsEquivalent(parts.Get(1)));
    EXPECT_NO_THROW(shaded.GetShading()->GetImp().SetFunction(*factory.GetFunction(parts.Get(2))));
    EXPECT_TRUE(parts.GetDict(0).GetDict(GNameKey("Shading")).Get(GNameKey("Function")).IsEquivalent(parts.Get(2)));
    auto& tiled = static_cast<GOUncoloredTilingColorSpace&>(*factory.GetColorSpace(parts.Get(3)));
    EXPECT_NO_THROW(tiled.SetUnderlyingSpace(static_cast<GOTilingBaseSpace&>(*factory.GetColorSpace(parts.Get(4)))));
    EXPECT_TRUE(parts.GetArray(3).Get(2).IsEquivalent(parts.Get(4)));
}

// The copy is what counts from then on: changes to the original would be lost.
TEST(ColorSpace, ShowsItsOwnCopyOfWhatStandsInAnotherDocument) {
    GTestObject object(
        "[<< /PatternType 2 /Shading << /ShadingType 2 /ColorSpace /DeviceRGB >> >>"
        "[/UncoloredPattern 14 0 R [/Pattern /DeviceGray]] [/Indexed /DeviceGray 0 <ff00ff>]]",
        kFunctions);
    GTestObject other("[<< /LW 2 >> [/Pattern /DeviceRGB] [/CalRGB << /WhitePoint [0.9 1 0.8] >>] (palette)]");
    GOObjectFactory& factory = *GOObjectFactory::Get();
    const GAArray own = object.Get().ToArray(), foreign = other.Get().ToArray();
    GOColorSpaceResource& calibrated = *factory.GetColorSpace(foreign.Get(2));

    auto& shaded = static_cast<GOShadingColorSpace&>(*factory.GetColorSpace(own.Get(0)));
    shaded.SetExtGState(factory.GetExtGStateResource(foreign.GetDict(0)));
    EXPECT_EQ(shaded.GetExtGState()->GetPDFObject(), own.GetDict(0).Get(GNameKey("ExtGState")));
    EXPECT_TRUE(shaded.ConvertToColorSpace(calibrated));
    EXPECT_EQ(shaded.GetBaseSpace()->GetPDFObject(), shaded.GetShading()->GetImp().GetColorSpaceObject());

    auto& tiled = static_cast<GOUncoloredTilingColorSpace&>(*factory.GetColorSpace(own.Get(1)));
    tiled.SetUnderlyingSpace(static_cast<GOTilingBaseSpace&>(*factory.GetColorSpace(foreign.Get(1))));
    EXPECT_EQ(tiled.GetUnderlyingSpace()->GetPDFObject(), own.GetArray(1).Get(2));

    auto& indexed = static_cast<GOIndexedSpace&>(*factory.GetColorSpace(own.Get(2)));
    indexed.SetLookup(foreign.Get(3));
    EXPECT_EQ(own.GetArray(2).GetNumber(2).GetInt(), 6);
    EXPECT_EQ(indexed.GetLookup().GetDoc(), own.GetDoc());
    indexed.SetBaseSpace(calibrated);
    EXPECT_EQ(indexed.GetBaseSpace()->GetPDFObject(), own.GetArray(2).Get(1));
}

// A pattern that doesn't say is still painted.
TEST(TilingPattern, IsColoredUnlessItSaysOtherwise) {
    for (const auto& [paintType, isColored] : std::initializer_list<std::pair<const char*, bool>>{
             {"", true}, {"/PaintType /X", true}, {"/PaintType 1", true}, {"/PaintType 2", false}}) {
        GTestObject object("<< /PatternType 1 /Length @ " + std::string(paintType) +
                           " >> stream\n0 0 1 1 re f\nendstream");
        auto& pattern = static_cast<GOTilingColorSpace&>(*object.GetSpace());
        EXPECT_EQ(pattern.IsColored(), isColored) << paintType;
        EXPECT_EQ(pattern.GetContent()->GetCount(), 1) << paintType;
    }
}

TEST(TilingPattern, WritesAnEditForAVisitorThatDoesNotLookInside) {
    GTestObject object("<< /PatternType 1 /Length @ >> stream\n0 0 1 1 re f 0 0 2 2 re f\nendstream");
    auto& pattern = static_cast<GOTilingColorSpace&>(*object.GetSpace());
    static_cast<GOPaintedElement*>(pattern.GetContent()->GetAt(0))->SetFillValue(GMakeValue({0.5}));
    GOVisitorBase visitor;
    pattern.Accept(visitor);
    EXPECT_EQ(visitor.GetProcessingStrategy().GetReplacementMap().count(object.Get()), 1u);
}

TEST(TilingPattern, PaintingWithItselfEnds) {
    GTestObject object(
        "<< /PatternType 1 /PaintType 1 /BBox [10 10 0 0] /XStep 1 /YStep 1 /Length @"
        "/Resources << /Pattern << /P 5 0 R >> /ColorSpace << /DefaultRGB 5 0 R >> >> >> stream\n"
        "/Pattern cs /P scn 0 0 1 1 re f\nendstream");
    auto& pattern = static_cast<GOTilingColorSpace&>(*object.GetSpace());
    GRect box;
    pattern.GetBBox(box);
    EXPECT_EQ(box, (GRect{0, 0, 10, 10}));
    EXPECT_EQ(pattern.GetContent()->GetCount(), 1);
    EXPECT_EQ(pattern.GetDefaultRGB(), nullptr);
}

}  // namespace
