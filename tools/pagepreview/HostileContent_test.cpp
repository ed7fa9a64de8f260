#include <set>

#include "tools/pagepreview/TestHostile.h"

namespace {

constexpr int kMillion = kIsInstrumented ? 100'000 : 1'000'000;

std::string Number(int value) {
    return std::to_string(value);
}

// Forms 10 to 10 + count - 1, each of which draws the next one `uses` times.
std::string NestedForms(int count, int uses) {
    std::string objects;
    for (int i = 0; i < count; ++i) {
        const std::string next = Number(11 + i) + " 0 R";
        objects += Number(10 + i) + " 0 obj << /Type /XObject /Subtype /Form /BBox [0 0 100 100] /Length @\n" +
                   "/Resources << /XObject << /X " + next + " >> >> >> stream\n" +
                   (i + 1 < count ? Repeat("/X Do ", uses) : "1 0 0 rg 0 0 9 9 re f") + "\nendstream endobj\n";
    }
    return objects;
}

std::string Form(int number, const std::string& entries, const std::string& content) {
    return Number(number) + " 0 obj << /Type /XObject /Subtype /Form /BBox [0 0 100 100] /Length @ " + entries +
           " >> stream\n" + content + "\nendstream endobj\n";
}

std::string Pattern(int number, const std::string& entries, const std::string& content) {
    return Number(number) + " 0 obj << /Type /Pattern /PatternType 1 /PaintType 1 /TilingType 1 /Length @ " + entries +
           " >> stream\n" + content + "\nendstream endobj\n";
}

std::string TiledPage(const std::string& steps, const std::string& content = "1 0 0 rg 0 0 2 2 re f") {
    return PageWith("/Pattern cs /P scn 0 0 100 100 re f", "/Pattern << /P 5 0 R >>",
                    Pattern(5, "/Resources << >> " + steps, content));
}

std::string Image(const std::string& entries, const std::string& data) {
    return "5 0 obj << /Type /XObject /Subtype /Image /Length @ " + entries + " >> stream\n" + data +
           "\nendstream endobj\n";
}

std::string ImagePage(const std::string& entries, const std::string& data, const std::string& objects = "") {
    return PageWith("100 0 0 100 0 0 cm /I Do", "/XObject << /I 5 0 R >>", Image(entries, data) + objects);
}

const std::string kHuge = "1" + std::string(400, '0');

const HostileCase kContents[] = {
    // Content in itself
    {"FormDrawsItself", 0,
     [] {
         return PageWith("/X Do", "/XObject << /X 5 0 R >>",
                         Form(5, "/Resources << /XObject << /X 5 0 R >> >>", "0 0 5 5 re f /X Do"));
     }},
    {"FormDrawsItselfByTheNamesOfThePage", 0,
     [] { return PageWith("/X Do", "/XObject << /X 5 0 R >>", Form(5, "", "0 0 5 5 re f /X Do")); }},
    {"TwoFormsDrawEachOther", 0,
     [] { return PageWith("/A Do", "/XObject << /A 5 0 R /B 6 0 R >>", Form(5, "", "/B Do") + Form(6, "", "/A Do")); }},
    {"ThirtyFormsThatDrawTheNextOneTwice", 1,
     [] { return PageWith("/X Do", "/XObject << /X 10 0 R >>", NestedForms(30, 2)); }},
    {"TenFormsThatDrawTheNextOneTenTimes", 1,
     [] { return PageWith("/X Do", "/XObject << /X 10 0 R >>", NestedForms(10, 10)); }},
    {"AThousandNestedForms", 1, [] { return PageWith("/X Do", "/XObject << /X 10 0 R >>", NestedForms(1000, 1)); }},
    {"NestedGroups", 1,
     [] {
         std::string objects;
         for (int i = 0; i < 30; ++i) {
             objects += Form(
                 10 + i, "/Group << /S /Transparency >> /Resources << /XObject << /X " + Number(11 + i) + " 0 R >> >>",
                 "0 0 50 50 re f /X Do /X Do");
         }
         return PageWith("/X Do", "/XObject << /X 10 0 R >>", objects);
     }},
    {"PatternPaintsWithItself", 0,
     [] {
         return PageWith("/Pattern cs /P scn 0 0 100 100 re f", "/Pattern << /P 5 0 R >>",
                         Pattern(5, "/BBox [0 0 9 9] /XStep 9 /YStep 9 /Resources << /Pattern << /P 5 0 R >> >>",
                                 "/Pattern cs /P scn 0 0 5 5 re f"));
     }},
    {"GlyphShowsItself", 0,
     [] {
         return PageWith("BT /F 20 Tf 10 10 Td (aaa) Tj ET", "/Font << /F 5 0 R >>",
                         "5 0 obj << /Type /Font /Subtype /Type3 /FontBBox [0 0 1 1] /FontMatrix [1 0 0 1 0 0]\n"
                         "/Encoding << /Differences [97 /a] >> /FirstChar 97 /LastChar 97 /Widths [1]\n"
                         "/CharProcs << /a 6 0 R >> /Resources << /Font << /F 5 0 R >> >> >> endobj\n"
                         "6 0 obj << /Length @ >> stream\n"
                         "1 0 d0 0 0 1 1 re f BT /F 1 Tf (aaa) Tj ET\nendstream endobj\n");
     }},
    {"SoftMaskMasksItself", 0,
     [] {
         return PageWith("/G gs 0 0 100 100 re f", "/ExtGState << /G 5 0 R >>",
                         "5 0 obj << /SMask << /S /Luminosity /G 6 0 R >> >> endobj\n" +
                             Form(6,
                                  "/Group << /S /Transparency /CS /DeviceGray >>\n"
                                  "/Resources << /ExtGState << /G 5 0 R >> >>",
                                  "/G gs 1 g 0 0 50 50 re f"));
     }},
    {"SoftMaskIsTheFormThatItMasks", 0,
     [] {
         return PageWith("/G gs /X Do",
                         "/XObject << /X 5 0 R >> /ExtGState << /G << /SMask << /S /Alpha /G 5 0 R >> >> >>",
                         Form(5, "/Group << /S /Transparency >>", "/G gs 0 0 50 50 re f"));
     }},
    {"SoftMaskIsAnImage", 0,
     [] {
         return PageWith("/G gs 0 0 100 100 re f", "/ExtGState << /G << /SMask << /S /Alpha /G 5 0 R >> >> >>",
                         Image("/Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray", "x"));
     }},
    {"ImageIsItsOwnMask", 0,
     [] { return ImagePage("/Width 1 /Height 1 /BitsPerComponent 8 /ColorSpace /DeviceGray /SMask 5 0 R", "x"); }},

    // Numbers
    {"CoordinatesOf400Digits", 0,
     [] {
         return PageWith(kHuge + " 0 m 5 " + kHuge + " -" + kHuge + " 7 50 50 c " + kHuge + " " + kHuge +
                         " l f 0 0 m 9 " + kHuge + " " + kHuge + " 9 30 30 c S 1 0 0 rg 0 0 " + kHuge + " 9 re f");
     }},
    {"LargeCurves", 0,
     [] {
         return PageWith(
             "50 w 1 j 1 J -1000000000 0 m 1e9 9 1000000000 1000000000 -1000000000 700000000 "
             "1000000000 -900000000 c S -500000 0 m 500000 30 l 20 500000 l f");
     }},
    {"MatricesWithoutAnArea", 0,
     [] {
         return PageWith("q 0 0 0 0 0 0 cm 0 0 9 9 re f 0 0 9 9 re S Q q " + kHuge + " 0 0 " + kHuge +
                         " 0 0 cm 0 0 9 9 re B Q q 1 1 1 1 0 0 cm 3 w 0 0 m 9 9 9 0 0 9 c S Q");
     }},
    {"DashesOfNoLength", 0,
     [] {
         return PageWith(
             "[0] 0 d 0 0 m 99 99 l S [0.000001] 0 d 0 0 m 99 99 l S [-3 3] 0 d 0 0 m 99 99 l S "
             "[1 2] 1000000000000000000 d 0 0 m 99 99 l S [3] -" +
             kHuge +
             " d 0 0 m 99 99 l S "
             "[0 0.00001] 0 d 1 J 30 w 0 0 m 99999999 9999999 l S");
     }},
    {"AnEndlessDashedLine", 0, [] { return PageWith("[1 1] 0 d 0 0 m 100000000000 1 l 0 900000000 l S"); }},
    {"PointsThatTheMatrixMakesNoNumbers", 0,
     [] {
         const std::string large = kHuge.substr(0, 306);
         return PageWith(large + " 0 -" + large + " 1 0 0 cm 0 0 m 30000 30000 l 0 9 l f");
     }},
    {"WideRoundLines", 0,
     [] {
         return PageWith("1 j 1 J 100000000000000 w 0 0 m 50 50 l 20 90 l S 1000000 w 0 0 m 50 50 l 20 90 l S " +
                         kHuge + " w 0 0 m 50 50 l S -5 w 0 0 m 50 50 l S");
     }},
    {"TextOfAnySize", 0,
     [] {
         return PageWith("BT /F 1000000000 Tf (Hello) Tj /F 0 Tf (Hello) Tj /F -9 Tf 0 Tz (Hello) Tj " + kHuge +
                             " Tc (Hello) Tj 3 Tr /F 9 Tf 1000000 Tz (Hello) Tj 99 Tr (x) Tj [(a) " + kHuge +
                             " (b)] TJ ET",
                         "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> >>");
     }},
    {"ScaledAndRotatedWithoutBounds", 0,
     [] { return PageWith("", "", "", "/Rotate 1000000000000000 /UserUnit " + kHuge); }},

    // Much from little
    {"AMillionSavedStates", 0,
     [] { return PageWith(Repeat("q ", kMillion) + "0 0 9 9 re f" + Repeat(" Q", kMillion - 1)); }},
    {"AMillionChangedStates", 0, [] { return PageWith(Repeat("q 1 0 0 1 0 0.01 cm ", kMillion) + "0 0 9 9 re f"); }},
    {"AMillionMarks", 0, [] { return PageWith(Repeat("/a BMC ", kMillion) + "0 0 9 9 re f"); }},
    {"AMillionClips", 0, [] { return PageWith(Repeat("0 0 9 9 re W n ", kMillion) + "0 0 9 9 re f"); }},
    {"AMillionClipsThatArePainted", 0, [] { return PageWith(Repeat("0 0 1 1 re W f ", kMillion)); }},
    {"DifferentClipsForManyPaths", 0,
     [] {
         std::string content;
         for (int i = 0; i < kMillion / 10; ++i) content += "0 0 " + Number(100 + i) + " 99 re W n 0 0 50 50 re f ";
         return PageWith(content);
     }},
    {"AMillionNestedArrays", 0, [] { return PageWith(Repeat("[", kMillion) + " 0 0 9 9 re f"); }},
    {"AMillionNestedDictionaries", 0, [] { return PageWith("/a " + Repeat("<</A ", kMillion) + " BDC 0 0 9 9 re f"); }},
    {"AnEndlessString", 0, [] { return PageWith("BT (" + Repeat("(", 5'000'000)); }},
    {"AMillionEndsOfAnInlineImage", 0,
     [] {
         return PageWith("BI /W 9999 /H 9999 /BPC 8 /CS /RGB /F /Fl ID " + Deflate(std::string(10'000'000, 'x')) +
                         Repeat(" EI ", kMillion));
     }},
    {"ManyInlineImagesWithoutAnEnd", 0,
     [] { return PageWith(Repeat("BI /W 9999 /H 9999 /BPC 8 /CS /RGB ID x EI\n", kMillion / 50)); }},
    {"ALargePath", 0,
     [] {
         std::string content = "0 0 m ";
         for (int i = 0; i < kMillion; ++i) content += Number(i * 37 % 101) + " " + Number(i * 53 % 103) + " l ";
         return PageWith(content + "B*");
     }},
    // What was read in time is painted.
    {"MoreCurvesThanThereIsTimeFor", 0,
     [] { return PageWith(Repeat("9 9 m " + Repeat("9.25 19.5 19.75 19.125 9 9.5 c ", 20) + "f ", kMillion)); }},
    {"LargeTransparentPathsOverEachOther", 0,
     [] {
         return PageWith("/G gs " + Repeat("0 0 100 100 re f ", kMillion / 5),
                         "/ExtGState << /G << /ca 0.01 /BM /Luminosity >> >>");
     }},
    {"TextUnderManyGroups", 0,
     [] {
         return PageWith(Repeat("/X Do ", kMillion / 50), "/XObject << /X 5 0 R >>",
                         Form(5, "/Group << /S /Transparency /K true >>", "0 0 100 100 re f"));
     }},
    {"ManySoftMasks", 0,
     [] {
         return PageWith(Repeat("/G gs 0 0 100 100 re f /H gs 0 0 100 100 re f ", kMillion / 200),
                         "/ExtGState << /G << /SMask << /S /Luminosity /G 5 0 R >> >>\n"
                         "/H << /SMask << /S /Alpha /G 5 0 R >> >> >>",
                         Form(5, "/Group << /S /Transparency /CS /DeviceRGB >>", "1 g 0 0 50 50 re f"));
     }},
    {"LargeGlyphStrings", 0,
     [] {
         return PageWith("BT /F 50 Tf " + Repeat("1 0 0 1 0 0 Tm (Hamburgefonstiv) Tj ", kMillion / 5) + "ET",
                         "/Font << /F << /Type /Font /Subtype /Type1 /BaseFont /Times-Roman >> >>");
     }},
    {"BlendModesWithoutEnd", 0,
     [] {
         return PageWith("/G gs 0 0 9 9 re f /H gs 0 0 9 9 re f",
                         "/ExtGState << /G << /BM [] >> /H << /BM [" + Repeat("/None ", 40'000) + "] >> >>");
     }},

    // Tiles
    {"TilesWithoutSteps", 0, [] { return TiledPage("/BBox [0 0 9 9] /XStep 0 /YStep 0"); }},
    {"TilesWithTinySteps", 0, [] { return TiledPage("/BBox [0 0 9 9] /XStep 0.000000001 /YStep 0.000000001"); }},
    {"TilesWithSmallSteps", 0, [] { return TiledPage("/BBox [0 0 9 9] /XStep 0.01 /YStep 0.01"); }},
    {"TilesWithHugeSteps", 0, [] { return TiledPage("/BBox [0 0 9 9] /XStep " + kHuge + " /YStep -" + kHuge); }},
    {"TilesWithOneLargeStep", 0,
     [] { return TiledPage("/BBox [0 0 5 5] /XStep 6 /YStep 2147483647 /Matrix [1 0.2 0 1 0 0]"); }},
    {"TilesOfHugeSize", 0,
     [] { return TiledPage("/BBox [-1000000000 -1000000000 1000000000 1000000000] /XStep 0.5 /YStep 0.5"); }},
    {"TilesWithoutABox", 0, [] { return TiledPage("/XStep 1 /YStep 1"); }},
    {"TilesOfEmptyBox", 0, [] { return TiledPage("/BBox [3 3 3 3] /XStep 1 /YStep 1"); }},
    {"TilesInFlatMatrix", 0, [] { return TiledPage("/BBox [0 0 9 9] /XStep 1 /YStep 1 /Matrix [1 1 1 1 0 0]"); }},
    {"TilesOfTiles", 0,
     [] {
         std::string objects;
         for (int i = 0; i < 12; ++i) {
             objects += Pattern(
                 10 + i,
                 "/BBox [0 0 30 30] /XStep 10 /YStep 10 /Resources << /Pattern << /P " + Number(11 + i) + " 0 R >> >>",
                 "/Pattern cs /P scn 0 0 30 30 re f");
         }
         return PageWith("/Pattern cs /P scn 0 0 100 100 re f", "/Pattern << /P 10 0 R >>", objects);
     }},

    // Images
    {"ImageScaledByABillion", 0,
     [] {
         return PageWith("1000000000 0 0 1000000000 -500000000 -500000000 cm /I Do", "/XObject << /I 5 0 R >>",
                         Image("/Width 2 /Height 2 /BitsPerComponent 8 /ColorSpace /DeviceGray", "abcd"));
     }},
    {"ImageInFlatMatrix", 0,
     [] {
         return PageWith("q 1 1 1 1 0 0 cm /I Do Q q " + kHuge + " 0 0 1 0 0 cm /I Do Q q 0 0 0 0 5 5 cm /I Do Q",
                         "/XObject << /I 5 0 R >>",
                         Image("/Width 2 /Height 2 /BitsPerComponent 8 /ColorSpace /DeviceGray", "abcd"));
     }},
    {"ImageSlantedWithoutBounds", 0,
     [] {
         const std::string large = "3" + std::string(307, '0');
         return PageWith("0 80 80 " + large + " 0 0 cm /I Do", "/XObject << /I 5 0 R >>",
                         Image("/Width 2 /Height 2 /BitsPerComponent 8 /ColorSpace /DeviceGray", "abcd"));
     }},
    {"ImageAHairBeforeAPixel", 0,
     [] {
         return PageWith("1 0 0 1 -0.00000000000000002 0 cm 1 0.5 0 1 -0.015625 50.04 cm /I Do",
                         "/XObject << /I 5 0 R >>",
                         Image("/Width 2 /Height 2 /BitsPerComponent 8 /ColorSpace /DeviceGray", "abcd"),
                         "/MediaBox [0 0 128 128]");
     }},
    {"ImageLargerThanItsData", 0,
     [] { return ImagePage("/Width 100000 /Height 100000 /BitsPerComponent 16 /ColorSpace /DeviceCMYK", "abcd"); }},
    {"ImageOfImpossibleSize", 0,
     [] {
         return ImagePage("/Width 2147483647 /Height 2147483647 /BitsPerComponent 16 /ColorSpace /DeviceCMYK", "x");
     }},
    {"ImageOfNegativeSize", 0,
     [] { return ImagePage("/Width -5 /Height 0 /BitsPerComponent 8 /ColorSpace /DeviceGray", "x"); }},
    {"ImageOfManyRowsFromLittleData", 0,
     [] {
         return ImagePage(
             "/Width 100000 /Height 100000 /BitsPerComponent 1 /ColorSpace /DeviceGray "
             "/Filter [/FlateDecode /FlateDecode]",
             Deflate(Deflate(std::string(200'000'000, '\0'))));
     }},
    {"ManyUsesOfALargeImage", 0,
     [] {
         return PageWith(
             Repeat("q 100 0 0 100 0 0 cm /I Do Q ", 10'000), "/XObject << /I 5 0 R >>",
             Image("/Width 5000 /Height 5000 /BitsPerComponent 8 /ColorSpace /DeviceRGB /Filter /FlateDecode",
                   Deflate(std::string(75'000'000, 'a'))));
     }},
    {"FaxOfImpossibleRows", 0,
     [] {
         return ImagePage(
             "/Width 99999 /Height 99999 /BitsPerComponent 1 /ColorSpace /DeviceGray /Filter "
             "/CCITTFaxDecode /DecodeParms << /K -1 /Columns 2147483647 >>",
             "abcd");
     }},
    {"FaxWithoutColumns", 0,
     [] {
         return ImagePage(
             "/Width 9 /Height 99999 /BitsPerComponent 1 /ColorSpace /DeviceGray /Filter "
             "/CCITTFaxDecode /DecodeParms << /K 0 /Columns 0 >>",
             "abcd");
     }},
    {"BilevelImageWithItselfAsGlobals", 0,
     [] {
         return ImagePage(
             "/Width 9 /Height 9 /BitsPerComponent 1 /ColorSpace /DeviceGray /Filter /JBIG2Decode "
             "/DecodeParms << /JBIG2Globals 5 0 R >>",
             "abcd");
     }},

    // Operands
    {"TooFewOperands", 0,
     [] {
         return PageWith("1 /a w 2 sc\n[(a)(b) 1] (x) w 7 d\n/N gs cm Tf TJ ' \" re c scn Do BDC ET EMC Q ID EI",
                         "/ExtGState << /N null >>");
     }},
    {"OneDictionaryAsStateAndFont", 0,
     [] {
         return PageWith("/G gs BT /F 12 Tf (x) Tj ET /G gs 0 0 9 9 re f",
                         "/ExtGState << /G 5 0 R >> /Font << /F 5 0 R >>", "5 0 obj << /LW 3 >> endobj\n");
     }},
};

}  // namespace

using HostileContent = HostileFiles;
TEST_P(HostileContent, EndsSoon) {
    Check();
}
INSTANTIATE_TEST_SUITE_P(Content, HostileContent, testing::ValuesIn(kContents), NameOfCase);

#ifndef G_POOL_IS_MALLOC  // the sanitizers can't live with a limit
// Most of the memory is the scan converter's, which the lack of it leaves in disorder.
TEST_F(TestPreview, MemoryMayEndWhileAPathIsPainted) {
    std::string zigzag = "0 0 m ";
    for (int i = 0; i < 10'000; ++i) zigzag += Number(i * 37 % 101) + " " + Number(i % 2 * 100) + " l ";
    const std::string path = Write("a.pdf", PageWith("0 0 m 9 1 l 1 9 l f " + zigzag + "f"));
    std::set<int> codes;
    for (bytes_ = 16 << 20; bytes_ < 256 << 20; bytes_ += bytes_ / 8) codes.insert(Preview(path, At("out.jpg")).code);
    EXPECT_EQ(codes, (std::set<int>{0, 1}));
}
#endif

TEST_F(TestPreview, DashesWithHugeRoundCapsEndWhenTheTimeIsUp) {
    const std::string page = PageWith("50000 w 1 J [" + Repeat("1 ", 16) + "] 0 d 0 0 m 1500000 20 l S");
    seconds_ = 2;
    const Result result = Preview(Write("a.pdf", page), At("out.jpg"));
    EXPECT_EQ(result.code, 1);
    EXPECT_EQ(result.output, "Processing a.pdf\nAction has been canceled\n");
    EXPECT_TRUE(Read("out.jpg").ends_with("\xff\xd9"));
}
