#include "platform/GProcessInfo.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/TestProcess.h"
#include "platform/files/TestFolder.h"

using GProcessInfoTest = TestFolder;

TEST_F(GProcessInfoTest, KnowsWhoIsRunning) {
    GProcessInfo& info = *GProcessInfo::GetGlobal();
    EXPECT_TRUE(info.IsProcessRunning(getpid()));
    EXPECT_TRUE(info.IsProcessRunning(1));
    EXPECT_FALSE(info.IsProcessRunning(0));
    EXPECT_FALSE(info.IsProcessRunning(-1));

    const pid_t child = fork();
    if (child == 0) {
        pause();
        _exit(0);
    }
    EXPECT_TRUE(info.GetChildProcesses(getpid()).Contains(child));
    kill(child, SIGKILL);
    // Ended, but not yet collected.
    siginfo_t ended;
    waitid(P_PID, static_cast<id_t>(child), &ended, WEXITED | WNOWAIT);
    EXPECT_FALSE(info.IsProcessRunning(child));
    waitpid(child, nullptr, 0);
    EXPECT_FALSE(info.IsProcessRunning(child));

    GArray<int32_t> found;
    info.FindProcessesByName(GPathName(std::filesystem::read_symlink("/proc/self/exe").c_str()).GetFileName(), found,
                             true);
    EXPECT_TRUE(found.Contains(getpid()));
}

TEST_F(GProcessInfoTest, GivesNoFileTheNumberOfAStandardStream) {
    TestProcess process([](const TestProcess&) {
        GFoundationTerminate();
        for (const int stream : {STDIN_FILENO, STDOUT_FILENO, STDERR_FILENO}) close(stream);
        GFoundationInit();
        EXPECT_GT(open("/dev/null", O_RDONLY), STDERR_FILENO);
    });
    EXPECT_TRUE(process.EndsWell());
}
