#include "pdf/objects/document/GAUndoManager.h"

#include "foundation/containers/GPair.h"
#include "foundation/messages/GException.h"
#include "foundation/signals/GSignal.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/document/GAUndoRecords.h"

namespace {

constexpr size_t kMaxSteps = 30;

}  // namespace

GAUndoManager::GAUndoManager(GADocImp& doc) : doc_(doc) {}
GAUndoManager::~GAUndoManager() = default;

int32_t GAUndoManager::BeginStep() {
    if (current_ != kNothingUndone) DropRedo();
    if (steps_.size() == kMaxSteps) DropOldestStep();
    steps_.push_back({++lastIdentifier_, records_.size()});
    return lastIdentifier_;
}

void GAUndoManager::AddRecord(std::unique_ptr<GAUndoInfo> record) {
    if (trial_) return trial_->push_back(std::move(record));
    if (steps_.empty()) {
        GAUndoSuspender suspender(*this);
        record.reset();
        return;
    }
    if (current_ != kNothingUndone) DropRedo();
    records_.push_back(std::move(record));
}

void GAUndoManager::UndoTo(int32_t step) {
    const int32_t target = FindStep(step);
    if (target < 0 || (current_ != kNothingUndone && target >= current_)) return;
    {
        const GAUndoSuspender suspender(*this);
        GSignal<GADoc>::Get(GASignalWillUndo).Send(GADoc(doc_));
        UndoRecords(steps_[target].firstRecord, GetPosition());
        current_ = target;
    }
    GSignal<GADoc>::Get(GASignalDidUndo).Send(GADoc(doc_));
}

void GAUndoManager::RedoTo(int32_t step) {
    const auto canRedo = [&] { return current_ != kNothingUndone && FindStep(step) >= current_; };
    if (!canRedo()) return;
    GSignal<GADoc>::Get(GASignalWillRedo).Send(GADoc(doc_));
    // A listener's edit drops what was undone.
    if (canRedo()) {
        const GAUndoSuspender suspender(*this);
        const int32_t target = FindStep(step);
        const bool isNewest = target + 1 == static_cast<int32_t>(steps_.size());
        const size_t end = isNewest ? records_.size() : steps_[target].firstRecord;
        RedoRecords(GetPosition(), end);
        current_ = isNewest ? kNothingUndone : target;
    }
    GSignal<GADoc>::Get(GASignalDidRedo).Send(GADoc(doc_));
}

// An edit that was never recorded may stand in the way of one. Then what was done so far is taken back, since no step
// is half undone.
void GAUndoManager::UndoRecords(size_t first, size_t end) {
    size_t next = end;
    try {
        for (; next > first; --next) records_[next - 1]->Undo();
    } catch (...) {
        for (; next < end; ++next) records_[next]->Redo();
        throw;
    }
}

void GAUndoManager::RedoRecords(size_t first, size_t end) {
    size_t next = first;
    try {
        for (; next < end; ++next) records_[next]->Redo();
    } catch (...) {
        while (next > first) records_[--next]->Undo();
        throw;
    }
}

void GAUndoManager::Clear() {
    DeleteRecords(0, records_.size());
    steps_.clear();
    current_ = kNothingUndone;
    lastIdentifier_ = 0;
}

void GAUndoManager::DropOldestStep() {
    SendDropped(steps_.front().identifier);
    size_t count = steps_.size() > 1 ? steps_[1].firstRecord : records_.size();
    DeleteRecords(0, count);
    steps_.erase(steps_.begin());
    for (Step& step : steps_) step.firstRecord -= count;
}

// The oldest undone step stays, empty, and takes the edits to come.
void GAUndoManager::DropRedo() {
    DeleteRecords(GetPosition(), records_.size());
    while (static_cast<int32_t>(steps_.size()) > current_ + 1) {
        SendDropped(steps_.back().identifier);
        steps_.pop_back();
    }
    current_ = kNothingUndone;
}

// Newest first. A record may hold the last handle to an object, whose end must not be recorded as an edit.
void GAUndoManager::DeleteRecords(size_t first, size_t end) {
    GAUndoSuspender suspender(*this);
    for (size_t i = end; i-- > first;) records_[i].reset();
    records_.erase(records_.begin() + first, records_.begin() + end);
}

void GAUndoManager::SendDropped(int32_t step) {
    GSignal<GPair<GADoc, unsigned long>>::Get(GASignalUndoStepDropped).Send({GADoc(doc_), step});
}

int32_t GAUndoManager::FindStep(int32_t identifier) const {
    for (size_t i = 0; i < steps_.size(); ++i) {
        if (steps_[i].identifier == identifier) return static_cast<int32_t>(i);
    }
    return -1;
}

// The first record that is undone.
size_t GAUndoManager::GetPosition() const {
    return current_ == kNothingUndone ? records_.size() : steps_[current_].firstRecord;
}

// Newest first, also when they are let go; see DeleteRecords.
GATrialEdits::~GATrialEdits() {
    manager_.trial_ = nullptr;
    const GAUndoSuspender suspender(manager_);
    for (; !records_.empty(); records_.pop_back()) {
        try {
            if (!isKept_) records_.back()->Undo();
        } catch (const GException&) {
            // The others are taken back all the same.
        }
    }
}

GAUndoSuspender::GAUndoSuspender(const GADoc& doc) : GAUndoSuspender(doc.GetUndoManager()) {}
GAUndoSuspender::GAUndoSuspender(GAUndoManager& manager) : manager_(manager), before_(manager.IsSuspended()) {
    manager.SetSuspended(true);
}

GAUndoManager* GAGetRecordingUndoManager(const GAObject& object) {
    if (object.IsInline()) return nullptr;
    if (object.IsDead()) throw GAExLowLevelNative(kGAErrorNoDocument);
    GAUndoManager& manager = object.GetDoc().GetUndoManager();
    return manager.IsRecording() ? &manager : nullptr;
}
