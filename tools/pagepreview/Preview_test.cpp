// What the host program relies on: lines on standard output, exit codes, and that exactly the named file appears.

#include <gmock/gmock.h>

#include <set>

#include "pdf/file/GTestPdf.h"
#include "tools/pagepreview/TestPreview.h"

namespace {

std::string MakePage(const std::string& entries = "/MediaBox [0 0 100 100]",
                     const std::string& content = "1 0 0 rg 0 0 100 100 re f") {
    return GMakeTestPdf(
        "1 0 obj << /Type /Catalog /Pages 2 0 R >> endobj\n"
        "2 0 obj << /Type /Pages /Kids [3 0 R] /Count 1 >> endobj\n"
        "3 0 obj << /Type /Page /Parent 2 0 R /Contents 4 0 R " +
        entries +
        " >> endobj\n"
        "4 0 obj << /Length @ >> stream\n" +
        content +
        "\nendstream endobj\n"
        "trailer << /Root 1 0 R >>\n");
}

// Width and height as the frame header of a baseline JPEG file names them.
std::pair<int, int> GetSizeOfJPEG(const std::string& bytes) {
    const size_t frame = bytes.find("\xff\xc0");
    if (bytes.substr(0, 2) != "\xff\xd8" || frame == bytes.npos) return {};
    const auto number = [&](size_t at) {
        return static_cast<uint8_t>(bytes[frame + at]) * 256 + static_cast<uint8_t>(bytes[frame + at + 1]);
    };
    return {number(7), number(5)};
}

}  // namespace

TEST_F(TestPreview, ArgumentsThatAreNotTwoPathsAreRefused) {
    const std::string path = GProtectText(Write("a.pdf", MakePage()));
    const struct {
        std::vector<std::string> arguments;
        const char* line;
    } cases[] = {
        {{}, "Not valid command line parameters.\n"},
        {{path}, "Not valid command line parameters.\n"},
        {{path, ""}, "Not valid command line parameters.\n"},
        {{path, path, path}, "Not valid command line parameters.\n"},
        {{path, "no hexadecimal text"}, "Input or output file is not specified.\n"},
        {{"zz", path}, "Input or output file is not specified.\n"},
    };
    for (const auto& [arguments, line] : cases) {
        const Result result = Start(arguments);
        EXPECT_EQ(result.code, 1);
        EXPECT_EQ(result.output, line);
    }
    EXPECT_EQ(GetNames(), std::vector<std::string>{"a.pdf"});
}

TEST_F(TestPreview, InputsThatAreNoDocumentsFailWithoutAnOutput) {
    const std::string missing = At("missing.pdf");
    Result result = Preview(missing, At("out.jpg"));
    EXPECT_EQ(result.code, 1);
    EXPECT_EQ(result.output, "file/folder does not exist: " + missing + "\n");

    std::filesystem::create_directory(At("folder"));
    result = Preview(At("folder"), At("out.jpg"));
    EXPECT_EQ(result.code, 1);
    EXPECT_EQ(result.output, "file/folder does not exist: " + At("folder") + "\n");

    for (const char* content : {"", "Dear reader,\n\nthis is a letter.\n", "%PDF-1.7\n", "%PDF-"}) {
        result = Preview(Write("letter.txt", content), At("out.jpg"));
        EXPECT_EQ(result.code, 1);
        EXPECT_THAT(result.output, testing::MatchesRegex("Processing letter.txt\n    Exception: [^\n]+:\n"));
    }
    EXPECT_EQ(GetNames(), (std::vector<std::string>{"folder", "letter.txt"}));
}

TEST_F(TestPreview, TheDocumentIsNeverOverwritten) {
    const std::string document = MakePage();
    const std::string path = Write("a.pdf", document);
    std::filesystem::create_symlink(path, At("link.jpg"));
    std::filesystem::create_hard_link(path, At("twin.jpg"));
    for (const char* output : {"a.pdf", "link.jpg", "twin.jpg"}) {
        const Result result = Preview(path, At(output));
        EXPECT_EQ(result.code, 1) << output;
        EXPECT_THAT(result.output, testing::MatchesRegex("Processing a.pdf\n    Exception on page 0: [^\n]+:\n"));
        EXPECT_EQ(Read("a.pdf"), document) << output;
    }
}

TEST_F(TestPreview, AnOutputThatCanNotBeWrittenIsReported) {
    const std::string path = Write("a.pdf", MakePage());
    std::filesystem::create_directory(At("folder"));
    for (const std::string& output : {At("folder"), std::string("/dev/full"), std::string("/proc/none/out.jpg")}) {
        const Result result = Preview(path, output);
        EXPECT_EQ(result.code, 1) << output;
        EXPECT_THAT(result.output, testing::MatchesRegex("Processing a.pdf\n    Exception on page 0: [^\n]+:\n"));
    }
}

// A page without what the disk didn't give back would pass for the whole page.
TEST_F(TestPreview, ADiskThatFailsIsNoDamage) {
    const std::string font =
        " /Font << /F << /Type /Font /Subtype /TrueType /BaseFont /None /FontDescriptor "
        "<< /Type /FontDescriptor /FontFile2 6 0 R >> >> >>";
    const std::string document = MakePage(
        "/MediaBox [0 0 100 100] /Resources << /XObject << /I 5 0 R >>" + font + " >>",
        "BT /F 20 Tf 10 10 Td (text) Tj ET 50 0 0 50 0 0 cm /I Do\nendstream endobj\n"
        "5 0 obj << /Subtype /Image /Width 9 /Height 1 /ColorSpace /DeviceGray /BitsPerComponent 8 /Length @ >> "
        "stream\nnine grey\nendstream endobj\n"
        "6 0 obj << /Length @ >> stream\nno font");
    const std::string path = Write("a.pdf", document);
    ASSERT_EQ(Preview(path, At("a.jpg")).code, 0);
    for (const char* data : {"BT", "nine", "no font"}) {
        unreadable_ = static_cast<uint32_t>(document.find(data));
        const Result result = Preview(path, At("a.jpg"));
        EXPECT_EQ(result.code, 1) << data;
        EXPECT_THAT(result.output, testing::HasSubstr("Exception on page 0: ")) << data;
    }
}

TEST_F(TestPreview, FilesKeepExactlyTheNamesThatTheyAreGiven) {
    const std::string names[] = {
        "with a blank",    "\xf0\x9f\x8e\xa8 emoji", "e\xcc\x81 decomposed",
        "\xe9 in Latin-1", "back\\slash \"quotes\"", "colon:",
    };
    for (const std::string& name : names) {
        const Result result = Preview(Write(name + ".pdf", MakePage()), At(name + ".jpg"));
        EXPECT_EQ(result.code, 0) << result.output;
        EXPECT_TRUE(std::filesystem::remove(At(name + ".jpg"))) << name;
        EXPECT_TRUE(std::filesystem::remove(At(name + ".pdf"))) << name;
        EXPECT_EQ(GetNames(), std::vector<std::string>{}) << name;
    }
}

TEST_F(TestPreview, FoldersOfTheOutputAreCreatedAndAnOldFileIsReplaced) {
    const std::string path = Write("a.pdf", MakePage());
    ASSERT_EQ(Preview(path, At("new/folder/a.jpg")).code, 0);
    const std::string picture = Read("new/folder/a.jpg");
    const auto modeOf = [&](const char* name) {
        return static_cast<int>(std::filesystem::status(At(name)).permissions());
    };
    EXPECT_EQ(modeOf("new/folder/a.jpg"), 0600);
    Write("old.jpg", std::string(100'000, 'x'));
    std::filesystem::permissions(At("old.jpg"), std::filesystem::perms(0664));
    ASSERT_EQ(Preview(path, At("old.jpg")).code, 0);
    EXPECT_EQ(modeOf("old.jpg"), 0664);
    EXPECT_EQ(Read("old.jpg"), picture);
}

TEST_F(TestPreview, TheLongerSideHas128Pixels) {
    const struct {
        const char* entries;
        std::pair<int, int> size;
    } cases[] = {
        {"/MediaBox [0 0 595 842]", {90, 128}},
        {"/MediaBox [0 0 842 595]", {128, 90}},
        {"/MediaBox [0 0 612 792]", {98, 128}},
        {"/MediaBox [0 0 50 50]", {128, 128}},
        {"/MediaBox [0 0 595 842] /Rotate 90", {128, 90}},
        {"/MediaBox [0 0 595 842] /Rotate -90", {128, 90}},
        {"/MediaBox [0 0 595 842] /CropBox [100 100 200 150]", {128, 64}},
        {"/MediaBox [0 0 1 5000]", {1, 128}},
        {"/MediaBox [0 0 595 842] /CropBox [2000 2000 3000 3000]", {90, 128}},
        // Without a usable box, the page is drawn as letter paper.
        {"", {98, 128}},
        {"/MediaBox [0 0 0 0]", {98, 128}},
        {"/MediaBox [0 0 1000000000 1000000000]", {98, 128}},
        {"/MediaBox [/a (b) null 5]", {98, 128}},
    };
    for (const auto& [entries, size] : cases) {
        const Result result = Preview(Write("a.pdf", MakePage(entries)), At("a.jpg"));
        EXPECT_EQ(result.code, 0) << entries << result.output;
        EXPECT_EQ(GetSizeOfJPEG(Read("a.jpg")), size) << entries;
    }
}

TEST_F(TestPreview, AFailureWhilePaintingKeepsWhatWasWritten) {
    const std::string path = Write("a.pdf", MakePage("/MediaBox [0 0 100 100]", "1 0 0 rg 0 0 50 100 re f /None sh"));
    const Result result = Preview(path, At("a.jpg"));
    EXPECT_EQ(GetSizeOfJPEG(Read("a.jpg")), std::make_pair(128, 128)) << result.output;
}

// Neighbours of a stranger's document are none of his business.
TEST_F(TestPreview, AnotherFileIsNeverShown) {
    const std::string path =
        Write("a.pdf", MakePage("/MediaBox [0 0 100 100] /Resources << /XObject << /I 5 0 R >> >>",
                                "100 0 0 100 0 0 cm /I Do\nendstream endobj\n"
                                "5 0 obj << /Subtype /Image /Width 8 /Height 8 /BitsPerComponent 8 "
                                "/ColorSpace /DeviceGray /F (b) /Length @ >> stream\n"));
    std::set<std::string> pictures;
    for (const char shade : {'\0', '\x80'}) {
        Write("b", std::string(64, shade));
        Preview(path, At("a.jpg"));
        pictures.insert(Read("a.jpg"));
    }
    EXPECT_EQ(pictures.size(), 1u);
    EXPECT_FALSE(pictures.contains("")) << "no picture at all";
}

// Its samples are a hole in the file and need no room on the disk.
TEST_F(TestPreview, AnUncompressedImageIsReadToItsEnd) {
    constexpr int64_t kSize = int64_t{40'000} * 40'000;
    const std::string page = MakePage(
        "/MediaBox [0 0 100 100] /Resources << /XObject << /I 5 0 R >> >>",
        "100 0 0 100 0 0 cm /I Do\nendstream endobj\n"
        "5 0 obj << /Subtype /Image /Width 40000 /Height 40000 /BitsPerComponent 8 /ColorSpace /DeviceGray /Length " +
            std::to_string(kSize) + " >> stream\n");
    const size_t samples = page.rfind("\nendstream"), table = page.rfind("startxref\n") + 10;
    const std::string path = Write("a.pdf", page.substr(0, samples));
    std::filesystem::resize_file(path, samples + kSize);
    std::ofstream(path, std::ios::app) << page.substr(samples, table - samples)
                                       << std::stoll(page.substr(table)) + kSize << "\n%%EOF\n";
    seconds_ = 30;
    const Result result = Preview(path, At("a.jpg"));
    EXPECT_EQ(result.code, 0) << result.output;
}

// A host may read the lines only when the program has ended, and a pipe holds 64 KB.
TEST_F(TestPreview, EveryMessageIsPrintedOnce) {
    std::string content;
    for (int i = 0; i < 3000; ++i) content += "/S sh\n";
    const std::string entries = "/MediaBox [0 0 9 9] /Resources << /Shading << /S << /ShadingType 9 >> >> >>";
    const Result result = Preview(Write("a.pdf", MakePage(entries, content)), At("a.jpg"));
    EXPECT_THAT(result.output, testing::MatchesRegex("Processing a.pdf\n[^\n]+\n"));
}
