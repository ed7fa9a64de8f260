#pragma once

#include <cstdint>

#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"

class GAArrayImp;
class GABoolImp;
class GACloneStrategy;
class GADictImp;
class GADoc;
class GADocImp;
class GAEquivalenceStrategy;
class GAHashingStrategy;
class GANameImp;
class GANullImp;
class GANumberImp;
class GAObject;
class GAObjectNativeImp;
class GAStorageCopier;
class GAStreamImp;
class GAStringImp;
class GATokenStack;

// The values are stored in hash inputs and compared by callers that read them as masks.
enum class GAType : int32_t {
    Null = 1,
    Bool = 2,
    Number = 4,
    Name = 8,
    String = 16,
    Array = 32,
    Dict = 64,
    Stream = 128,
    Doc = 256,
    Reference = 512,
};

// Where a value lives. Direct and Indirect ones belong to a PDF file: written inside their container, or as an object
// with a number of its own. Inline ones live in memory only, as the operands of page content do.
enum class GAStorage : int32_t { Direct = 0, Indirect = 1, Inline = 2 };

// What every PDF value answers, whether it lives in memory or in a file. Each value also implements the typed interface
// of its kind (GAArrayImp and its siblings), reached by the matching As operation.
//
// Operations that walk a graph take an object that keeps the walk's state. Containers hand their contents to it and
// don't recurse into them: documents link 100,000 objects in a row.
class GAObjectImp : public GRefCount, public GFastAllocatable {
  public:
    // A copy made for target; strategy decides for each element and entry whether it is cloned, shared or replaced.
    virtual GAObject Clone(GACloneStrategy& strategy, const GADoc& target) = 0;
    // A deep copy in the other kind of storage: inline values become direct ones of doc, those of a file inline ones.
    virtual GAObject Copy(GAStorageCopier& copier, const GADoc& doc) = 0;

    virtual bool IsValid() const = 0;
    virtual GAType GetType() const = 0;
    virtual GAStorage GetStorage() const = 0;
    bool IsIndirect() const { return GetStorage() == GAStorage::Indirect; }
    bool IsInline() const { return GetStorage() == GAStorage::Inline; }
    // Inline values count as direct too.
    bool IsDirect() const { return !IsIndirect(); }

    // Whether the object is, or is to be, stored in an object stream.
    virtual bool IsCompressed() const = 0;
    virtual bool IsInXRefStream() const = 0;
    virtual void SetCompressed(bool compressed) = 0;

    virtual int32_t GetObjectNumber() const = 0;
    virtual int32_t GetGeneration() const = 0;
    virtual GADoc GetDoc() const = 0;
    // How many containers refer to the object; -1 when its document keeps no count, 0 for inline values.
    virtual int32_t GetUseCount() const = 0;

    virtual bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) = 0;
    virtual int32_t Hash(GAHashingStrategy& strategy) = 0;
    // Pushes the tokens that GAObject::Accept works through.
    virtual void Flatten(GATokenStack& tokens) = 0;

    // Null unless the object is of that kind.
    virtual GAArrayImp* AsArray() { return nullptr; }
    virtual GABoolImp* AsBool() { return nullptr; }
    virtual GADictImp* AsDict() { return nullptr; }
    virtual GADocImp* AsDoc() { return nullptr; }
    virtual GANameImp* AsName() { return nullptr; }
    virtual GANullImp* AsNull() { return nullptr; }
    virtual GANumberImp* AsNumber() { return nullptr; }
    virtual GAStreamImp* AsStream() { return nullptr; }
    virtual GAStringImp* AsString() { return nullptr; }
    virtual GAObjectNativeImp* AsNative() { return nullptr; }
};
