#include "pdf/objects/document/GAUndoManager.h"

#include <gmock/gmock.h>

#include <string>

#include "foundation/containers/GPair.h"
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
    void OnMessage(int32_t, const GPair<GADoc, unsigned long>& dropped) override { _dropped.push_back(dropped.second); }
    void OnMessage(int32_t id, const GADoc&) override { _signals.push_back(id); }

    void Append(double value) { _array.Append(GANumber(*_doc, value, GAStorage::Direct)); }
    std::string Read() const {
        std::string text;
        for (int32_t i = 0; i < _array.GetCount(); ++i) text += std::to_string(_array.GetNumber(i).GetInt());
        return text;
    }

    GTestDoc _doc{"1 0 obj << /A [0] >> endobj trailer << /Root 1 0 R >>", true};
    GAArray _array = _doc->GetCatalog().GetArray(GNameKey("A"));
    GAUndoManager& _undo = _doc->GetUndoManager();
    std::vector<unsigned long> _dropped;
    std::vector<int32_t> _signals;
};

TEST_F(GAUndoManagerTest, StepsNameThePositionBeforeThem) {
    Append(9);
    _undo.UndoTo(1);
    EXPECT_EQ(Read(), "09") << "edits before the first step aren't kept";
    for (int32_t i = 1; i <= 4; ++i) {
        ASSERT_EQ(_undo.BeginStep(), i);
        Append(i);
    }
    _undo.UndoTo(2);
    EXPECT_EQ(Read(), "091");
    _undo.RedoTo(3);
    EXPECT_EQ(Read(), "0912");
    _undo.RedoTo(4);
    EXPECT_EQ(Read(), "091234");
    EXPECT_THAT(_signals, testing::ElementsAre(700, 701, 702, 703, 702, 703));

    _undo.UndoTo(2);
    Append(5);
    EXPECT_THAT(_dropped, testing::ElementsAre(4, 3));
    _undo.UndoTo(2);
    EXPECT_EQ(Read(), "091");
    _undo.RedoTo(2);
    EXPECT_EQ(Read(), "0915") << "the newest identifier redoes all";
}

TEST_F(GAUndoManagerTest, KeepsThirtySteps) {
    for (int32_t i = 1; i <= 31; ++i) {
        _undo.BeginStep();
        Append(i % 10);
    }
    EXPECT_THAT(_dropped, testing::ElementsAre(1));
    _undo.UndoTo(1);
    EXPECT_EQ(_array.GetCount(), 32);
    _undo.UndoTo(2);
    EXPECT_EQ(Read(), "01");
}

TEST_F(GAUndoManagerTest, EveryEditGoesBackAndForth) {
    GADict catalog = _doc->GetCatalog();
    GNameKey a("A"), b("B");
    catalog.Put(b, GAString(*_doc, GBuffer("b"), GAStorage::Direct));
    auto number = [&](double value) { return GANumber(*_doc, value, GAStorage::Direct); };
    std::function<void()> edits[] = {
        [&] { _array.Put(0, number(1)); },
        [&] { _array.Put(3, number(1)); },
        [&] { _array.Insert(0, number(1)); },
        [&] { _array.Remove(0); },
        [&] { _array.RemoveObject(_array.Get(0)); },
        [&] { _array.Clear(); },
        [&] { catalog.Put(b, number(1)); },
        [&] { catalog.Put(GNameKey("C"), number(1)); },
        [&] { catalog.Remove(b); },
        [&] { catalog.Clear(); },
        [&] { catalog.GetString(b).SetHex(true); },
    };
    auto copy = [&] {
        GAObject object = catalog;
        object.ConvertStorage(GAStorage::Inline, *_doc);
        return object;
    };
    auto isHex = [&] { return catalog.Get(b).GetType() == GAType::String && catalog.GetString(b).IsHex(); };
    for (size_t i = 0; i < std::size(edits); ++i) {
        GAObject before = copy();
        int32_t step = _undo.BeginStep();
        edits[i]();
        GAObject after = copy();
        bool hexAfter = isHex();
        _undo.UndoTo(step);
        EXPECT_TRUE(catalog.IsEquivalent(before)) << "edit " << i;
        EXPECT_FALSE(isHex());
        _undo.RedoTo(step);
        EXPECT_TRUE(catalog.IsEquivalent(after)) << "edit " << i;
        EXPECT_EQ(isHex(), hexAfter);
        _undo.UndoTo(step);
    }
}

TEST_F(GAUndoManagerTest, SuspendersNest) {
    _undo.BeginStep();
    {
        GAUndoSuspender outer(*_doc);
        { GAUndoSuspender inner(*_doc); }
        Append(1);
    }
    Append(2);
    _undo.UndoTo(1);
    EXPECT_EQ(Read(), "01");
}

}  // namespace
