#include "platform/GCommandArgs.h"

#include "platform/files/TestFolder.h"

TEST(GCommandArgs, CleansArgumentsUp) {
    const char* const argv[] = {"program", "", "\"abc\"", "\"ab", "\"a", "\"\"", "a\\tb", "\xC3\xA9"};
    const GCommandArgs resolved(8, argv, true);
    const GArray<GString> expected = {"program", "abc", "a", "\"a", "\"\"", "a\tb"};
    ASSERT_EQ(resolved.GetArguments().GetCount(), 7);
    for (int32_t i = 0; i < expected.GetCount(); ++i) EXPECT_EQ(resolved.GetArguments()[i], expected[i]) << i;
    EXPECT_EQ(Text(GPathName(resolved.GetArguments()[6])), "\xC3\xA9");
    EXPECT_EQ(GCommandArgs(8, argv, false).GetArguments()[5], "a\\tb");
}
