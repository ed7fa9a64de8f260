#include "foundation/text/GProtectedText.h"

#include <gmock/gmock.h>

#include "foundation/text/GString.h"

namespace {

TEST(GProtectedText, ComesOutAsItWentIn) {
    // The last one is no sound UTF-8, but may be the name of a file.
    for (const char* path : {"/tmp/a b.pdf", "/\xF0\x9F\x98\x80/e\xCC\x81.pdf", "/\xE4.pdf", ""}) {
        EXPECT_EQ(GDecodeProtectedText(GProtectText(path).c_str()).GetBytes(), path);
    }
    EXPECT_EQ(GDecodeProtectedText("3A 4\n4"), GDecodeProtectedText("3a44"));
}

TEST(GProtectedText, IsEmptyWhenDamaged) {
    GString text(GProtectText("/tmp/a.pdf").c_str());
    EXPECT_TRUE(GDecodeProtectedText(text + "g").IsEmpty());
    EXPECT_TRUE(GDecodeProtectedText(GString("\xC3\xA4") + text).IsEmpty());
}

}  // namespace
