#pragma once

#include <cstdint>
#include <cstring>
#include <initializer_list>
#include <new>
#include <type_traits>
#include <utility>

#include "foundation/memory/GAllocator.h"

// A growable array whose storage comes from the pool.
//
// Its speciality is the live iterator, for loops whose body may change the array:
//
//     for (GArray<T>::Iterator i(array); i.Next();) Use(*i);
//
// The array keeps the iterator on its element while others come and go, and an element that is removed under it is
// followed by the next one. For loops that change nothing, a plain range-for is enough. Indices are not checked.
template <class T>
class GArray {
  public:
    class Iterator;

    GArray() = default;
    GArray(std::initializer_list<T> values) : GArray() {
        AppendRange(values.begin(), static_cast<int32_t>(values.size()));
    }
    GArray(const GArray& other) : GArray() { AppendRange(other.data_, other.count_); }
    GArray(GArray&& other) noexcept { Swap(other); }
    GArray& operator=(const GArray& other) {
        if (this != &other) {
            RemoveAll();
            AppendRange(other.data_, other.count_);
        }
        return *this;
    }
    GArray& operator=(GArray&& other) noexcept {
        if (this != &other) {
            RemoveAll();
            Swap(other);
        }
        return *this;
    }
    ~GArray() { Clear(); }
    // Exchanges the elements; live iterators stay with their array.
    void Swap(GArray& other) noexcept {
        std::swap(data_, other.data_);
        std::swap(capacity_, other.capacity_);
        std::swap(count_, other.count_);
    }

    int32_t GetCount() const { return count_; }
    int32_t GetCapacity() const { return capacity_; }
    bool IsEmpty() const { return count_ == 0; }
    T& operator[](int32_t index) { return data_[index]; }
    const T& operator[](int32_t index) const { return data_[index]; }
    T* GetData() { return data_; }
    const T* GetData() const { return data_; }
    T& GetFirst() { return data_[0]; }
    const T& GetFirst() const { return data_[0]; }
    T& GetLast() { return data_[count_ - 1]; }
    const T& GetLast() const { return data_[count_ - 1]; }
    T* begin() { return data_; }
    T* end() { return data_ + count_; }
    const T* begin() const { return data_; }
    const T* end() const { return data_ + count_; }

    // A value may be an element of this very array.
    void Append(const T& value) { Insert(count_, value); }
    void Append(T&& value) { Insert(count_, std::move(value)); }
    void Append(const T* values, int32_t count) { AppendRange(values, count); }
    void Insert(int32_t index, const T& value) { InsertValue(index, T(value)); }
    void Insert(int32_t index, T&& value) { InsertValue(index, T(std::move(value))); }
    void AppendRange(const T* values, int32_t count);
    void AppendRange(const GArray& values) { AppendRange(values.data_, values.count_); }
    void AppendIfAbsent(const T& value) {
        if (Find(value) < 0) Append(value);
    }

    void RemoveAt(int32_t index);
    void RemoveLast() {
        if (count_ > 0) RemoveAt(count_ - 1);
    }
    // Removes the element that Find finds.
    void Remove(const T& value) {
        if (int32_t index = Find(value); index >= 0) RemoveAt(index);
    }
    // Keeps the storage.
    void RemoveAll() {
        while (count_ > 0) data_[--count_].~T();
    }
    // Frees the storage too and ends all live iterators.
    void Clear();

    // The index of an element equal to value, or -1. An element on which a live iterator stands comes first, so that a
    // loop that removes its own element by value hits that one.
    int32_t Find(const T& value) const;
    bool Contains(const T& value) const { return Find(value) >= 0; }

    void Reserve(int32_t capacity);
    // New elements are zero or empty.
    void SetCount(int32_t count);

    friend bool operator==(const GArray& a, const GArray& b) {
        if (a.count_ != b.count_) return false;
        for (int32_t i = 0; i < a.count_; ++i) {
            if (!(a.data_[i] == b.data_[i])) return false;
        }
        return true;
    }

  private:
    void InsertValue(int32_t index, T&& value);
    void Grow(int64_t needed);
    static void Relocate(T* to, T* from, int32_t count) noexcept;
    void OnInsert(int32_t index, int32_t count);
    void OnRemove(int32_t index, int32_t count);

    T* data_ = nullptr;
    int32_t capacity_ = 0;
    int32_t count_ = 0;
    Iterator* iterators_ = nullptr;
};

template <class T>
class GArray<T>::Iterator : GNonCopyable {
  public:
    // The array's pointer to this iterator goes with it, which GCC doesn't see.
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdangling-pointer"
    explicit Iterator(GArray& array, bool reverse = false)
        : array_(&array), reverse_(reverse), index_(reverse ? array.count_ : -1), next_(array.iterators_) {
        array.iterators_ = this;
    }
#pragma GCC diagnostic pop
    ~Iterator() {
        if (!array_) return;
        Iterator** link = &array_->iterators_;
        while (*link != this) link = &(*link)->next_;
        *link = next_;
    }

    // Steps to the next element; false when there is none.
    bool Next() {
        if (!array_) return false;
        removed_ = false;
        if (reverse_) {
            if (index_ > 0) return --index_, true;
            index_ = -1;
            return false;
        }
        if (index_ + 1 < array_->count_) return ++index_, true;
        index_ = array_->count_;
        return false;
    }
    T& operator*() const {
        return array_->data_[index_];
    }
    T* operator->() const {
        return &array_->data_[index_];
    }
    int32_t GetIndex() const {
        return index_;
    }
    // Whether the element it stood on is gone. It may not be looked at then.
    bool IsRemoved() const {
        return removed_ || !array_;
    }

  private:
    friend class GArray;

    GArray* array_;  // null once the array is gone
    bool reverse_;
    bool removed_ = false;  // index_ then names the place from which the next step continues
    int32_t index_;
    Iterator* next_;
};

template <class T>
void GArray<T>::Relocate(T* to, T* from, int32_t count) noexcept {
    if constexpr (std::is_trivially_copyable_v<T>) {
        if (count > 0) std::memmove(static_cast<void*>(to), static_cast<const void*>(from), count * sizeof(T));
    } else if (to < from) {
        for (int32_t i = 0; i < count; ++i) {
            new (to + i) T(std::move(from[i]));
            from[i].~T();
        }
    } else if (to > from) {
        for (int32_t i = count - 1; i >= 0; --i) {
            new (to + i) T(std::move(from[i]));
            from[i].~T();
        }
    }
}

template <class T>
void GArray<T>::Reserve(int32_t capacity) {
    if (capacity <= capacity_) return;
    GAllocator& pool = GAllocator::GetGlobal();
    T* data = static_cast<T*>(pool.Allocate(GBlockSize(capacity, sizeof(T))));
    Relocate(data, data_, count_);
    pool.Free(data_, capacity_ * sizeof(T));
    data_ = data;
    capacity_ = capacity;
}

template <class T>
void GArray<T>::Grow(int64_t needed) {
    int64_t doubled = capacity_ > 0 ? 2 * int64_t{capacity_} : 2;
    int64_t capacity = needed > doubled ? needed : doubled;
    GBlockSize(capacity, sizeof(T));
    Reserve(static_cast<int32_t>(capacity));
}

template <class T>
void GArray<T>::InsertValue(int32_t index, T&& value) {
    if (count_ == capacity_) Grow(int64_t{count_} + 1);
    Relocate(data_ + index + 1, data_ + index, count_ - index);
    new (data_ + index) T(std::move(value));
    ++count_;
    if (iterators_) OnInsert(index, 1);
}

template <class T>
void GArray<T>::AppendRange(const T* values, int32_t count) {
    if (count <= 0) return;
    if (int64_t{count_} + count > capacity_) {
        if (values >= data_ && values < data_ + count_)
            return AppendRange(GArray(*this).data_ + (values - data_), count);
        Grow(int64_t{count_} + count);
    }
    int32_t index = count_;
    if constexpr (std::is_trivially_copyable_v<T>) {
        std::memcpy(static_cast<void*>(data_ + count_), values, count * sizeof(T));
        count_ += count;
    } else {
        for (int32_t i = 0; i < count; ++i, ++count_) new (data_ + count_) T(values[i]);
    }
    if (iterators_) OnInsert(index, count);
}

template <class T>
void GArray<T>::RemoveAt(int32_t index) {
    // The element goes last: its destructor may come back to this array.
    [[maybe_unused]] T removed(std::move(data_[index]));
    data_[index].~T();
    Relocate(data_ + index, data_ + index + 1, count_ - index - 1);
    --count_;
    if (iterators_) OnRemove(index, 1);
}

template <class T>
void GArray<T>::Clear() {
    RemoveAll();
    if (data_) GAllocator::GetGlobal().Free(data_, capacity_ * sizeof(T));
    data_ = nullptr;
    capacity_ = 0;
    for (Iterator* i = iterators_; i; i = i->next_) {
        i->array_ = nullptr;
        i->index_ = -1;
    }
    iterators_ = nullptr;
}

template <class T>
int32_t GArray<T>::Find(const T& value) const {
    for (const Iterator* i = iterators_; i; i = i->next_) {
        if (!i->removed_ && i->index_ >= 0 && i->index_ < count_ && data_[i->index_] == value) return i->index_;
    }
    for (int32_t i = 0; i < count_; ++i) {
        if (data_[i] == value) return i;
    }
    return -1;
}

template <class T>
void GArray<T>::SetCount(int32_t count) {
    int32_t old = count_;
    if (count > old) {
        Reserve(count);
        for (; count_ < count; ++count_) new (data_ + count_) T();
        if (iterators_) OnInsert(old, count - old);
    } else {
        if (count < 0) count = 0;
        while (count_ > count) data_[--count_].~T();
        if (iterators_ && count < old) OnRemove(count, old - count);
    }
}

template <class T>
void GArray<T>::OnInsert(int32_t index, int32_t count) {
    for (Iterator* i = iterators_; i; i = i->next_) {
        // Between elements, a forward loop stands before index_ + 1 and a reverse one after index_ - 1: what is
        // inserted just there is still to be visited by neither.
        bool between = i->removed_ && i->index_ == (i->reverse_ ? index : index - 1);
        if (between ? !i->reverse_ : i->index_ >= index) i->index_ += count;
    }
}

template <class T>
void GArray<T>::OnRemove(int32_t index, int32_t count) {
    for (Iterator* i = iterators_; i; i = i->next_) {
        if (i->index_ >= index + count) {
            i->index_ -= count;
        } else if (i->index_ >= index) {
            i->removed_ = true;
            i->index_ = i->reverse_ ? index : index - 1;
        }
    }
}
