#pragma once

#include "foundation/messages/GException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAUndoManager.h"

// Whatever is edited within its scope, the document counts as modified afterwards only when it did before.
class GAModifiedStateGuard {
  public:
    explicit GAModifiedStateGuard(const GADoc& doc) : doc_(doc) { doc_.PushModifiedState(); }
    ~GAModifiedStateGuard() {
        try {
            doc_.PopModifiedState();
        } catch (const GException&) {
        }
    }
    GAModifiedStateGuard(const GAModifiedStateGuard&) = delete;
    GAModifiedStateGuard& operator=(const GAModifiedStateGuard&) = delete;

  private:
    const GADoc doc_;
};

// The same for edits that enter no undo step either.
class GAUnnoticedEdit {
  public:
    explicit GAUnnoticedEdit(const GADoc& doc) : modified_(doc), suspender_(doc) {}

  private:
    const GAModifiedStateGuard modified_;
    const GAUndoSuspender suspender_;
};
