#pragma once

#include <memory>

#include "foundation/text/GNameKey.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAString.h"

// Where the handles record an edit of this object: null for inline values, and while the document keeps no records.
// Throws GAExLowLevelNative 1000102 for a file's object without a document, before the edit.
GAUndoManager* GAGetRecordingUndoManager(const GAObject& object);

class GAUndoArrayInsert : public GAUndoInfo {
  public:
    GAUndoArrayInsert(const GAArray& array, int32_t index, const GAObject& element)
        : _array(array), _index(index), _element(element) {}
    void Undo() override { _array.Remove(_index); }
    void Redo() override { _array.Insert(_index, _element); }

  private:
    GAArray _array;
    int32_t _index;
    GAObject _element;
};

class GAUndoArrayPut : public GAUndoInfo {
  public:
    GAUndoArrayPut(const GAArray& array, int32_t index, const GAObject& element, const GAObject& old)
        : _array(array), _index(index), _element(element), _old(old) {}
    void Undo() override { _array.Put(_index, _old); }
    void Redo() override { _array.Put(_index, _element); }

  private:
    GAArray _array;
    int32_t _index;
    GAObject _element;
    GAObject _old;
};

class GAUndoArrayRemove : public GAUndoInfo {
  public:
    GAUndoArrayRemove(const GAArray& array, int32_t index, const GAObject& element)
        : _array(array), _index(index), _element(element) {}
    void Undo() override { _array.Insert(_index, _element); }
    void Redo() override { _array.Remove(_index); }

  private:
    GAArray _array;
    int32_t _index;
    GAObject _element;
};

class GAUndoDictPut : public GAUndoInfo {
  public:
    GAUndoDictPut(const GADict& dict, GNameKey key, const GAObject& value, const GAObject& old, bool wasPresent)
        : _dict(dict), _key(key), _value(value), _old(old), _wasPresent(wasPresent) {}
    void Undo() override {
        if (_wasPresent) {
            _dict.Put(_key, _old);
        } else {
            _dict.Remove(_key);
        }
    }
    void Redo() override { _dict.Put(_key, _value); }

  private:
    GADict _dict;
    GNameKey _key;
    GAObject _value;
    GAObject _old;
    bool _wasPresent;
};

class GAUndoDictRemove : public GAUndoInfo {
  public:
    GAUndoDictRemove(const GADict& dict, GNameKey key, const GAObject& value) : _dict(dict), _key(key), _value(value) {}
    void Undo() override { _dict.Put(_key, _value); }
    void Redo() override { _dict.Remove(_key); }

  private:
    GADict _dict;
    GNameKey _key;
    GAObject _value;
};

// Changes nothing, but keeps a created object alive while edits in the history may need it again.
class GAUndoObjectCreate : public GAUndoInfo {
  public:
    explicit GAUndoObjectCreate(const GAObject& object) : _object(object) {}
    void Undo() override {}
    void Redo() override {}

  private:
    GAObject _object;
};

class GAUndoStringHex : public GAUndoInfo {
  public:
    GAUndoStringHex(const GAString& string, bool hex) : _string(string), _hex(hex) {}
    void Undo() override { _string.SetHex(!_hex); }
    void Redo() override { _string.SetHex(_hex); }

  private:
    GAString _string;
    bool _hex;
};
