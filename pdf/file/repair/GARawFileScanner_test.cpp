#include "pdf/file/repair/GARawFileScanner.h"

#include <gtest/gtest.h>

#include "pdf/file/GTestPdf.h"
#include "pdf/file/repair/GARawObjectReader.h"
#include "pdf/file/storage/GANativePDFFile.h"

namespace {

using Event = GARawFileScanner::Event;
using State = GARawObjectReader::State;

std::string ScanAll(const std::string& text) {
    const GTestFile onDisk("%PDF-1.4\n" + text);
    GANativePDFFile file(onDisk.GetPath());
    GARawFileScanner scanner(file);
    std::string found;
    for (Event event = scanner.Next(); event != Event::EndOfFile; event = scanner.Next()) {
        if (event == Event::ObjectHeader) {
            found += std::to_string(scanner.GetNumber()) + "," + std::to_string(scanner.GetGeneration()) + " ";
        } else {
            found += event == Event::Trailer ? "trailer " : "xref ";
        }
    }
    return found;
}

TEST(GARawFileScanner, StopsAtWhatLooksLikeABeginning) {
    const std::pair<std::string, std::string> cases[] = {
        {"1 0 obj<<>>endobj\r2\n3\tobj", "1,0 2,3 "},
        {"1.5 0 obj", ""},
        {"7 8 9 0 obj", "9,0 "},
        {"/Name12 0 obj", "12,0 "},
        {"/trailer /xref 0 6 /startxref", ""},
        {"xref 0 6 xref\n0 6", "xref xref "},
        {"xref\ntrailer", "trailer "},
        {"startxref 0 6", ""},
        {"99999999999999999999 0 obj", "2147483647,0 "},
        // Across the end of a window.
        {std::string(1024 * 1024 - 12, ' ') + "12 0 obj", "12,0 "},
    };
    for (const auto& [text, found] : cases) EXPECT_EQ(ScanAll(text), found) << text.substr(0, 40);
}

TEST(GARawObjectReader, TellsHowObjectsEnd) {
    const struct {
        std::string text;
        State state;
        // What is left of the text.
        std::string rest;
    } cases[] = {
        {"<</A[1 2 0 R<</B(x)>>]/C 3 0 R>>endobj 5", State::Complete, " 5"},
        {"6 0 R endobj", State::Complete, ""},
        {"<</Length 5>>stream\nhello\r\nendstream\nendobj 5", State::Complete, " 5"},
        {"<</Length 4 0 R>>stream\nhello", State::Complete, "hello"},
        {"<</Length 50>>stream\nhello\nendstream endobj", State::NoEnd, "hello\nendstream endobj"},
        {"<</Length -9>>stream\nhello\nendstream endobj", State::NoEnd, "hello\nendstream endobj"},
        {"<<>>stream\nhello\nendstream endobj", State::Unreadable, "hello\nendstream endobj"},
        {"<</A 1>> 2 0 obj", State::NoEnd, "2 0 obj"},
        {"<</A/B", State::Cut, ""},
        {"(a(b)", State::Cut, ""},
        {"<</A>>endobj", State::Unreadable, "endobj"},
        {"<</A 1 endobj", State::Unreadable, ""},
        {std::string(100000, '[') + "endobj", State::Unreadable, std::string(100000 - 257, '[') + "endobj"},
    };
    for (const auto& c : cases) {
        const GTestFile onDisk(c.text);
        GANativePDFFile file(onDisk.GetPath());
        GAFileWindow window(file);
        const GARawObjectReader::Object object = GARawObjectReader(window).ReadObjectAt(0);
        EXPECT_EQ(object.state, c.state) << c.text.substr(0, 50);
        EXPECT_EQ(c.text.substr(object.end), c.rest) << c.text.substr(0, 50);
    }
}

TEST(GARawObjectReader, LooksAtTheKeysOfTheObjectItself) {
    const GTestFile onDisk("<</A<</Type/Pages/Root 1>>/Type/Catalog/Prev 3 0 R/XRefStm 7/B/Linearized>>");
    GANativePDFFile file(onDisk.GetPath());
    GAFileWindow window(file);
    const GARawObjectReader::Object object = GARawObjectReader(window).ReadObjectAt(0);
    EXPECT_TRUE(object.HasType("Catalog"));
    EXPECT_TRUE(object.Has(GARawObjectReader::kPrev));
    EXPECT_FALSE(object.HasInteger(GARawObjectReader::kPrev));
    EXPECT_EQ(object.values[GARawObjectReader::kXRefStm].integer, 7);
    EXPECT_FALSE(object.Has(GARawObjectReader::kRoot));
    EXPECT_FALSE(object.Has(GARawObjectReader::kLinearized));
}

}  // namespace
