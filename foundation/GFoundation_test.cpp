#include "foundation/GFoundation.h"

#include <gtest/gtest.h>

#include "foundation/messages/GStringTables.h"
#include "foundation/signals/GProgress.h"
#include "platform/GProcessInfo.h"
#include "platform/messaging/GIPCManager.h"

static bool IsStarted() {
    return GProgressCenter::GetGlobal() && GProcessInfo::GetGlobal() && GetIPCManager();
}

TEST(GFoundation, LivesFromTheFirstStartToTheLastStop) {
    GFoundationTerminate();
    EXPECT_FALSE(IsStarted());
    for (int i = 0; i < 2; ++i) {
        EXPECT_TRUE(GFoundationInit());
        EXPECT_TRUE(GFoundationInit());
        GFoundationTerminate();
        EXPECT_TRUE(IsStarted());
        EXPECT_EQ(GGetString(2451), "Out of memory");
        EXPECT_EQ(GGetString(7000), "PDF Files");
        GFoundationTerminate();
        EXPECT_FALSE(IsStarted());
        EXPECT_EQ(GGetString(2451), "");
    }
}
