#include "tools/pagepreview/TestHostile.h"

namespace {

constexpr int kMillion = kIsInstrumented ? 100'000 : 1'000'000;

std::string FontPage(const std::string& font, const std::string& objects = "", const std::string& text = "(Hello) Tj") {
    return PageWith("BT /F 20 Tf 10 50 Td " + text + " ET", "/Font << /F 5 0 R >>",
                    "5 0 obj " + font + " endobj\n" + objects);
}

// A composite font whose encoding is a CMap with these sections.
std::string CMapPage(const std::string& sections, const std::string& entries = "") {
    return FontPage(
        "<< /Type /Font /Subtype /Type0 /BaseFont /A /Encoding 6 0 R /DescendantFonts [7 0 R] >>",
        "6 0 obj << /Type /CMap /CMapName /A " + entries + " /Length @ >> stream\n" + sections +
            "\nendstream endobj\n7 0 obj << /Type /Font /Subtype /CIDFontType2 /BaseFont /A /CIDSystemInfo << "
            "/Registry (Adobe) /Ordering (Japan1) /Supplement 0 >> >> endobj\n");
}

std::string UnicodePage(const std::string& sections) {
    return FontPage("<< /Type /Font /Subtype /TrueType /BaseFont /Arial /ToUnicode 6 0 R >>",
                    "6 0 obj << /Length @ >> stream\n" + sections + "\nendstream endobj\n");
}

const std::string kSpace = "1 begincodespacerange <0000> <ffff> endcodespacerange\n";

const HostileCase kFonts[] = {
    {"FontOfNothing", 0, [] { return FontPage("<< >>"); }},
    {"FontIsAnArray", 0, [] { return FontPage("[5 0 R]"); }},
    {"WidthsOfNothing", 0,
     [] {
         return FontPage(
             "<< /Type /Font /Subtype /Type1 /BaseFont /Helvetica /FirstChar -2147483648 /LastChar 2147483647 "
             "/Widths [] /Encoding << /Differences [-5 /a 2147483647 /b /c] >> >>");
     }},
    {"DescendantIsTheFont", 0,
     [] { return FontPage("<< /Type /Font /Subtype /Type0 /Encoding /Identity-H /DescendantFonts [5 0 R] >>"); }},
    {"CIDWidthsWithoutEnd", 0,
     [] {
         return FontPage(
             "<< /Type /Font /Subtype /Type0 /Encoding /Identity-V /DescendantFonts [<< /Subtype /CIDFontType0 "
             "/W [0 2147483647 5 -9 [1 2] 5] /W2 [0 2147483647 1 2] /DW2 [1] >>] >>");
     }},
    {"CMapUsesItself", 0, [] { return CMapPage("/A usecmap\n" + kSpace, "/UseCMap 6 0 R"); }},
    {"CMapWithoutBlanks", 0,
     [] {
         return CMapPage("1 begincodespacerange<0000><ffff>endcodespacerange 2 begincidchar<4865>7<6c6c>9endcidchar");
     }},
    {"CMapCountsTooFar", 0, [] { return CMapPage(kSpace + "2147483647 begincidrange <0000> <ffff> 0"); }},
    {"CMapOfAllCodes", 0, [] { return CMapPage(kSpace + "1 begincidrange <00000000> <7ffffffe> 0 endcidrange"); }},
    {"CMapOfLongCodes", 0,
     [] {
         const std::string code = "<" + Repeat("ab", 300) + "> ";
         return CMapPage("2 begincodespacerange " + code + code + "<00000000> <00> endcodespacerange 2 begincidrange " +
                         code + code + "1 <> <> 5 endcidrange");
     }},
    {"AMillionRanges", 0,
     [] {
         return CMapPage(kSpace + std::to_string(kMillion) + " begincidrange " + Repeat("<0000> <ffff> 5 ", kMillion));
     }},
    {"UnicodeOfAllCodes", 0,
     [] { return UnicodePage(kSpace + Repeat("100 beginbfrange <0000> <ffff> <0041> endbfrange\n", 2000)); }},
    {"UnicodeOfLongTexts", 0,
     [] { return UnicodePage(kSpace + "1 beginbfrange <0000> <ffff> <" + Repeat("0041", 30'000) + "> endbfrange"); }},
    {"FontProgramOfNonsense", 0,
     [] {
         return FontPage(
             "<< /Type /Font /Subtype /TrueType /BaseFont /A /FontDescriptor << /Type /FontDescriptor "
             "/FontFile2 6 0 R /FontFile3 6 0 R /FontFile 6 0 R >> >>",
             "6 0 obj << /Length @ >> stream\n" + std::string("\0\1\0\0\xff\xff", 6) + std::string(5000, '\xff') +
                 "\nendstream endobj\n");
     }},
    {"FlagsOfTwentyDigits", 0,
     [] {
         return FontPage(
             "<< /Type /Font /Subtype /Type1 /BaseFont /A /FontDescriptor << /Flags 99999999999999999999 >> >>");
     }},
    {"FontProgramOfGigabytes", 0,
     [] {
         return FontPage(
             "<< /Type /Font /Subtype /TrueType /BaseFont /A /FontDescriptor << /Type /FontDescriptor "
             "/FontFile2 6 0 R >> >>",
             "6 0 obj << /Length @ /Filter [/FlateDecode /FlateDecode] >> stream\n" +
                 Deflate(Deflate(std::string(300 * (kMillion / 10'000) * 10'000, '\0'))) + "\nendstream endobj\n");
     }},
    {"GlyphsWithoutAMatrix", 0,
     [] {
         return FontPage(
             "<< /Type /Font /Subtype /Type3 /FontMatrix [0 0 0 0 0 0] /FontBBox [0 0 0 0] /Encoding << "
             "/Differences [72 /a] >> /CharProcs << /a 6 0 R >> >>",
             "6 0 obj << /Length @ >> stream\n0 0 0 0 0 0 d1 0 0 9 9 re f\nendstream endobj\n");
     }},
    {"AMillionGlyphsOfContent", 0,
     [] {
         return FontPage(
             "<< /Type /Font /Subtype /Type3 /FontMatrix [1 0 0 1 0 0] /FontBBox [0 0 9 9] /Encoding << "
             "/Differences [72 /a] >> /CharProcs << /a 6 0 R >> >>",
             "6 0 obj << /Length @ >> stream\n1 0 d0 1 0 0 rg 0 0 9 9 re f\nendstream endobj\n",
             "(" + Repeat("H", kMillion) + ") Tj");
     }},
};

}  // namespace

using HostileFonts = HostileFiles;
TEST_P(HostileFonts, EndsSoon) {
    Check();
}
INSTANTIATE_TEST_SUITE_P(Fonts, HostileFonts, testing::ValuesIn(kFonts), NameOfCase);
