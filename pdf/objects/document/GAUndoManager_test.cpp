#include "pdf/objects/document/GAUndoManager.h"

#include <gmock/gmock.h>

#include <array>
#include <string>

#include "foundation/containers/GPair.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GSignal.h"
#include "pdf/file/GTestDoc.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GAValues.h"

namespace {

class GAUndoManagerTest : public testing::Test, GReceiver<GPair<GADoc, unsigned long>>, GReceiver<GADoc> {
  protected:
    GAUndoManagerTest() {
        GReceiver<GPair<GADoc, unsigned long>>::Subscribe(GASignalUndoStepDropped);
        for (int32_t id = GASignalWillUndo; id <= GASignalDidRedo; ++id) GReceiver<GADoc>::Subscribe(id);
    }
    void OnMessage(int32_t, const GPair<GADoc, unsigned long>& dropped) override { dropped_.push_back(dropped.second); }
    void OnMessage(int32_t id, const GADoc&) override {
        signals_.push_back(id);
        if (undo_.IsRecording()) recording_.push_back(id);
    }

    void Append(double value) { array_.Append(GANumber(*doc_, value, GAStorage::Direct)); }
    std::string Read() const {
        std::string text;
        for (int32_t i = 0; i < array_.GetCount(); ++i) text += std::to_string(array_.GetNumber(i).GetInt());
        return text;
    }

    GTestDoc doc_{"1 0 obj << /A [0] >> endobj trailer << /Root 1 0 R >>", true};
    GAArray array_ = doc_->GetCatalog().GetArray(GNameKey("A"));
    GAUndoManager& undo_ = doc_->GetUndoManager();
    std::vector<unsigned long> dropped_;
    std::vector<int32_t> signals_;
    // Those that came while edits were recorded.
    std::vector<int32_t> recording_;
};

TEST_F(GAUndoManagerTest, StepsNameThePositionBeforeThem) {
    Append(9);
    undo_.UndoTo(1);
    EXPECT_EQ(Read(), "09") << "edits before the first step aren't kept";
    for (int32_t i = 1; i <= 4; ++i) {
        ASSERT_EQ(undo_.BeginStep(), i);
        Append(i);
    }
    undo_.UndoTo(2);
    EXPECT_EQ(Read(), "091");
    undo_.RedoTo(3);
    EXPECT_EQ(Read(), "0912");
    undo_.RedoTo(4);
    EXPECT_EQ(Read(), "091234");
    EXPECT_THAT(signals_, testing::ElementsAre(700, 701, 702, 703, 702, 703));

    undo_.UndoTo(2);
    Append(5);
    EXPECT_THAT(dropped_, testing::ElementsAre(4, 3));
    undo_.UndoTo(2);
    EXPECT_EQ(Read(), "091");
    undo_.RedoTo(2);
    EXPECT_EQ(Read(), "0915") << "the newest identifier redoes all";
}

TEST_F(GAUndoManagerTest, KeepsThirtySteps) {
    for (int32_t i = 1; i <= 31; ++i) {
        undo_.BeginStep();
        Append(i % 10);
    }
    EXPECT_THAT(dropped_, testing::ElementsAre(1));
    undo_.UndoTo(1);
    EXPECT_EQ(array_.GetCount(), 32);
    undo_.UndoTo(2);
    EXPECT_EQ(Read(), "01");
}

TEST_F(GAUndoManagerTest, EveryEditGoesBackAndForth) {
    GADict catalog = doc_->GetCatalog();
    GNameKey a("A"), b("B");
    catalog.Put(b, GAString(*doc_, GBuffer("b"), GAStorage::Direct));
    auto number = [&](double value) { return GANumber(*doc_, value, GAStorage::Direct); };
    std::function<void()> edits[] = {
        [&] { array_.Put(0, number(1)); },
        [&] { array_.Put(3, number(1)); },
        [&] { array_.Insert(0, number(1)); },
        [&] { array_.Remove(0); },
        [&] { array_.RemoveObject(array_.Get(0)); },
        [&] { array_.Clear(); },
        [&] { catalog.Put(b, number(1)); },
        [&] { catalog.Put(GNameKey("C"), number(1)); },
        [&] { catalog.Remove(b); },
        [&] { catalog.Clear(); },
        [&] { catalog.GetString(b).SetHex(true); },
    };
    auto copy = [&] {
        GAObject object = catalog;
        object.ConvertStorage(GAStorage::Inline, *doc_);
        return object;
    };
    auto isHex = [&] { return catalog.Get(b).GetType() == GAType::String && catalog.GetString(b).IsHex(); };
    for (size_t i = 0; i < std::size(edits); ++i) {
        GAObject before = copy();
        int32_t step = undo_.BeginStep();
        edits[i]();
        GAObject after = copy();
        bool hexAfter = isHex();
        undo_.UndoTo(step);
        EXPECT_TRUE(catalog.IsEquivalent(before)) << "edit " << i;
        EXPECT_FALSE(isHex());
        undo_.RedoTo(step);
        EXPECT_TRUE(catalog.IsEquivalent(after)) << "edit " << i;
        EXPECT_EQ(isHex(), hexAfter);
        undo_.UndoTo(step);
    }
}

TEST_F(GAUndoManagerTest, EditsOfAValueThatCameFromMemoryAreRedone) {
    const GNameKey key("B");
    const GADict catalog = doc_->GetCatalog();
    const GADict inMemory(*doc_, GAStorage::Inline);
    const int32_t step = undo_.BeginStep();
    catalog.Put(key, inMemory);
    array_.Put(0, inMemory);
    array_.Append(inMemory);
    array_.Insert(0, inMemory);
    const auto getStored = [&] {
        return std::array{catalog.GetDict(key), array_.GetDict(0), array_.GetDict(1), array_.GetDict(2)};
    };
    for (const GADict& stored : getStored()) stored.Put(key, GANumber(*doc_, 1, GAStorage::Direct));
    undo_.UndoTo(step);
    undo_.RedoTo(step);
    for (const GADict& stored : getStored()) EXPECT_TRUE(stored.Has(key));
}

// The second of three edits can't be replayed, since its value was put elsewhere off the record.
TEST_F(GAUndoManagerTest, LeavesNoStepHalfDone) {
    const GADict catalog = doc_->GetCatalog();
    const GNameKey key("B");
    for (const bool isRedo : {false, true}) {
        const GADict value(*doc_, GAStorage::Direct);
        if (!isRedo) catalog.Put(key, value);
        const int32_t step = undo_.BeginStep();
        Append(1);
        isRedo ? catalog.Put(key, value) : catalog.Remove(key);
        Append(2);
        if (isRedo) undo_.UndoTo(step);
        const std::string before = Read();
        {
            const GAUndoSuspender suspender(*doc_);
            catalog.Put(GNameKey(isRedo ? "C" : "D"), value);
        }
        EXPECT_THROW(isRedo ? undo_.RedoTo(step) : undo_.UndoTo(step), GException);
        EXPECT_EQ(Read(), before);
    }
}

TEST_F(GAUndoManagerTest, ListenersEditOnTheRecordExceptBeforeAnUndo) {
    const int32_t step = undo_.BeginStep();
    Append(1);
    undo_.UndoTo(step);
    undo_.RedoTo(step);
    EXPECT_THAT(recording_, testing::ElementsAre(701, 702, 703));
}

TEST_F(GAUndoManagerTest, SuspendersNest) {
    undo_.BeginStep();
    {
        GAUndoSuspender outer(*doc_);
        { GAUndoSuspender inner(*doc_); }
        Append(1);
    }
    Append(2);
    undo_.UndoTo(1);
    EXPECT_EQ(Read(), "01");
}

}  // namespace
