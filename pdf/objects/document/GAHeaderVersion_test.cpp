#include "pdf/objects/document/GAHeaderVersion.h"

#include <gtest/gtest.h>

#include <string>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GMemoryInStream.h"

namespace {

TEST(GAHeaderVersionTest, FindsTheVersion) {
    const std::string junk(200, 'x');
    const struct {
        std::string header;
        GAHeaderVersion expected;
    } cases[] = {
        {"%PDF-1.7\n", {1, 7, 5, 3}},
        {"%PDF-1.10\n", {1, 10, 5, 4}},
        {"%PDF-12.3", {12, 3, 5, 4}},
        {junk + "%PDF-1.4", {1, 4, 205, 3}},
        {"%PDF-x %PDF-1.3", {1, 3, 12, 3}},
        {"%!PS-Adobe-3.0 PDF-1.2\n", {1, 2, 19, 3}},
        {"%!PS-Adobe-3.0\n", {}},
        {std::string(1056, 'x') + "%PDF-1.4", {}},
        {"", {}},
    };
    for (auto& c : cases) {
        GBuffer bytes(std::string_view(c.header));
        GMemoryInStream stream(bytes);
        GAHeaderVersion found;
        ASSERT_EQ(found.Find(stream), c.expected.length != 0) << c.header;
        if (c.expected.length == 0) continue;
        EXPECT_EQ(found.major, c.expected.major) << c.header;
        EXPECT_EQ(found.minor, c.expected.minor) << c.header;
        EXPECT_EQ(found.offset, c.expected.offset) << c.header;
        EXPECT_EQ(found.length, c.expected.length) << c.header;
    }
}

TEST(GAHeaderVersionTest, FillsUpToTheOldWidth) {
    GBuffer text;
    GAFormatVersion(1, 3, 5, text);
    EXPECT_EQ(text, "1.3  ");
}

TEST(GAPermissionBitsTest, FollowTheRevision) {
    EXPECT_EQ(GAPermissionBits(0, {.modify = true}), -1);
    EXPECT_EQ(static_cast<uint32_t>(GAPermissionBits(0, {})), 0xFFFFFFDB);
    EXPECT_EQ(GAPermissionBits(1, {.print = true}), 0);
    EXPECT_EQ(GAPermissionBits(2, {.print = true}), 0x03);
    EXPECT_EQ(GAPermissionBits(3, {.print = true}), 0x01);
    EXPECT_EQ(GAPermissionBits(3, {.copy = true, .annotate = true, .owner = true}), 0x198);
}

}  // namespace
