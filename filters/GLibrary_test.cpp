#include "filters/GLibrary.h"

#include <gtest/gtest.h>

#include "foundation/signals/GProgress.h"
#include "platform/GClipboard.h"

TEST(GLibrary, StopsWithTheLastStop) {
    ASSERT_TRUE(GLibraryInitialize());
    ASSERT_TRUE(GLibraryInitialize());
    GLibraryTerminate();
    ASSERT_NE(GClipboard::GetGlobal(), nullptr);
    GClipboard::GetGlobal()->SetText("a\nb");
    EXPECT_EQ(GClipboard::GetGlobal()->GetText(), "a\rb");
    EXPECT_EQ(GClipboard::GetGlobal()->GetTextLength(), 3);
    GLibraryTerminate();
    EXPECT_EQ(GClipboard::GetGlobal(), nullptr);
    EXPECT_EQ(GProgressCenter::GetGlobal(), nullptr);
}
