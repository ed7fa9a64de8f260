#pragma once

#include <cstdint>
#include <memory>

#include "foundation/text/GNameKey.h"

template <class T>
class GArray;
class GADict;
class GAFilter;
class GAObject;
class GAObjectImp;
class GBuffer;
class GInStream;
class GString;

// What each kind of PDF value adds to GAObjectImp. None of these operations records undo: the handles do that.

class GAArrayIteratorImp {
  public:
    virtual ~GAArrayIteratorImp() = default;

    virtual bool Next(GAObject& out) = 0;
    virtual int32_t GetIndex() const = 0;
};

class GADictIteratorImp {
  public:
    virtual ~GADictIteratorImp() = default;

    virtual bool NextKey(GNameKey& key) = 0;
    virtual bool NextValue(GAObject& value) = 0;
    virtual bool Next(GNameKey& key, GAObject& value) = 0;
};

class GAArrayImp {
  public:
    virtual ~GAArrayImp() = default;

    // Indexes outside the array change nothing in a file's arrays and are filled up with nulls in inline ones.
    virtual void Put(int32_t index, const GAObject& value) = 0;
    virtual void Insert(int32_t index, const GAObject& value) = 0;
    virtual void Append(const GAObject& value) = 0;
    virtual void Remove(int32_t index) = 0;
    // Removes the first element that is this very object.
    virtual void RemoveObject(const GAObject& value) = 0;
    virtual void Clear() = 0;
    virtual int32_t GetCount() const = 0;
    // References are followed; the null object outside the array.
    virtual GAObject Get(int32_t index) const = 0;
    // The array must outlive the iterator.
    virtual std::unique_ptr<GAArrayIteratorImp> NewIterator(bool reverse) = 0;
    virtual GAObjectImp* AsObject() = 0;
};

class GABoolImp {
  public:
    virtual ~GABoolImp() = default;

    virtual bool Get() const = 0;
    virtual GAObjectImp* AsObject() = 0;
};

class GADictImp {
  public:
    virtual ~GADictImp() = default;

    virtual void Put(GNameKey key, const GAObject& value) = 0;
    virtual void Remove(GNameKey key) = 0;
    virtual void Clear() = 0;
    // References are followed; the null object when the key is missing.
    virtual GAObject Get(GNameKey key) const = 0;
    virtual bool Has(GNameKey key) const = 0;
    // The dictionary must outlive the iterator.
    virtual std::unique_ptr<GADictIteratorImp> NewIterator() = 0;
    virtual int32_t GetCount() const = 0;
    virtual GAObjectImp* AsObject() = 0;
};

class GANameImp {
  public:
    virtual ~GANameImp() = default;

    // Interned: names compare by pointer, and the bytes behind the key live as long as the process.
    virtual GNameKey GetKey() const = 0;
    virtual GAObjectImp* AsObject() = 0;
};

class GANullImp {
  public:
    virtual ~GANullImp() = default;

    virtual GAObjectImp* AsObject() = 0;
};

class GANumberImp {
  public:
    virtual ~GANumberImp() = default;

    virtual double GetReal() const = 0;
    virtual bool IsInteger() const = 0;
    virtual GAObjectImp* AsObject() = 0;
};

class GAStreamImp {
  public:
    virtual ~GAStreamImp() = default;

    virtual GADict GetDict() const = 0;
    // All of the decoded data.
    virtual void GetData(GBuffer& out) = 0;
    // Each call gives an independent stream over the data, decoded or as stored.
    virtual std::unique_ptr<GInStream> GetStream(bool decoded) = 0;
    virtual void GetFilters(GArray<GAFilter>& filters) const = 0;
    virtual GAObjectImp* AsObject() = 0;
};

class GAStringImp {
  public:
    virtual ~GAStringImp() = default;

    // Valid until the string changes or goes.
    virtual const GBuffer& GetBytes() const = 0;
    virtual bool IsHex() const = 0;
    virtual void SetHex(bool hex) = 0;
    virtual GAObjectImp* AsObject() = 0;
};
