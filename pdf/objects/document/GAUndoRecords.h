#pragma once

#include <memory>

#include "foundation/text/GNameKey.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAString.h"

// Where the handles record an edit of this object: null for inline values, and while the document keeps no records.
// Throws GAExLowLevelNative 1000102 for a file's object that is dead or has no document, before the edit.
GAUndoManager* GAGetRecordingUndoManager(const GAObject& object);

class GAUndoArrayInsert : public GAUndoInfo {
  public:
    GAUndoArrayInsert(const GAArray& array, int32_t index, const GAObject& element)
        : array_(array), index_(index), element_(element) {}
    void Undo() override { array_.Remove(index_); }
    void Redo() override { array_.Insert(index_, element_); }

  private:
    GAArray array_;
    int32_t index_;
    GAObject element_;
};

class GAUndoArrayPut : public GAUndoInfo {
  public:
    GAUndoArrayPut(const GAArray& array, int32_t index, const GAObject& element, const GAObject& old)
        : array_(array), index_(index), element_(element), old_(old) {}
    void Undo() override { array_.Put(index_, old_); }
    void Redo() override { array_.Put(index_, element_); }

  private:
    GAArray array_;
    int32_t index_;
    GAObject element_;
    GAObject old_;
};

class GAUndoArrayRemove : public GAUndoInfo {
  public:
    GAUndoArrayRemove(const GAArray& array, int32_t index, const GAObject& element)
        : array_(array), index_(index), element_(element) {}
    void Undo() override { array_.Insert(index_, element_); }
    void Redo() override { array_.Remove(index_); }

  private:
    GAArray array_;
    int32_t index_;
    GAObject element_;
};

class GAUndoDictPut : public GAUndoInfo {
  public:
    GAUndoDictPut(const GADict& dict, GNameKey key, const GAObject& value, const GAObject& old, bool wasPresent)
        : dict_(dict), key_(key), value_(value), old_(old), wasPresent_(wasPresent) {}
    void Undo() override {
        if (wasPresent_) {
            dict_.Put(key_, old_);
        } else {
            dict_.Remove(key_);
        }
    }
    void Redo() override { dict_.Put(key_, value_); }

  private:
    GADict dict_;
    GNameKey key_;
    GAObject value_;
    GAObject old_;
    bool wasPresent_;
};

class GAUndoDictRemove : public GAUndoInfo {
  public:
    GAUndoDictRemove(const GADict& dict, GNameKey key, const GAObject& value) : dict_(dict), key_(key), value_(value) {}
    void Undo() override { dict_.Put(key_, value_); }
    void Redo() override { dict_.Remove(key_); }

  private:
    GADict dict_;
    GNameKey key_;
    GAObject value_;
};

// Changes nothing, but keeps a created object alive while edits in the history may need it again.
class GAUndoObjectCreate : public GAUndoInfo {
  public:
    explicit GAUndoObjectCreate(const GAObject& object) : object_(object) {}
    void Undo() override {}
    void Redo() override {}

  private:
    GAObject object_;
};

class GAUndoStringHex : public GAUndoInfo {
  public:
    GAUndoStringHex(const GAString& string, bool hex) : string_(string), hex_(hex) {}
    void Undo() override { string_.SetHex(!hex_); }
    void Redo() override { string_.SetHex(hex_); }

  private:
    GAString string_;
    bool hex_;
};
