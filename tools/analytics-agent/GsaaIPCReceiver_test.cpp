#include "tools/analytics-agent/GsaaIPCReceiver.h"

#include "foundation/text/GProtectedText.h"
#include "platform/files/TestFolder.h"
#include "tools/analytics-agent/GsaClient.h"
#include "tools/analytics-agent/GsaTracker.h"

// Writes down what a client is told.
class RecordingClient : public GsaClient {
  public:
    explicit RecordingClient(std::string& calls) : calls_(calls) {}
    ~RecordingClient() override { calls_ += "gone "; }

    void Configure(const GsaClientConfiguration& c) override {
        calls_ += "configure(" + c.serviceURL + "," + c.productID + "," + c.productVersion + "," + c.productBuild +
                  "," + c.productEdition + "," + c.productLanguage + "," + c.storagePath + ") ";
    }
    void SetPrivacyMode(GsaPrivacyMode mode) override {
        calls_ += "mode" + std::to_string(static_cast<int32_t>(mode)) + " ";
    }
    void Start(const GsaClientConfiguration& c) override { calls_ += c.synchronizeAtStart ? "start " : "start? "; }
    void Stop(double timeout) override { calls_ += timeout == 10 ? "stop " : "stop? "; }
    void SetCustomProperty(const std::string& value, int32_t index) override {
        calls_ += std::to_string(index) + "=" + value + " ";
    }
    void TrackEvent(const std::string& name, const std::string& category, double value) override {
        calls_ += category + "/" + name + (value == 0 ? " " : "? ");
    }

  private:
    std::string& calls_;
};

class GsaaIPCReceiverTest : public TestFolder {
  protected:
    std::string Receive(int32_t id, const std::string& text = "") { return ReceiveRaw(id, GProtectText(text)); }
    std::string ReceiveRaw(int32_t id, const std::string& payload) {
        calls_.clear();
        receiver_->Receive(*GMakeShared<GIPCMessage>(1, id, GBuffer(payload)));
        return calls_;
    }

    std::string calls_;
    bool isRunning_ = true;
    std::unique_ptr<GsaaIPCReceiver> receiver_ =
        std::make_unique<GsaaIPCReceiver>(&isRunning_, [this] { return std::make_unique<RecordingClient>(calls_); });
};

TEST_F(GsaaIPCReceiverTest, DrivesTheClient) {
    for (int32_t id = GsaaMessageStart; id < GsaaMessageQuit; ++id) EXPECT_EQ(Receive(id, "\"1\" \"x\""), "");
    EXPECT_EQ(Receive(GsaaMessageConfigure,
                      "#BEGINDICT\r\"0\" \"1.2\"\r\"1\" \"345\"\r\"2\" \"Ed\\\"it\"\r\"3\" \"https://a\"\r"
                      "\"4\" \"/tmp/x/\"\r\"5\"\t\"Pro\"\r\"6\" \"d\u00e9\"\r#ENDDICT\r"),
              "configure(https://a,Ed\"it,1.2,345,Pro,d\u00e9,/tmp/x) mode2 ");

    struct Case {
        int32_t id;
        const char *text, *calls;
    };
    for (const Case& c : {
             Case{GsaaMessageStart, "", ""},
             Case{GsaaMessageTrackEvent, "\"a\" \"b\"", ""},
             Case{GsaaMessageSetCustomProperty, "\"12\" \"early\"", "12=early "},
             Case{GsaaMessageStop, "", ""},
             Case{GsaaMessageSetPrivacyMode, "3", "mode2 "},
             Case{GsaaMessageStart, "", ""},
             Case{GsaaMessageSetPrivacyMode, "2", "mode0 "},
             Case{GsaaMessageStart, "", "start "},
             Case{GsaaMessageStart, "", ""},
             Case{GsaaMessageTrackEvent, "\"a b\" \"c\"", "a b/c "},
             Case{GsaaMessageTrackEvent, "\"a\"", "a/ "},
             Case{GsaaMessageSetCustomProperty, "3 \"x\"", "0= "},
             Case{GsaaMessageSetPrivacyMode, " 1", "mode1 "},
             Case{GsaaMessageSetPrivacyMode, "no", "mode2 "},
             Case{GsaaMessageQuit + 1, "", ""},
             Case{GsaaMessageStop, "", "stop "},
             Case{GsaaMessageStop, "", ""},
         })
        EXPECT_EQ(Receive(c.id, c.text), c.calls) << c.id << " " << c.text;
    EXPECT_TRUE(isRunning_);
    Receive(GsaaMessageQuit);
    EXPECT_FALSE(isRunning_);
}

TEST_F(GsaaIPCReceiverTest, StopsATrackerBeforeTheNext) {
    const std::string configured = "configure(,,,,,,) mode2 ";
    EXPECT_EQ(Receive(GsaaMessageConfigure, "\"0\" \"1.2\""), configured);
    Receive(GsaaMessageSetPrivacyMode, "1");
    Receive(GsaaMessageStart);
    EXPECT_EQ(Receive(GsaaMessageConfigure), "stop gone " + configured);
    EXPECT_FALSE(GetTracker()->IsStarted());
    calls_.clear();
    receiver_.reset();
    EXPECT_EQ(calls_, "gone ");
    EXPECT_EQ(GetTracker(), nullptr);
}

TEST_F(GsaaIPCReceiverTest, TakesDamagedPayloadsForEmptyOnes) {
    Receive(GsaaMessageConfigure);
    for (const char* payload : {"zz", "7", "\xff\xfe"}) {
        EXPECT_EQ(ReceiveRaw(GsaaMessageSetPrivacyMode, payload), "mode2 ");
        EXPECT_EQ(ReceiveRaw(GsaaMessageSetCustomProperty, payload), "0= ");
    }
}

TEST(ReadIntKeyDictionary, TheLaterOfEqualKeysWins) {
    for (const char* text :
         {"#BEGINDICT\r\"03\" \"a\"\r\"3\" \"b\"\r#ENDDICT", "#BEGINDICT\r\"3\" \"a\"\r\"03\" \"b\"\r#ENDDICT"}) {
        GHashMap<int32_t, GString> values;
        EXPECT_TRUE(ReadIntKeyDictionary(values, text));
        EXPECT_EQ(*values.Find(3), "b");
    }
}
