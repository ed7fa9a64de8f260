#include "tools/pagepreview/TestHostile.h"

namespace {

constexpr int kMillion = kIsInstrumented ? 100'000 : 1'000'000;

// Fills with two colours of a space that is object 5, since some failures only show when a space is used again.
std::string SpacePage(const std::string& space, const std::string& components = "0.5",
                      const std::string& objects = "") {
    const std::string fill = components + " scn 50 0 30 50 re f ";
    return PageWith("/S cs " + fill + "/S CS " + components + " SCN 0 0 m 9 9 l S /S cs " + fill,
                    "/ColorSpace << /S 5 0 R >>", "5 0 obj " + space + " endobj\n" + objects);
}

std::string TintPage(const std::string& function, const std::string& objects = "") {
    return SpacePage("[/Separation /Spot /DeviceRGB 6 0 R]", "0.5", "6 0 obj " + function + " endobj\n" + objects);
}

std::string CalculatorPage(const std::string& program) {
    return TintPage("<< /FunctionType 4 /Domain [0 1] /Range [0 1 0 1 0 1] /Length @ >> stream\n" + program +
                    "\nendstream");
}

std::string ShadingPage(const std::string& shading, const std::string& objects = "") {
    return PageWith("/H sh /Pattern cs /P scn 0 0 90 90 re f",
                    "/Shading << /H 5 0 R >> /Pattern << /P << /PatternType 2 /Shading 5 0 R >> >>",
                    "5 0 obj " + shading + " endobj\n" + objects);
}

// A mesh whose data are 4,000 bytes of a kind.
std::string MeshPage(int type, const std::string& entries, char data = 'x', const std::string& space = "/DeviceRGB") {
    return ShadingPage("<< /ShadingType " + std::to_string(type) + " /ColorSpace " + space + " /Length @ " + entries +
                       " >> stream\n" + std::string(4000, data) + "\nendstream");
}

const std::string kRamp = "<< /FunctionType 2 /Domain [0 1] /C0 [0 0 0] /C1 [1 1 1] /N 1 >>";
const std::string kHuge = "1" + std::string(400, '0');
const std::string kMesh = "/BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 /Decode [0 100 0 100 0 1 0 1 0 1]";

const HostileCase kColors[] = {
    // Spaces
    {"PaletteOfItself", 0, [] { return SpacePage("[/Indexed 5 0 R 1 <0001>]", "1"); }},
    {"InkShownAsItself", 0, [] { return SpacePage("[/Separation /A 5 0 R " + kRamp + "]"); }},
    {"ProfileWithItselfAsAlternate", 0,
     [] {
         return SpacePage("[/ICCBased 6 0 R]", "0.5",
                          "6 0 obj << /N 1 /Alternate 5 0 R /Length 0 >> stream\n\nendstream endobj\n");
     }},
    {"PatternOverItself", 0, [] { return SpacePage("[/Pattern 5 0 R]"); }},
    {"PaletteOverPattern", 0, [] { return SpacePage("[/Indexed /Pattern 1 <0001>]"); }},
    {"InkOverPattern", 0, [] { return SpacePage("[/Separation /A /Pattern " + kRamp + "]"); }},
    {"PaletteOfBillions", 0, [] { return SpacePage("[/Indexed /DeviceRGB 2147483647 <0001>]", "5"); }},
    {"PaletteOfNothing", 0, [] { return SpacePage("[/Indexed /DeviceRGB -5 ()]", "5"); }},
    {"ProfileOfBillionsOfInks", 0,
     [] {
         return SpacePage("[/ICCBased 6 0 R]", "0.5",
                          "6 0 obj << /N 2000000000 /Length 0 >> stream\n\nendstream endobj\n");
     }},
    {"ProfileOfNonsense", 0,
     [] {
         return SpacePage("[/ICCBased 6 0 R]", "1 0 0",
                          "6 0 obj << /N 3 /Length @ >> stream\n" + std::string(500, '\xff') + "\nendstream endobj\n");
     }},
    {"TooFewComponents", 0, [] { return SpacePage("[/Lab << /WhitePoint [0 0 0] /Range [5 -5] >>]", ""); }},
    {"CalibratedByNothing", 0,
     [] {
         return SpacePage("[/CalRGB << /WhitePoint [0 0 0] /Gamma [0 -9 1000000] /Matrix [0 0 0 0 0 0 0 0 0] >>]",
                          "1 1 0");
     }},
    {"AThousandInks", 0,
     [] { return SpacePage("[/DeviceN [" + Repeat("/A ", 1000) + "] /DeviceRGB " + kRamp + "]", Repeat("1 ", 1000)); }},
    {"FiveHundredSpots", 0,
     [] {
         std::string spaces, content;
         for (int i = 0; i < 500; ++i) {
             const std::string name = "/S" + std::to_string(i);
             spaces += name + " [/Separation " + name + " /DeviceRGB " + kRamp + "] ";
             content += name + " cs 1 scn 0 0 50 50 re f ";
         }
         return PageWith("/G gs " + content,
                         "/ExtGState << /G << /op true /OP true >> >> /ColorSpace << " + spaces + ">>");
     }},

    // Functions
    {"NoFunction", 0, [] { return TintPage("null"); }},
    {"UnknownFunction", 0, [] { return TintPage("<< /FunctionType 99 /Domain [0 1] >>"); }},
    {"FunctionStitchedFromItself", 0,
     [] {
         return TintPage(
             "<< /FunctionType 3 /Domain [0 1] /Functions [6 0 R 6 0 R] /Bounds [0.5] /Encode [0 1 0 1] >>");
     }},
    {"FortyLevelsOfStitching", 0,
     [] {
         std::string objects;
         for (int i = 7; i < 47; ++i) {
             const std::string next = std::to_string(i + 1) + " 0 R ";
             objects += std::to_string(i) + " 0 obj << /FunctionType 3 /Domain [0 1] /Functions [" + next + next +
                        "] /Bounds [0.5] /Encode [0 1 0 1] >> endobj\n";
         }
         return TintPage("7 0 R", objects + "47 0 obj " + kRamp + " endobj\n");
     }},
    {"StitchedWithoutBounds", 0,
     [] {
         return TintPage("<< /FunctionType 3 /Domain [0 0] /Functions [" + kRamp + kRamp +
                         "] /Bounds [] /Encode [0] >>");
     }},
    {"SamplesBeyondCounting", 0,
     [] {
         return TintPage(
             "<< /FunctionType 0 /Domain [0 1] /Range [0 1 0 1 0 1] /Size [2147483647] /BitsPerSample 32 "
             "/Length @ >> stream\nabcd\nendstream");
     }},
    {"SamplesOfThirtyInputs", 0,
     [] {
         return ShadingPage("<< /ShadingType 1 /ColorSpace /DeviceRGB /Function << /FunctionType 0 /Domain [" +
                            Repeat("0 1 ", 30) + "] /Range [0 1 0 1 0 1] /Size [" + Repeat("2 ", 30) +
                            "] /BitsPerSample 8 /Length 0 >> >>");
     }},
    {"SamplesWithoutASize", 0,
     [] {
         return TintPage(
             "<< /FunctionType 0 /Domain [0 0] /Range [0 1] /Size [0] /BitsPerSample 7 /Length @ >> "
             "stream\nabcd\nendstream");
     }},
    {"PowersOfNothing", 0,
     [] { return TintPage("<< /FunctionType 2 /Domain [0 0] /C0 [] /C1 [1 2] /N -" + kHuge + " >>"); }},
    {"CalculatorOfBraces", 0, [] { return CalculatorPage(Repeat("{", kMillion)); }},
    {"CalculatorRollsNothing", 0, [] { return CalculatorPage("{ 0 1 roll 0 0 }"); }},
    {"CalculatorRollsForever", 0, [] { return CalculatorPage("{ 1 2 3 3 2147483647 roll 2 -2147483648 roll }"); }},
    {"CalculatorCopiesItsStack", 0,
     [] {
         std::string program = "{ ";
         for (int count = 1; count < 1 << 30; count *= 2) program += std::to_string(count) + " copy ";
         return CalculatorPage(program + "}");
     }},
    {"CalculatorDividesByNothing", 0,
     [] {
         return CalculatorPage(
             "{ 0 div -2147483648 -1 idiv -2147483648 -1 mod 5 0 mod 0 ln -1 sqrt 1 99999999 bitshift }");
     }},
    {"ALongCalculation", 0,
     [] {
         return ShadingPage(
             "<< /ShadingType 1 /ColorSpace /DeviceRGB /Domain [0 100 0 100] /Function 6 0 R >>",
             "6 0 obj << /FunctionType 4 /Domain [0 100 0 100] /Range [0 1 0 1 0 1] /Length @ >> stream\n"
             "{ " +
                 Repeat("dup sin atan cos ", 50'000) + "1 exch }\nendstream endobj\n");
     }},

    // Shadings
    {"ShadingOfNothing", 0, [] { return ShadingPage("<< >>"); }},
    {"ShadingInPatternSpace", 0,
     [] { return ShadingPage("<< /ShadingType 2 /ColorSpace /Pattern /Coords [0 0 1 1] /Function " + kRamp + " >>"); }},
    {"ShadingWithFewOutputs", 0,
     [] {
         return ShadingPage(
             "<< /ShadingType 2 /ColorSpace /DeviceCMYK /Coords [0 0 99 99] /Background [1] /Function "
             "<< /FunctionType 2 /Domain [0 1] /N 1 >> >>");
     }},
    {"ShadingWithManyOutputs", 0,
     [] {
         return ShadingPage(
             "<< /ShadingType 2 /ColorSpace /DeviceGray /Coords [0 0 99 99] /Function << /FunctionType 2 "
             "/Domain [0 1] /N 1 /C0 [" +
             Repeat("0 ", 1000) + "] /C1 [" + Repeat("1 ", 1000) + "] >> >>");
     }},
    {"CirclesOfNoSize", 0,
     [] {
         return ShadingPage("<< /ShadingType 3 /ColorSpace /DeviceRGB /Coords [0 0 -5 " + kHuge +
                            " 0 -9] /Extend [true true] /Function " + kRamp + " >>");
     }},
    {"ShadingInFlatMatrix", 0,
     [] {
         return PageWith(
             "q 1 1 1 1 0 0 cm /H sh Q 0 0 0 0 0 0 cm /H sh",
             "/Shading << /H << /ShadingType 2 /ColorSpace /DeviceRGB /Coords [0 0 9 9] /Extend [true true] "
             "/Function " +
                 kRamp + " >> >>");
     }},
    {"MeshWithoutWidths", 0,
     [] {
         return MeshPage(5, "/VerticesPerRow 2 /BitsPerCoordinate 0 /BitsPerComponent 0 /Decode [0 1 0 1 0 1 0 1 0 1]");
     }},
    {"MeshWithOneColumn", 0, [] { return MeshPage(5, "/VerticesPerRow 1 " + kMesh); }},
    {"MeshOfTwentyRanges", 0,
     [] {
         return MeshPage(
             4, "/BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 /Decode [" + Repeat("0 1 ", 20) + "]");
     }},
    {"MeshThatContinuesNothing", 0, [] { return MeshPage(4, kMesh, '\1'); }},
    {"PatchesThatContinueNothing", 0, [] { return MeshPage(6, kMesh, '\1'); }},
    {"PatchesOfHugeSize", 0,
     [] {
         return MeshPage(7,
                         "/BitsPerCoordinate 8 /BitsPerComponent 8 /BitsPerFlag 8 "
                         "/Decode [-1000000000 1000000000 -" +
                             kHuge + " 1000000000 0 1 0 1 0 1]",
                         '\0');
     }},
    {"ShadingWithItselfAsSpace", 0,
     [] { return ShadingPage("<< /ShadingType 2 /ColorSpace 5 0 R /Coords [0 0 1 1] /Function 5 0 R >>"); }},
    {"ShadingForEveryGlyph", 0,
     [] {
         return PageWith(
             "/Pattern cs /P scn BT /F 9 Tf " + Repeat("1 0 0 1 0 0 Tm (Hamburgefonstiv) Tj ", kMillion / 100) + "ET",
             "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >> >> /Pattern << /P << "
             "/PatternType 2 /Shading << /ShadingType 3 /ColorSpace /DeviceRGB /Coords [0 0 0 50 50 99] "
             "/Function " +
                 kRamp + " >> >> >>");
     }},
};

}  // namespace

using HostileColor = HostileFiles;
TEST_P(HostileColor, EndsSoon) {
    Check();
}
INSTANTIATE_TEST_SUITE_P(Color, HostileColor, testing::ValuesIn(kColors), NameOfCase);
