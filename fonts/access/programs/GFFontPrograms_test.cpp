#include "fonts/access/programs/GFFontPrograms.h"

#include <gtest/gtest.h>

#include <array>

#include "fonts/access/GFTestFonts.h"
#include "fonts/access/GFTestType1Fonts.h"
#include "fonts/access/programs/GFFontCollection.h"
#include "fonts/access/programs/GFFontType1.h"
#include "platform/files/TestFolder.h"

namespace {

using Lengths = std::array<int32_t, 3>;
using FontPrograms = TestFolder;

const std::string kText = "%!PS-AdobeFont: eexec follows\ncurrentfile eexec\n";

std::string Clean(const std::string& program) {
    return std::string(GFCleanType1(GBuffer(std::string_view(program))).GetView());
}

Lengths GetLengths(const std::string& program) {
    Lengths lengths = {};
    GFGetType1Lengths(GBuffer(std::string_view(program)), lengths[0], lengths[1], lengths[2]);
    return lengths;
}

uint32_t Read32(const std::string& bytes, size_t at) {
    return GReadBigEndian32(reinterpret_cast<const uint8_t*>(bytes.data()) + at);
}

uint32_t Sum(const std::string& bytes, size_t at, size_t length) {
    uint32_t sum = 0;
    for (size_t i = at; i < at + length; i += 4) sum += Read32(bytes, i);
    return sum;
}

// A collection that has one font twice. Its directory moves behind the tables, which so keep their places.
std::string Collect(std::string font) {
    font.resize((font.size() + 3) & ~size_t{3});
    const std::string member = BigEndian(static_cast<uint32_t>(font.size()), 4);
    font += font.substr(0, 12 + 16 * (Read32(font, 4) >> 16));
    return font.replace(0, 20, "ttcf" + Words({1, 0, 0, 2}) + member + member);
}

std::string GetMemberProgram(const std::string& collection) {
    std::unique_ptr<GInStream> stream;
    GNameKey kind;
    GFFontCollection(ParseFontBytes(collection)).GetFont(1).GetFontProgram(stream, kind);
    GBuffer bytes;
    stream->Read(bytes, 1 << 20);
    return std::string(bytes.GetView());
}

}  // namespace

TEST_F(FontPrograms, KeepTheZerosThatEndTheEncryptedPart) {
    const std::string trailer = GFTestType1Font::GetTrailer();
    const std::string shorter = trailer.substr(65);
    EXPECT_EQ(Clean(kText + "ABCDEF10\n" + trailer), kText + "\xAB\xCD\xEF\x10" + trailer);
    EXPECT_EQ(Clean(kText + "ABCDEF00\n" + trailer), kText + "\xAB\xCD\xEF" + '\0' + trailer);
    EXPECT_EQ(Clean(kText + "ABCDEF10\n" + shorter), kText + "\xAB\xCD\xEF\x10\n" + shorter);
    EXPECT_EQ(GetLengths(kText + "\xAB\xCD\xEF" + '0' + trailer), (Lengths{48, 4, 532}));
}

TEST_F(FontPrograms, BelieveTheHeadersOfSegments) {
    const auto segment = [](char kind, const std::string& bytes) {
        return std::string{'\x80', kind} + BigEndian(__builtin_bswap32(static_cast<uint32_t>(bytes.size())), 4) + bytes;
    };
    const std::string program =
        segment(1, kText) + segment(2, "ABCD") + segment(2, "E0") + segment(1, "cleartomark") + "\x80\x03";
    EXPECT_EQ(Clean(program), kText + "ABCDE0cleartomark");
    EXPECT_EQ(GetLengths(program), (Lengths{48, 6, 11}));
}

TEST_F(FontPrograms, OfCollectionsAreSoundFilesOfOneFont) {
    for (const std::string& font :
         {GFTestFont().Build(), Read("/usr/share/fonts/opentype/urw-base35/NimbusSans-Regular.otf")}) {
        const std::string program = GetMemberProgram(Collect(font));
        ASSERT_EQ(program.substr(0, 6), font.substr(0, 6));
        EXPECT_EQ(Sum(program, 0, program.size()), 0xB1B0AFBA);
        const size_t head = program.find("head");
        const size_t at = Read32(program, head + 8);
        EXPECT_EQ(Read32(program, head + 4), Sum(program, at, Read32(program, head + 12)) - Read32(program, at + 8));
    }
}

TEST_F(FontPrograms, DoNotGrowByTablesThatOverlap) {
    GFTestFont font;
    font.tables["zzzz"] = std::string(1 << 20, 'x');
    for (int32_t i = 1000; i < 1300; ++i) font.tables[std::to_string(i)] = "1234";
    std::string bytes = font.Build();
    const std::string large = bytes.substr(bytes.find("zzzz") + 8, 8);
    for (size_t i = 0; i < 300; ++i) bytes.replace(12 + 16 * i + 8, 8, large);
    EXPECT_EQ(CodeThrownBy([&] { GetMemberProgram(Collect(bytes)); }), kGFFormatNotSupported);
}
