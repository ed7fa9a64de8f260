#include "foundation/signals/GSignal.h"

#include <gtest/gtest.h>

#include <functional>
#include <memory>
#include <string>

#include "foundation/messages/GUserMessageHandler.h"
#include "foundation/signals/GIdleTimeManager.h"
#include "foundation/signals/GSubject.h"

static constexpr int32_t kID = 12345;

namespace {

struct Receiver : GReceiver<std::string> {
    Receiver(std::string& record, char letter) : heard(record), name(letter) {}
    void OnMessage(int32_t, const std::string& message) override {
        heard += name + message;
        if (reaction) reaction();
    }
    std::string& heard;
    char name;
    std::function<void()> reaction;
};

void Send(const char* message) {
    GSignal<std::string>::Get(kID).Send(message);
}

}  // namespace

TEST(GSignal, ReceiversComeAndGoDuringDelivery) {
    std::string heard;
    Send("0");
    Receiver a(heard, 'a');
    auto b = std::make_unique<Receiver>(heard, 'b');
    Receiver c(heard, 'c');
    Receiver d(heard, 'd');
    for (Receiver* receiver : {&a, b.get(), &c}) receiver->Subscribe(kID);
    a.reaction = [&] { a.Unsubscribe(kID); };
    c.reaction = [&] {
        b.reset();
        if (!d.IsSubscribed(kID)) d.Subscribe(kID);
    };
    Send("1");
    Send("2");
    EXPECT_EQ(heard, "a1b1c1d1c2d2");
}

TEST(GSignal, EachSubscriptionCounts) {
    std::string heard;
    Receiver a(heard, 'a');
    a.Subscribe(kID);
    a.Subscribe(kID);
    Send("1");
    a.Unsubscribe(kID);
    Send("2");
    a.reaction = [] { throw 5; };
    EXPECT_THROW(Send("3"), int);
    a.reaction = nullptr;
    Send("4");
    EXPECT_EQ(heard, "a1a1a2a3a4");
}

TEST(GSignal, ReceiversMayOutliveTheRegistry) {
    std::string heard;
    Receiver a(heard, 'a');
    a.Subscribe(kID);
    GSignalBase::DestroyRegistry();
    GSignalBase::CreateDelayedQueue();
    Send("1");
    EXPECT_EQ(heard, "");
}

namespace {

struct Observer : GObserver {
    Observer(std::string& record, char letter) : heard(record), name(letter) {}
    void Update(GSubject* subject, int32_t aspect) override {
        heard += name;
        if (aspect == 1) subject->Detach(this);
    }
    std::string& heard;
    char name;
};

}  // namespace

TEST(GSubject, TellsHigherPrioritiesFirst) {
    std::string heard;
    Observer a(heard, 'a'), b(heard, 'b'), c(heard, 'c');
    auto d = std::make_unique<Observer>(heard, 'd');
    auto subject = std::make_unique<GSubject>();
    subject->Attach(&a, 5);
    subject->Attach(&b, 10);
    subject->Attach(&c, 5);
    subject->Attach(d.get(), 10);
    subject->Notify(0);
    subject->Attach(&a, 20);
    subject->Attach(&c, 5);
    d.reset();
    subject->Notify(1);
    subject->Notify(0);
    EXPECT_EQ(heard, "bdacabc");
    subject->Attach(&a, 1);
    subject.reset();
}

namespace {

struct Client : GIdleTimeClient {
    int turns = 0;
    bool hasWork = true;
    bool OnIdle() override {
        ++turns;
        return hasWork;
    }
};

}  // namespace

TEST(GIdleTimeManager, GivesTurnsWhileThereIsWork) {
    GIdleTimeManager::CreateGlobal();
    GIdleTimeManager& manager = *GIdleTimeManager::GetGlobal();
    Client a;
    Client b;
    b.hasWork = false;
    a.Register();
    a.Register();
    b.Register();
    auto tick = [&] { GSignal<GEmptyMessage>::Get(kSignalTick).Send(GEmptyMessage()); };
    tick();
    EXPECT_EQ(a.turns, 0);  // too soon
    usleep(260'000);
    tick();
    EXPECT_GT(a.turns, 1);
    EXPECT_EQ(b.turns, 1);
    manager.RemoveClient(&a);
    EXPECT_FALSE(manager.IsSubscribed(kSignalTick));
    GIdleTimeManager::DeleteGlobal();
}

TEST(GUserMessageHandler, RunsEachCallbackOnce) {
    struct Callback : GUserMessageHandler::Callback {
        explicit Callback(int& counter) : runs(counter) {}
        void Execute() override {
            if (++runs == 1) throw 5;
        }
        int& runs;
    };
    GUserMessageHandler::CreateGlobal();
    int runs = 0;
    for (int i = 0; i < 3; ++i) GUserMessageHandler::GetGlobal()->Queue(std::make_unique<Callback>(runs));
    auto& idle = GSignal<GEmptyMessage>::Get(kSignalIdle);
    EXPECT_THROW(idle.Send(GEmptyMessage()), int);
    idle.Send(GEmptyMessage());
    idle.Send(GEmptyMessage());
    EXPECT_EQ(runs, 3);
    GUserMessageHandler::DeleteGlobal();
}
