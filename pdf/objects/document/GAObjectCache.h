#pragma once

#include "pdf/objects/document/GADoc.h"

// Base of what higher layers derive from a document's objects and keep. A cache is invalid from the moment when its
// document is about to save or close until the save is done.
class GAObjectCache {
  public:
    explicit GAObjectCache(const GADoc& doc);
    virtual ~GAObjectCache();
    GAObjectCache(const GAObjectCache&) = delete;
    GAObjectCache& operator=(const GAObjectCache&) = delete;

    const GADoc& GetDoc() const { return doc_; }
    bool IsValid() const { return valid_; }
    void SetValid(bool valid);

  protected:
    virtual void ValidityChanged(bool valid) = 0;

  private:
    GADoc doc_;
    bool valid_;
};
