#include "platform/messaging/GIPCChannel.h"

#include <sys/stat.h>

#include <set>

#include "platform/TestProcess.h"
#include "platform/files/TestFolder.h"
#include "platform/messaging/GIPCRegistry.h"

// A mailbox of a name that no other test has.
class GIPCChannelTest : public TestFolder {
  protected:
    using Messages = GArray<GSharedObject<GIPCMessage>>;

    ~GIPCChannelTest() override { GIPCChannel::RemoveMailbox(getpid(), kID); }

    std::unique_ptr<GIPCChannel> Create() const { return GIPCChannel::CreateMailbox(getpid(), kID); }
    std::string GetFile(const char* kind) const {
        return std::string("/dev/shm/") + kind + "P" + std::to_string(getpid()) + "MQ" + std::to_string(kID);
    }
    int CountFiles() const {
        return std::filesystem::exists(GetFile("TesShD")) + std::filesystem::exists(GetFile("TesShL"));
    }
    static Messages ReadAll(GIPCChannel& mailbox) {
        Messages messages;
        mailbox.ReadMessages(messages);
        return messages;
    }
    static void WriteAt(GIPCChannel& mailbox, int32_t offset, int32_t value) {
        mailbox.SetCursor(offset);
        mailbox.WriteInt32(value);
    }

    static constexpr int32_t kID = 7;
};

TEST_F(GIPCChannelTest, DeliversMessagesInOrderAndOnce) {
    const auto mailbox = Create();
    EXPECT_TRUE(ReadAll(*mailbox).IsEmpty());
    EXPECT_TRUE(mailbox->PostMessage(1, 10, "first"));
    EXPECT_TRUE(mailbox->PostMessage(2, 20, ""));
    EXPECT_TRUE(mailbox->PostMessageOnce(3, 10, "first"));
    EXPECT_TRUE(mailbox->PostMessageOnce(3, 10, "other"));
    const Messages messages = ReadAll(*mailbox);
    ASSERT_EQ(messages.GetCount(), 3);
    EXPECT_EQ(messages[0]->GetSender(), 1);
    EXPECT_EQ(messages[0]->GetPayload(), "first");
    EXPECT_EQ(messages[1]->GetID(), 20);
    EXPECT_EQ(messages[2]->GetPayload(), "other");
    EXPECT_TRUE(ReadAll(*mailbox).IsEmpty());
}

TEST_F(GIPCChannelTest, TakesWhatFitsAndNoByteMore) {
    const auto mailbox = Create();
    GBuffer payload(std::string(32740, 'x'));
    EXPECT_TRUE(mailbox->PostMessage(1, 1, payload));
    EXPECT_FALSE(mailbox->PostMessage(1, 1, ""));
    EXPECT_EQ(ReadAll(*mailbox)[0]->GetPayload(), payload);
    payload.AppendByte('x');
    EXPECT_FALSE(mailbox->PostMessage(1, 1, payload));
    EXPECT_TRUE(ReadAll(*mailbox).IsEmpty());
}

TEST_F(GIPCChannelTest, HasItsMemoryFromTheStart) {
    const auto mailbox = Create();
    struct stat status;
    ASSERT_EQ(stat(GetFile("TesShD").c_str(), &status), 0);
    EXPECT_GE(512 * status.st_blocks, status.st_size);
}

TEST_F(GIPCChannelTest, KeepsMessagesThatComeWhileOthersAreDealtWith) {
    const auto mailbox = Create();
    Messages messages;
    mailbox->PostMessage(1, 1, "dealt with");
    const int32_t end = mailbox->PeekMessages(messages);
    mailbox->PostMessage(1, 2, "later");
    mailbox->RemoveMessages(end);
    ASSERT_EQ(messages.GetCount(), 1);
    messages = ReadAll(*mailbox);
    ASSERT_EQ(messages.GetCount(), 1);
    EXPECT_EQ(messages[0]->GetPayload(), "later");
}

TEST_F(GIPCChannelTest, DropsDamagedMessagesAndAllBehindThem) {
    const auto mailbox = Create();
    constexpr int32_t kEndOffset = 4;
    constexpr int32_t kSecond = 8 + 20 + 4;
    struct Case {
        int32_t offset, value, messagesLeft;
    };
    for (const Case& c : {Case{kSecond + 4, 0, 1}, Case{kSecond + 4, -8, 1}, Case{kSecond + 4, INT32_MAX, 1},
                          Case{kSecond + 16, 5, 1}, Case{kSecond + 16, -1, 1}, Case{kSecond, 99, 2},
                          Case{kEndOffset, -1, 0}, Case{kEndOffset, INT32_MAX, 0}, Case{kEndOffset, kSecond + 6, 1}}) {
        for (const char* payload : {"one!", "two!", "thr!"}) EXPECT_TRUE(mailbox->PostMessage(1, 1, payload));
        WriteAt(*mailbox, c.offset, c.value);
        EXPECT_EQ(ReadAll(*mailbox).GetCount(), c.messagesLeft) << c.offset << " " << c.value;
        EXPECT_TRUE(ReadAll(*mailbox).IsEmpty());
    }
}

TEST_F(GIPCChannelTest, LosesAndDoublesNothingBetweenTwoSenders) {
    constexpr int32_t kMessages = 5000;
    const auto mailbox = Create();
    const auto send = [owner = getpid()](const TestProcess&) {
        const auto target = GIPCChannel::OpenMailbox(owner, kID);
        for (int32_t i = 0; i < kMessages; ++i)
            while (!target->PostMessage(getpid(), i, "payload")) usleep(100);
    };
    TestProcess first(send);
    TestProcess second(send);
    std::set<std::pair<int32_t, int32_t>> received;
    int32_t count = 0;
    while (count < 2 * kMessages) {
        for (const auto& message : ReadAll(*mailbox)) {
            received.emplace(message->GetSender(), message->GetID());
            ++count;
        }
    }
    EXPECT_TRUE(first.EndsWell());
    EXPECT_TRUE(second.EndsWell());
    EXPECT_TRUE(ReadAll(*mailbox).IsEmpty());
    EXPECT_EQ(received.size(), 2u * kMessages);
}

TEST_F(GIPCChannelTest, LeavesNothingBehind) {
    Create();
    EXPECT_EQ(CountFiles(), 0);
    EXPECT_EQ(CodeThrownBy([] { GIPCChannel::OpenMailbox(getpid(), kID); }), 40165);
    EXPECT_EQ(CountFiles(), 0);
    EXPECT_EQ(CodeThrownBy([] { GIPCChannel::CreateMailbox(-1, kID); }), 40162);

    // A killed process can't tidy up; the next one does.
    TestProcess killed([this, owner = getpid()](const TestProcess& self) {
        const auto mailbox = GIPCChannel::CreateMailbox(owner, kID);
        mailbox->PostMessage(1, 1, "old");
        self.ReportAndWait();
    });
    killed.WaitForReport();
    killed.Kill();
    EXPECT_EQ(CountFiles(), 2);
    EXPECT_TRUE(ReadAll(*Create()).IsEmpty());
    EXPECT_EQ(CountFiles(), 0);
}

TEST_F(GIPCChannelTest, KeepsToItsMemoryWhateverSizeIsWrittenThere) {
    const auto mailbox = Create();
    const GBuffer payload(std::string(32740, 'x'));
    for (const int32_t size : {0, INT32_MIN, INT32_MAX}) {
        std::fstream file(GetFile("TesShD"), std::ios::binary | std::ios::in | std::ios::out);
        file.write(reinterpret_cast<const char*>(&size), sizeof size).flush();
        EXPECT_TRUE(mailbox->PostMessage(1, 1, payload)) << size;
        EXPECT_FALSE(mailbox->PostMessage(1, 1, "")) << size;
        EXPECT_EQ(ReadAll(*mailbox).GetCount(), 1) << size;
    }
}

TEST_F(GIPCChannelTest, ReplacesDamagedSegments) {
    for (const size_t size : {size_t{0}, size_t{100}, size_t{4108}, size_t{36876}}) {
        std::ofstream(GetFile("TesShD"), std::ios::binary) << std::string(size, '\x7F');
        const auto mailbox = Create();
        EXPECT_TRUE(mailbox->PostMessage(1, 1, "x"));
        EXPECT_EQ(ReadAll(*mailbox).GetCount(), 1);
    }
}

// All tests share the registry of the test mode, so they take turns.
class GIPCRegistryTest : public TestFolder {
  protected:
    GIPCRegistryTest() : turn_(1, "RegistryTest") { turn_.Lock(); }

  private:
    GIPMutexBase<PUNIXIPMutexImp> turn_;
};

TEST_F(GIPCRegistryTest, FindsMailboxesByProcess) {
    GIPCRegistry registry(true);
    const int32_t first = registry.AddEntry(1001);
    const int32_t second = registry.AddEntry(1002);
    EXPECT_NE(first, 0);
    EXPECT_NE(first, second);
    EXPECT_EQ(GIPCRegistry(true).FindMailboxID(1002), second);
    registry.RemoveEntry(1001, first);
    EXPECT_EQ(registry.FindMailboxID(1001), 0);
    EXPECT_EQ(registry.FindMailboxID(1002), second);
}

TEST_F(GIPCRegistryTest, RefusesMoreThan1024Entries) {
    GIPCRegistry registry(true);
    std::set<int32_t> ids;
    for (int i = 0; i < 1024; ++i) ids.insert(registry.AddEntry(getpid()));
    EXPECT_EQ(ids.size(), 1024u);
    EXPECT_EQ(ids.count(0), 0u);
    EXPECT_EQ(registry.AddEntry(getpid()), 0);
}

TEST_F(GIPCRegistryTest, ClearsAwayWhatKilledProcessesLeft) {
    TestProcess killed([](const TestProcess& self) {
        GIPCRegistry registry(true);
        const auto mailbox = GIPCChannel::CreateMailbox(getpid(), registry.AddEntry(getpid()));
        self.ReportAndWait();
    });
    killed.WaitForReport();
    GIPCRegistry registry(true);
    const int32_t id = registry.FindMailboxID(killed.GetID());
    const std::string file = "/dev/shm/TesShDP" + std::to_string(killed.GetID()) + "MQ" + std::to_string(id);
    const int32_t earlier = registry.AddEntry(getpid());
    const pid_t dead = killed.GetID();
    killed.Kill();
    EXPECT_TRUE(std::filesystem::exists(file));
    registry.RemoveStaleEntries(getpid());
    GIPCChannel::RemoveStaleMailboxes(getpid());
    EXPECT_FALSE(std::filesystem::exists(file));
    EXPECT_EQ(registry.FindMailboxID(dead), 0);
    EXPECT_EQ(registry.FindMailboxID(getpid()), 0) << earlier;
}
