#include <gtest/gtest.h>

#include "pdf/file/GTestPdf.h"
#include "pdf/file/storage/GANativePDFFile.h"
#include "pdf/objects/GAException.h"

namespace {

constexpr int64_t kFails = -1;

template <class Find>
int64_t FindIn(const std::string& bytes, Find find) {
    const GTestFile onDisk(bytes);
    GANativePDFFile file(onDisk.GetPath());
    try {
        return find(file);
    } catch (const GASimpleException&) {
        return kFails;
    }
}

TEST(GAPDFFile, FindsTheHeader) {
    const std::pair<std::string, int64_t> cases[] = {
        {"%PDF-1.4", 0},
        {std::string(37, 'x') + "%PDF-1.4", 37},
        {std::string(1043, 'x') + "%PDF-", 1043},
        {std::string(1044, 'x') + "%PDF-", kFails},
        {"%!PS-Adobe-3.0 PDF-1.3\n%", 0},
        {"%!PS-Adobe-3.0\n%PDF-1.3", 15},
        {"%!PS-Adobe-3.0\n%%Title: x PDF-1.3", kFails},
        {"", kFails},
    };
    for (const auto& [bytes, offset] : cases) {
        EXPECT_EQ(FindIn(bytes, [](GAPDFFile& file) { return file.CheckHeader(); }), offset) << bytes;
    }
}

TEST(GAPDFFile, FindsTheNewestCrossReference) {
    const std::pair<std::string, int64_t> cases[] = {
        {"startxref\n1234\n%%EOF", 1234},
        {"startxref\r\n  1234", 1234},
        {"startxref 7 %%EOF startxref 8 %%EOF", 8},
        {"startxref 0", kFails},
        {"startxref\n-5", kFails},
        {"startxref", kFails},
        {"startxref 9" + std::string(1020, ' '), kFails},
        {"startxref 9 %%EOF" + std::string(9000, '\0'), 9},
        {std::string(9000, '\0'), kFails},
        {"no such word", kFails},
    };
    for (const auto& [bytes, offset] : cases) {
        EXPECT_EQ(FindIn(bytes, [](GAPDFFile& file) { return file.FindStartXRef(file.GetSize()); }), offset) << bytes;
    }
}

TEST(GAPDFFile, FindsTheTrailerBehindTheCrossReference) {
    const std::string start = "%PDF-1.4 trailer ttrailer" + std::string(9000, 't');
    EXPECT_EQ(FindIn(start + "trailer<<>> startxref 20", [](auto& file) { return file.FindTrailer(file.GetSize()); }),
              static_cast<int64_t>(start.size()) + 7);
    EXPECT_EQ(FindIn("%PDF-1.4 startxref 3", [](auto& file) { return file.FindTrailer(file.GetSize()); }), 0);
}

}  // namespace
