#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/memory/GFastAllocatable.h"

class GADoc;
class GADocImp;

// One primitive edit of a file's object, made after the edit. Undo and Redo go through the handles while recording is
// suspended.
class GAUndoInfo : public GFastAllocatable {
  public:
    virtual ~GAUndoInfo() = default;

    virtual void Undo() = 0;
    virtual void Redo() = 0;
};

// The history of a document's edits, grouped into at most 30 steps.
//
// A step's identifier names the position before its first edit: UndoTo(k) and RedoTo(k) both lead to the state before
// step k, except that RedoTo with the newest identifier redoes everything. Edits made while steps are undone drop those
// steps, and edits made before the first step are not kept.
class GAUndoManager {
  public:
    explicit GAUndoManager(GADocImp& doc);
    ~GAUndoManager();
    GAUndoManager(const GAUndoManager&) = delete;
    GAUndoManager& operator=(const GAUndoManager&) = delete;

    // Opens a step and returns its identifier.
    int32_t BeginStep();
    void AddRecord(std::unique_ptr<GAUndoInfo> record);
    // Identifiers that aren't in the history, or lie in the other direction, do nothing. After a failure all is as it
    // was.
    void UndoTo(int32_t step);
    void RedoTo(int32_t step);
    void Clear();

    // Whether an edit made now is kept. If not, its record need not be made.
    bool IsRecording() const { return !suspended_ && (trial_ || !steps_.empty()); }
    bool IsSuspended() const { return suspended_; }
    void SetSuspended(bool suspended) { suspended_ = suspended; }

  private:
    friend class GATrialEdits;
    struct Step {
        int32_t identifier;
        size_t firstRecord;
    };
    static constexpr int32_t kNothingUndone = -1;

    void UndoRecords(size_t first, size_t end);
    void RedoRecords(size_t first, size_t end);
    void DropOldestStep();
    void DropRedo();
    void DeleteRecords(size_t first, size_t end);
    void SendDropped(int32_t step);
    int32_t FindStep(int32_t identifier) const;
    size_t GetPosition() const;

    GADocImp& doc_;
    std::vector<std::unique_ptr<GAUndoInfo>> records_;
    std::vector<Step> steps_;
    int32_t lastIdentifier_ = 0;
    // The oldest step that is undone.
    int32_t current_ = kNothingUndone;
    bool suspended_ = false;
    // Takes the records for now.
    std::vector<std::unique_ptr<GAUndoInfo>>* trial_ = nullptr;
};

// Edits that enter no step, and are taken back at the end of the scope unless they are kept.
class GATrialEdits {
  public:
    explicit GATrialEdits(GAUndoManager& manager) : manager_(manager) { manager.trial_ = &records_; }
    ~GATrialEdits();
    GATrialEdits(const GATrialEdits&) = delete;
    GATrialEdits& operator=(const GATrialEdits&) = delete;

    void Keep() { isKept_ = true; }

  private:
    GAUndoManager& manager_;
    std::vector<std::unique_ptr<GAUndoInfo>> records_;
    bool isKept_ = false;
};

// Suspends a document's undo recording for a scope.
class GAUndoSuspender {
  public:
    explicit GAUndoSuspender(const GADoc& doc);
    explicit GAUndoSuspender(GAUndoManager& manager);
    ~GAUndoSuspender() { manager_.SetSuspended(before_); }
    GAUndoSuspender(const GAUndoSuspender&) = delete;
    GAUndoSuspender& operator=(const GAUndoSuspender&) = delete;

  private:
    GAUndoManager& manager_;
    const bool before_;
};
