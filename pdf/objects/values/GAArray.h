#pragma once

#include <memory>

#include "pdf/objects/values/GAObject.h"

class GAArrayIteratorImp;
struct GMatrix;
struct GRect;

// Elements that are references read as the objects they refer to. An element past the end reads as the null object,
// which the typed getters refuse with GAExWrongObjectType like any other wrong type.
class GAArray : public GAObject {
  public:
    GAArray() = default;
    explicit GAArray(GAArrayImp* imp);
    GAArray(const GADoc& doc, GAStorage storage);

    int32_t GetCount() const;
    GAObject Get(int32_t index) const;
    GAArray GetArray(int32_t index) const;
    GABool GetBool(int32_t index) const;
    GADict GetDict(int32_t index) const;
    GAName GetName(int32_t index) const;
    GANumber GetNumber(int32_t index) const;
    GAStream GetStream(int32_t index) const;
    GAString GetString(int32_t index) const;

    // Past the end, nulls fill the gap.
    void Put(int32_t index, const GAObject& value) const;
    void Insert(int32_t index, const GAObject& value) const;
    void Append(const GAObject& value) const;
    void Remove(int32_t index) const;
    // Removes the first element that is this very object.
    void RemoveObject(const GAObject& value) const;
    void Clear() const;

    // Coordinates: PDF writes infinity as plus or minus 1000000000.
    double GetRealAt(int32_t index) const;
    void SetRealAt(int32_t index, double value) const;
    // Normalised: x0 <= x1 and y0 <= y1.
    void GetRect(GRect& rect) const;
    void SetRect(const GRect& rect) const;
    void GetMatrix(GMatrix& matrix) const;
    void SetMatrix(const GMatrix& matrix) const;

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};

// Stays valid while the array changes.
class GAArrayIterator {
  public:
    explicit GAArrayIterator(const GAArray& array, bool reverse = false);
    ~GAArrayIterator();
    GAArrayIterator(const GAArrayIterator&) = delete;
    GAArrayIterator& operator=(const GAArrayIterator&) = delete;

    bool Next(GAObject& out);
    // -1 before the first element, after the last, and when the current one was removed.
    int32_t GetIndex() const;

  private:
    GAArray array_;
    std::unique_ptr<GAArrayIteratorImp> imp_;
};
