#include "platform/GSystemInfo.h"

#include "platform/GStopwatch.h"
#include "platform/files/TestFolder.h"

using GSystemInfoTest = TestFolder;

TEST_F(GSystemInfoTest, ReportsTheMachine) {
    const GSystemInfo& info = *GSystemInfo::GetGlobal();
    GString report = "Report\n";
    info.AppendHardwareReport(report);
    const std::string text = Text(report);
    EXPECT_TRUE(text.starts_with("Report\nMach kernel version: \tLinux")) << text;
    for (const char* label : {"Processors logically available: \t", "Memory available: \t"}) {
        const size_t value = text.find(label);
        ASSERT_NE(value, text.npos);
        EXPECT_GT(std::stoll(text.substr(value + std::string(label).size())), 0) << label;
    }
    info.AppendSoftwareReport(report);
    EXPECT_EQ(Text(report).find("SystemVersion\tnot available"), text.npos);
    const GPathName file = Write("a");
    EXPECT_EQ(Text(info.FindFileInFolder(At("."), "a")), Text(file));
    EXPECT_TRUE(info.FindFileInFolder(At("."), "b").IsEmpty());
    EXPECT_EQ(info.GetVersionString(file), "No version info present");
    EXPECT_EQ(info.GetVersionString(At("b")), "");
}

TEST(GStopwatch, MeasuresOnlyWhileItRuns) {
    GStopwatch stopwatch;
    EXPECT_EQ(stopwatch.Elapsed(), 0);
    stopwatch.Start();
    while (stopwatch.Elapsed() <= 0) {
    }
    stopwatch.Stop();
    const double measured = stopwatch.Elapsed();
    EXPECT_EQ(stopwatch.Elapsed(), measured);
    stopwatch.Start();
    EXPECT_GE(stopwatch.Elapsed(), measured);
    stopwatch.Reset();
    EXPECT_EQ(stopwatch.Elapsed(), 0);
}
