#include "platform/files/GFileFormat.h"

#include "foundation/streams/GMemoryInStream.h"
#include "platform/files/TestFolder.h"

static std::string Big(uint32_t value, int width) {
    std::string bytes;
    for (int shift = 8 * (width - 1); shift >= 0; shift -= 8) bytes += static_cast<char>(value >> shift);
    return bytes;
}

// A font whose tables all begin right behind the directory.
static std::string Font(const std::string& version, const std::vector<std::string>& tags) {
    const uint32_t count = static_cast<uint32_t>(tags.size());
    std::string font = version + Big(count, 2) + std::string(6, '\0');
    for (const std::string& tag : tags) font += tag + Big(0, 4) + Big(12 + 16 * count, 4) + Big(4, 4);
    return font + "data";
}

static std::vector<int32_t> FormatsOf(const std::string& content) {
    GBuffer bytes(content);
    GMemoryInStream stream(bytes);
    std::vector<int32_t> formats;
    for (int32_t kind = -1; kind <= 23; ++kind)
        if (GDetectFileFormat(stream, kind)) formats.push_back(kind);
    return formats;
}

TEST(GFileFormat, IsToldByContent) {
    const std::string trueType("\0\1\0\0", 4);
    const std::vector<std::string> common = {"cmap", "head", "hhea", "hmtx", "maxp", "post"};
    const auto with = [&](std::vector<std::string> more) {
        more.insert(more.begin(), common.begin(), common.end());
        return more;
    };
    const std::string preview = std::string("\xC5\xD0\xD3\xC6\x0C\0\0\0", 8) + "xxxx";
    struct Case {
        std::string content;
        std::vector<int32_t> formats;
    };
    const Case cases[] = {
        {"", {}},
        {std::string(4000, ' ') + "%PDF-", {2}},
        {std::string(5000, ' ') + "%PDF-", {}},
        {"%!PS-Adobe-3.0\n", {3}},
        {"%!PS-Adobe-3.0 EPSF-3.0\n", {3, 4}},
        {preview + "%!PS-Adobe-3.0 EPSF-3.0\n", {3, 4}},
        {"%!PS-Adobe-3.0 Resource-CMap\n", {3, 9}},
        {"\xFF\xD8\xFF\xE0", {5}},
        {"\xFF\xD8\xFF\xE1", {}},
        {"GIF89a", {6}},
        {std::string("II*\0", 4), {7}},
        {std::string("BM\x08\0\0\0??", 8), {8}},
        {"\x80%!PS-AdobeFont", {3, 11}},
        {"%!FontType1 BlendDesignPositions", {10, 12}},
        {Font("OTTO", with({"CFF ", "name"})), {13}},
        {Font(trueType, with({"glyf", "loca"})), {14}},
        {Font(trueType, with({"glyf", "loca", "CFF "})), {15}},
        {Font("OTTO", with({"glyf", "loca", "CFF "})), {15}},
        {Font("true", with({"glyf", "loca", "name"})), {18}},
        {Font("typ1", {"TYP1"}), {17}},
        {Font("typ1", {}), {}},
        {"ttcf" + Big(0x10000, 4) + Big(1, 4) + "xxxxxx", {16}},
        {Big(128, 4) + std::string(124, 'x'), {20}},
        {Big(126, 4) + std::string(122, 'x'), {}},
        {"StartFontMetrics", {21}},
        {"<?xml version", {22}},
    };
    for (const Case& c : cases) EXPECT_EQ(FormatsOf(c.content), c.formats) << c.content.substr(0, 40);
}

// One resource "name" of 4 bytes; the map follows the data and ends before the stream does.
static std::string ResourceFork(uint32_t dataLength, uint32_t resources) {
    const std::string data = Big(dataLength, 4) + "data";
    const std::string references = Big(128, 2) + Big(0, 2) + Big(0, 4) + Big(0, 4);
    const std::string types = Big(0, 2) + "TEXT" + Big(resources - 1, 2) + Big(10, 2);
    const std::string map = std::string(24, '\0') + Big(30, 2) + Big(52, 2) + Big(0, 2) + types + references + "\4name";
    return Big(16, 4) + Big(24, 4) + Big(8, 4) + Big(static_cast<uint32_t>(map.size()), 4) + data + map;
}

TEST(GFileFormat, ChecksTheLayoutOfResourceForks) {
    EXPECT_EQ(FormatsOf(ResourceFork(4, 1)), std::vector<int32_t>{19});
    EXPECT_TRUE(FormatsOf(ResourceFork(999, 1)).empty());
    EXPECT_TRUE(FormatsOf(ResourceFork(4, 60)).empty());
    EXPECT_TRUE(FormatsOf(std::string(16, '\0')).empty());
    EXPECT_TRUE(FormatsOf(ResourceFork(4, 1).substr(0, 60)).empty());
}
