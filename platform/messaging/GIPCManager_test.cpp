#include "platform/messaging/GIPCManager.h"

#include "platform/files/TestFolder.h"
#include "platform/messaging/GIPCRegistry.h"

class Recorder : public GIPCReceiver {
  public:
    explicit Recorder(GIPCReceiver* toRemove = nullptr) : toRemove_(toRemove) {}
    void Receive(const GIPCMessage& message) override {
        received += std::string(message.GetPayload().GetView());
        if (toRemove_) GetIPCManager()->UnregisterReceiver(toRemove_);
    }
    std::string received;

  private:
    GIPCReceiver* toRemove_;
};

class GIPCManagerTest : public TestFolder {
  protected:
    static int32_t FindOwnMailbox() { return GIPCRegistry().FindMailboxID(getpid()); }
    static void Post(int32_t messageID, const char* payload) {
        EXPECT_TRUE(GIPCChannel::OpenMailbox(getpid(), FindOwnMailbox())->PostMessage(1, messageID, payload));
    }
    static void Tick() { GSignal<GEmptyMessage>::Get(kSignalTick).Send({}); }
};

TEST_F(GIPCManagerTest, OpensAMailboxOnlyWhileThereAreReceivers) {
    EXPECT_EQ(FindOwnMailbox(), 0);
    int32_t first;
    {
        Recorder recorder;
        GetIPCManager()->RegisterReceiver(10, &recorder);
        GetIPCManager()->RegisterReceiver(11, &recorder);
        first = FindOwnMailbox();
        EXPECT_NE(first, 0);
    }
    EXPECT_EQ(FindOwnMailbox(), 0);
    Recorder recorder;
    GetIPCManager()->RegisterReceiver(10, &recorder);
    EXPECT_NE(FindOwnMailbox(), first);
}

TEST_F(GIPCManagerTest, HandsMessagesToTheReceiversOfTheirIDs) {
    Recorder ten;
    Recorder both;
    GetIPCManager()->RegisterReceiver(10, &ten);
    GetIPCManager()->RegisterReceiver(10, &both);
    GetIPCManager()->RegisterReceiver(20, &both);
    GetIPCManager()->QueueMessage({getpid(), FindOwnMailbox(), 10, "a", false});
    GetIPCManager()->QueueMessage({getpid(), 12345, 10, "lost", false});
    Tick();
    Post(20, "b");
    Post(30, "nobody's");
    Tick();
    Tick();
    EXPECT_EQ(ten.received, "a");
    EXPECT_EQ(both.received, "ab");
}

TEST_F(GIPCManagerTest, ReceiverMayRemoveALaterOneOrAll) {
    Recorder last;
    Recorder first(&last);
    GetIPCManager()->RegisterReceiver(10, &first);
    GetIPCManager()->RegisterReceiver(10, &last);
    Post(10, "x");
    Tick();
    EXPECT_EQ(first.received, "x");
    EXPECT_EQ(last.received, "");

    Recorder leaving(&leaving);
    GetIPCManager()->UnregisterReceiver(&first);
    GetIPCManager()->RegisterReceiver(10, &leaving);
    Post(10, "x");
    Post(10, "y");
    Tick();
    EXPECT_EQ(leaving.received, "x");
    EXPECT_EQ(FindOwnMailbox(), 0);
}

TEST_F(GIPCManagerTest, ATickFromAReceiverDeliversNothingTwice) {
    struct Ticking : Recorder {
        void Receive(const GIPCMessage& message) override {
            Recorder::Receive(message);
            if (received.size() < 5) Tick();
        }
    } receiver;
    GetIPCManager()->RegisterReceiver(10, &receiver);
    Post(10, "a");
    Tick();
    EXPECT_EQ(receiver.received, "a");
}
