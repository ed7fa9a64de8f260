#include "pdf/objects/document/GAUndoManager.h"

#include "foundation/containers/GPair.h"
#include "foundation/signals/GSignal.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/document/GAUndoRecords.h"

namespace {

constexpr size_t kMaxSteps = 30;

}  // namespace

GAUndoManager::GAUndoManager(GADocImp& doc) : _doc(doc) {}
GAUndoManager::~GAUndoManager() = default;

int32_t GAUndoManager::BeginStep() {
    if (_current != kNothingUndone) DropRedo();
    if (_steps.size() == kMaxSteps) DropOldestStep();
    _steps.push_back({++_lastIdentifier, _records.size()});
    return _lastIdentifier;
}

void GAUndoManager::AddRecord(std::unique_ptr<GAUndoInfo> record) {
    if (_steps.empty()) {
        GAUndoSuspender suspender(*this);
        record.reset();
        return;
    }
    if (_current != kNothingUndone) DropRedo();
    _records.push_back(std::move(record));
}

void GAUndoManager::UndoTo(int32_t step) {
    int32_t target = FindStep(step);
    if (target < 0 || (_current != kNothingUndone && target >= _current)) return;
    GAUndoSuspender suspender(*this);
    GSignal<GADoc>::Get(GASignalWillUndo).Send(GADoc(_doc));
    for (size_t i = GetPosition(); i-- > _steps[target].firstRecord;) _records[i]->Undo();
    _current = target;
    GSignal<GADoc>::Get(GASignalDidUndo).Send(GADoc(_doc));
}

void GAUndoManager::RedoTo(int32_t step) {
    int32_t target = FindStep(step);
    if (_current == kNothingUndone || target < _current) return;
    GAUndoSuspender suspender(*this);
    GSignal<GADoc>::Get(GASignalWillRedo).Send(GADoc(_doc));
    bool isNewest = target + 1 == static_cast<int32_t>(_steps.size());
    size_t end = isNewest ? _records.size() : _steps[target].firstRecord;
    for (size_t i = GetPosition(); i < end; ++i) _records[i]->Redo();
    _current = isNewest ? kNothingUndone : target;
    GSignal<GADoc>::Get(GASignalDidRedo).Send(GADoc(_doc));
}

void GAUndoManager::Clear() {
    DeleteRecords(0, _records.size());
    _steps.clear();
    _current = kNothingUndone;
    _lastIdentifier = 0;
}

void GAUndoManager::DropOldestStep() {
    SendDropped(_steps.front().identifier);
    size_t count = _steps.size() > 1 ? _steps[1].firstRecord : _records.size();
    DeleteRecords(0, count);
    _steps.erase(_steps.begin());
    for (Step& step : _steps) step.firstRecord -= count;
}

// The oldest undone step stays, empty, and takes the edits to come.
void GAUndoManager::DropRedo() {
    DeleteRecords(GetPosition(), _records.size());
    while (static_cast<int32_t>(_steps.size()) > _current + 1) {
        SendDropped(_steps.back().identifier);
        _steps.pop_back();
    }
    _current = kNothingUndone;
}

// Newest first. A record may hold the last handle to an object, whose end must not be recorded as an edit.
void GAUndoManager::DeleteRecords(size_t first, size_t end) {
    GAUndoSuspender suspender(*this);
    for (size_t i = end; i-- > first;) _records[i].reset();
    _records.erase(_records.begin() + first, _records.begin() + end);
}

void GAUndoManager::SendDropped(int32_t step) {
    GSignal<GPair<GADoc, unsigned long>>::Get(GASignalUndoStepDropped).Send({GADoc(_doc), step});
}

int32_t GAUndoManager::FindStep(int32_t identifier) const {
    for (size_t i = 0; i < _steps.size(); ++i) {
        if (_steps[i].identifier == identifier) return static_cast<int32_t>(i);
    }
    return -1;
}

// The first record that is undone.
size_t GAUndoManager::GetPosition() const {
    return _current == kNothingUndone ? _records.size() : _steps[_current].firstRecord;
}

GAUndoSuspender::GAUndoSuspender(const GADoc& doc) : GAUndoSuspender(doc.GetUndoManager()) {}
GAUndoSuspender::GAUndoSuspender(GAUndoManager& manager) : _manager(manager), _before(manager.IsSuspended()) {
    manager.SetSuspended(true);
}

GAUndoManager* GAGetRecordingUndoManager(const GAObject& object) {
    if (object.IsInline()) return nullptr;
    GAUndoManager& manager = object.GetDoc().GetUndoManager();
    return manager.IsRecording() ? &manager : nullptr;
}
