#include <gtest/gtest.h>

#include <cstring>
#include <filesystem>
#include <string>

#include "pdf/file/GTestPdf.h"
#include "platform/TestCommand.h"

// The program as it is started, with qpdf as the judge of what it writes.

namespace {

TestCommand RunRoundTrip(const GTestFile& in, const GTestFile& out, const std::string& steps) {
    const std::string program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("round-trip");
    return TestCommand("'" + program + "' " + in.GetSystemPath() + " " + out.GetSystemPath() + " " + steps);
}

TestCommand RunQpdf(const std::string& options, const GTestFile& file) {
    return TestCommand("qpdf " + options + " " + file.GetSystemPath());
}

// The page contents as any reader finds them, among all else that the file holds.
std::string Expand(const GTestFile& file) {
    return TestCommand(std::string("qpdf --qdf --decrypt ") + file.GetSystemPath() + " -").output;
}

// Inherited attributes, a form, a link, a bookmark, two equal objects and a second revision.
std::string MakeText(const std::string& content) {
    return R"(
1 0 obj << /Type /Catalog /Pages 2 0 R /Outlines 10 0 R >> endobj
2 0 obj << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 99 99]
           /Resources << /Font << /F 7 0 R /G 8 0 R >> /XObject << /X 9 0 R >> >> >> endobj
3 0 obj << /Type /Page /Parent 2 0 R /Contents 5 0 R
           /Annots [<< /Subtype /Link /Rect [0 0 9 9] /Dest [4 0 R /Fit] >>] >> endobj
4 0 obj << /Type /Page /Parent 2 0 R /Contents 6 0 R >> endobj
5 0 obj << /Length @ >> stream
)" + content +
           R"(
endstream endobj
6 0 obj << /Length @ >> stream
BT /G 9 Tf (second page) Tj ET
endstream endobj
7 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj
8 0 obj << /Type /Font /Subtype /Type1 /BaseFont /Helvetica >> endobj
9 0 obj << /Subtype /Form /BBox [0 0 99 99] /Length @ >> stream
BT /F 9 Tf (in a form) Tj ET
endstream endobj
10 0 obj << /First 11 0 R /Last 11 0 R /Count 1 >> endobj
11 0 obj << /Title (old title) /Parent 10 0 R /Dest [3 0 R /Fit] >> endobj
trailer << /Root 1 0 R >>
11 0 obj << /Title (new title) /Parent 10 0 R /Dest [3 0 R /Fit] >> endobj
trailer << /Root 1 0 R >>
)";
}

struct Journey {
    const char* name;
    const char* steps;
    // In what qpdf says of the result, or finds in it.
    const char* shown;
};

const Journey kJourneys[] = {
    {"Full", "save", "File is not linearized"},
    {"Incremental", "save-incremental", "/ModDate"},
    {"Linearised", "save-linearised", "File is linearized"},
    {"Compressed", "save-compressed", "/ObjStm"},
    {"Encrypted", "save-encrypted", "AESv2"},
    {"Titled", "title=Name save", ">Name</rdf:li>"},
    {"Edited", "write-back shuffle save shuffle write-back save-incremental", "[(in a form)] TJ"},
    {"WithFonts", "embed-fonts save", "/Subtype /Type1C"},
    {"WithImage", "add-image save", "/Subtype /Image"},
    {"WithBookmark", "add-bookmark=Last save", "/Title (Last)"},
    {"OneAfterTheOther", "shuffle save-compressed save-linearised save-encrypted write-back save-incremental", "AESv2"},
};

void PrintTo(const Journey& journey, std::ostream* out) {
    *out << journey.name;
}

class RoundTripTest : public testing::TestWithParam<Journey> {};

TEST_P(RoundTripTest, LeavesASoundDocument) {
    for (const GTestXRef form : {GTestXRef::Table, GTestXRef::Stream}) {
        const GTestFile in(GMakeTestPdf(MakeText("BT /F 9 Tf (first page) Tj ET /X Do"), form)), out("");
        const TestCommand trip = RunRoundTrip(in, out, GetParam().steps);
        ASSERT_EQ(trip.code, 0) << trip.output;
        const TestCommand check = RunQpdf("--check", out);
        EXPECT_EQ(check.code, 0) << check.output;
        EXPECT_EQ(RunQpdf("--show-npages", out).output, "2\n");
        const std::string seen = check.output + Expand(out);
        for (const char* text : {"(first page)", "(second page)", "(in a form)", "(new title)", GetParam().shown}) {
            EXPECT_NE(seen.find(text), std::string::npos) << text;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(, RoundTripTest, testing::ValuesIn(kJourneys),
                         [](const auto& test) { return test.param.name; });

// The font has no "ö", or there is none. Of the old text nothing is kept.
TEST(RoundTripTextTest, IsRetypedForGood) {
    const struct {
        const char *content, *words, *codes;
    } cases[] = {
        {"BT /F 9 Tf (first page) Tj ET", "other words", "(other words)"},
        {"BT /F 9 Tf (first page) Tj ET", "Böe", "<42f665>"},
        {"BT (first page) Tj ET", "other words", "(other words)"},
    };
    for (const auto& [content, words, codes] : cases) {
        const GTestFile in(GMakeTestPdf(MakeText(content))), out("");
        const TestCommand trip = RunRoundTrip(in, out, std::string("'retype=") + words + "' save");
        ASSERT_EQ(trip.code, 0) << trip.output;
        const std::string seen = Expand(out);
        EXPECT_NE(seen.find(codes), std::string::npos) << words;
        EXPECT_EQ(seen.find("(first page)"), std::string::npos) << words;
    }
}

struct Oddity {
    const char* name;
    const char* sound;
    const char* odd;
    const char* steps;
    // In what qpdf says of the result, or finds in these pages of it.
    const char* shown;
    const char* pages = "2";
};

const char* const kDirectRoot =
    "/Pages << /Type /Pages /Kids [3 0 R 4 0 R] /Count 2 /MediaBox [0 0 99 99] /Resources << >> >>";

const Oddity kOddities[] = {
    {"MissingPageInFull", "4 0 R] /Count", "4 0 R 90 0 R] /Count", "save", "(second page)"},
    {"MissingPageInObjectStreams", "4 0 R] /Count", "4 0 R 90 0 R] /Count", "save-compressed save", "(second page)"},
    {"ResourcesOfAnotherType", "/Contents 6 0 R", "/Contents 6 0 R /Resources []", "save-linearised", "/Helvetica"},
    {"DirectRootLinearised", "/Pages 2 0 R", kDirectRoot, "save-linearised", "File is linearized"},
    {"DirectRootEdited", "/Pages 2 0 R", kDirectRoot, "shuffle save", "(first page)", "1"},
};

void PrintTo(const Oddity& oddity, std::ostream* out) {
    *out << oddity.name;
}

class RoundTripOddityTest : public testing::TestWithParam<Oddity> {};

TEST_P(RoundTripOddityTest, StaysReadable) {
    constexpr int kQpdfErrors = 2;
    const Oddity& oddity = GetParam();
    std::string text = MakeText("(first page) Tj");
    text.replace(text.find(oddity.sound), std::strlen(oddity.sound), oddity.odd);
    const GTestFile in(GMakeTestPdf(text)), out("");
    const TestCommand trip = RunRoundTrip(in, out, oddity.steps);
    ASSERT_EQ(trip.code, 0) << trip.output;
    const TestCommand check = RunQpdf("--check", out);
    EXPECT_NE(check.code, kQpdfErrors) << check.output;
    const TestCommand pages(std::string("qpdf --qdf --remove-unreferenced-resources=no --empty --pages ") +
                            out.GetSystemPath() + " " + oddity.pages + " -- -");
    EXPECT_NE((check.output + pages.output).find(oddity.shown), std::string::npos);
}

INSTANTIATE_TEST_SUITE_P(, RoundTripOddityTest, testing::ValuesIn(kOddities),
                         [](const auto& test) { return test.param.name; });

TEST(RoundTripSigningTest, VerifiesOnlyWhileAllSignaturesAreIntact) {
    const GTestFile in(GMakeTestPdf(MakeText(""))), out(""), identity("");
    const std::string path = identity.GetSystemPath(), sign = "sign=" + path;
    const TestCommand made(
        "openssl req -x509 -nodes -newkey rsa:2048 -subj /CN=a -keyout - | openssl pkcs12 -export -passout pass: "
        "-out " +
        path);
    ASSERT_EQ(made.code, 0) << made.output;
    unsetenv("PASS_PHRASE");
    EXPECT_EQ(RunRoundTrip(in, out, "verify").output, "no field is signed\n");
    EXPECT_EQ(RunRoundTrip(in, out, sign + " save " + sign + " save-incremental verify").output, "");
    EXPECT_EQ(RunQpdf("--check", out).code, 0);
    EXPECT_EQ(RunRoundTrip(in, out, sign + " save " + sign + " save verify").output,
              "2450 signature not intact: Signature1\n");

    const GTestFile directPage(GMakeTestPdf(R"(
1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj
2 0 obj << /Type /Pages /Kids [<< /Type /Page /Parent 2 0 R /MediaBox [0 0 99 99] >>] /Count 1 >> endobj
trailer << /Root 1 0 R >>
)"));
    EXPECT_EQ(RunRoundTrip(directPage, out, sign + " save-incremental verify").output, "");
}

TEST(RoundTripFailureTest, LeavesTheFileAsItWas) {
    const GTestFile in(GMakeTestPdf(MakeText("/Missing Do"))), out("");
    const TestCommand trip = RunRoundTrip(in, out, "shuffle write-back save");
    EXPECT_EQ(trip.code, 1);
    EXPECT_TRUE(trip.output.starts_with("1111002 ")) << trip.output;
    EXPECT_EQ(TestCommand(std::string("cmp ") + in.GetSystemPath() + " " + out.GetSystemPath()).code, 0);
    EXPECT_EQ(RunRoundTrip(in, out, "no-such-step").code, 2);
}

}  // namespace
