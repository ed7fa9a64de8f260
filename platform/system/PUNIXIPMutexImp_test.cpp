#include "platform/system/PUNIXIPMutexImp.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>

#include <list>

#include "platform/TestProcess.h"
#include "platform/files/TestFolder.h"

class PUNIXIPMutexImpTest : public TestFolder {
  protected:
    ~PUNIXIPMutexImpTest() override { PUNIXIPMutexImp::RemoveName(name_); }

    std::string GetFile() const { return "/dev/shm/" + std::string(name_.GetView()); }
    bool IsNamed() const { return std::filesystem::exists(GetFile()); }
    void WriteSegment(const std::string& content) const { std::ofstream(GetFile(), std::ios::binary) << content; }

    const GBuffer name_ = GBuffer(("TesMtx" + std::to_string(getpid())).c_str());
};

TEST_F(PUNIXIPMutexImpTest, ChecksNames) {
    const std::string longest = std::string(name_.GetView()) + std::string(29 - name_.GetLength(), 'x');
    EXPECT_EQ(CodeThrownBy([&] { PUNIXIPMutexImp mutex(GBuffer(longest.c_str())); }), 0);
    EXPECT_EQ(CodeThrownBy([&] { PUNIXIPMutexImp mutex(GBuffer((longest + "x").c_str())); }), 40201);
    EXPECT_EQ(CodeThrownBy([] { PUNIXIPMutexImp mutex(GBuffer{}); }), 40201);
}

TEST_F(PUNIXIPMutexImpTest, BelongsToOneUserAndGoesWithItsLastHandle) {
    {
        PUNIXIPMutexImp first(name_);
        {
            PUNIXIPMutexImp second(name_);
            struct stat status;
            ASSERT_EQ(stat(GetFile().c_str(), &status), 0);
            EXPECT_EQ(status.st_mode & 0777, 0600u);
            EXPECT_EQ(status.st_size, 80);
        }
        EXPECT_TRUE(IsNamed());
    }
    EXPECT_FALSE(IsNamed());
}

TEST_F(PUNIXIPMutexImpTest, ExcludesFiftyProcessesThatOpenItAtOnce) {
    constexpr int kProcesses = 50;
    constexpr int kRounds = 20;
    auto* const counter = static_cast<volatile int*>(
        mmap(nullptr, sizeof(int), PROT_READ | PROT_WRITE, MAP_SHARED | MAP_ANONYMOUS, -1, 0));
    std::list<TestProcess> processes;
    for (int i = 0; i < kProcesses; ++i)
        processes.emplace_back([&](const TestProcess&) {
            for (int round = 0; round < kRounds; ++round) {
                PUNIXIPMutexImp mutex(name_);
                mutex.Lock();
                const int seen = *counter;
                usleep(10);
                *counter = seen + 1;
                mutex.Unlock();
            }
        });
    for (TestProcess& process : processes) EXPECT_TRUE(process.EndsWell());
    EXPECT_EQ(*counter, kProcesses * kRounds);
    EXPECT_FALSE(IsNamed());
}

TEST_F(PUNIXIPMutexImpTest, IsTakenOverFromAKilledProcess) {
    TestProcess holder([&](const TestProcess& self) {
        PUNIXIPMutexImp mutex(name_);
        mutex.Lock();
        self.ReportAndWait();
    });
    holder.WaitForReport();
    PUNIXIPMutexImp mutex(name_);
    holder.Kill();
    mutex.Lock();
    mutex.Unlock();
}

TEST_F(PUNIXIPMutexImpTest, ReplacesWhatADyingCreatorLeft) {
    for (const std::string& left : {std::string(), std::string(80, '\0')}) {
        WriteSegment(left);
        PUNIXIPMutexImp mutex(name_);
        mutex.Lock();
        mutex.Unlock();
    }
}

TEST_F(PUNIXIPMutexImpTest, RefusesAnotherVersion) {
    const std::string segment = std::string("XTUM\2\0\0\0\1\0\0\0", 12) + std::string(68, '\0');
    WriteSegment(segment);
    EXPECT_EQ(CodeThrownBy([&] { PUNIXIPMutexImp mutex(name_); }), 40154);
    EXPECT_EQ(Read(GPathName(GetFile().c_str())), segment);
}
