#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <type_traits>
#include <utility>

#include "foundation/memory/GFastAllocatable.h"

// Base of objects that are shared through GSharedObject and used by one thread at a time. The last Release deletes.
class GRefCount {
  public:
    GRefCount() = default;
    // A copy is a new object that nobody holds yet.
    GRefCount(const GRefCount&) {}
    GRefCount& operator=(const GRefCount&) { return *this; }
    virtual ~GRefCount() = default;

    void AddRef() const { ++references_; }
    void Release() const {
        if (--references_ == 0) delete this;
    }
    int32_t GetRefCount() const { return references_; }

  private:
    mutable int32_t references_ = 0;
};

// The same for objects whose handles are held by several threads.
class GThreadSafeRefCount {
  public:
    GThreadSafeRefCount() = default;
    GThreadSafeRefCount(const GThreadSafeRefCount&) {}
    GThreadSafeRefCount& operator=(const GThreadSafeRefCount&) { return *this; }
    virtual ~GThreadSafeRefCount() = default;

    void AddRef() const { references_.fetch_add(1, std::memory_order_relaxed); }
    void Release() const {
        if (references_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
    }
    int32_t GetRefCount() const { return references_.load(std::memory_order_relaxed); }

  private:
    mutable std::atomic<int32_t> references_ = 0;
};

template <class T>
concept GCounted = requires(const T& object) {
    object.AddRef();
    object.Release();
};

// A counted handle of one pointer; may be empty. Of a T that counts itself (GRefCount, GThreadSafeRefCount) it can be
// made from any pointer to the object, at any time. Any other T is taken over from a unique_ptr and counted beside it.
// T may be incomplete where a handle is only declared.
template <class T>
class GSharedObject {
  public:
    GSharedObject() = default;
    GSharedObject(std::nullptr_t) {}
    GSharedObject(T* object) : pointer_(const_cast<std::remove_const_t<T>*>(object)) {
        static_assert(sizeof(T) && GCounted<T>, "an object without a count is taken over from a unique_ptr");
        AddRef();
    }
    template <class U>
    requires std::is_convertible_v<U*, T*> GSharedObject(std::unique_ptr<U> object) {
        if (!object) return;
        if constexpr (GCounted<T>) {
            *this = GSharedObject(static_cast<T*>(object.release()));
        } else {
            pointer_ = new Holder{{}, std::unique_ptr<T>(std::move(object)), 1};
        }
    }
    GSharedObject(const GSharedObject& other) : pointer_(other.pointer_) { AddRef(); }
    GSharedObject(GSharedObject&& other) noexcept : pointer_(std::exchange(other.pointer_, nullptr)) {}
    template <class U>
    requires(!std::is_same_v<U, T> && std::is_convertible_v<U*, T*>) GSharedObject(const GSharedObject<U>& other)
        : GSharedObject(static_cast<T*>(other.Get())) {}
    ~GSharedObject() { Release(); }

    GSharedObject& operator=(GSharedObject other) noexcept {
        Swap(other);
        return *this;
    }
    void Swap(GSharedObject& other) noexcept { std::swap(pointer_, other.pointer_); }
    void Reset() { GSharedObject().Swap(*this); }

    T* Get() const {
        static_assert(sizeof(T) > 0, "T must be complete here");
        if constexpr (GCounted<T>) {
            return static_cast<T*>(pointer_);
        } else {
            return pointer_ ? static_cast<Holder*>(pointer_)->object.get() : nullptr;
        }
    }
    T* operator->() const { return Get(); }
    T& operator*() const { return *Get(); }
    explicit operator bool() const { return pointer_ != nullptr; }

    // Whether both name the same object.
    friend bool operator==(const GSharedObject& a, const GSharedObject& b) { return a.pointer_ == b.pointer_; }
    friend bool operator==(const GSharedObject& a, const T* b) { return a.Get() == b; }
    friend bool operator==(const GSharedObject& a, std::nullptr_t) { return a.pointer_ == nullptr; }

  private:
    struct Holder : GFastAllocatable {
        std::unique_ptr<T> object;
        int32_t references;
        Holder(GFastAllocatable, std::unique_ptr<T> taken, int32_t count)
            : object(std::move(taken)), references(count) {}
    };

    void AddRef() const {
        static_assert(sizeof(T) > 0, "T must be complete here");
        if (!pointer_) return;
        if constexpr (GCounted<T>) {
            static_cast<T*>(pointer_)->AddRef();
        } else {
            ++static_cast<Holder*>(pointer_)->references;
        }
    }
    void Release() {
        static_assert(sizeof(T) > 0, "T must be complete here");
        if (!pointer_) return;
        void* pointer = std::exchange(pointer_, nullptr);
        if constexpr (GCounted<T>) {
            static_cast<T*>(pointer)->Release();
        } else if (auto* holder = static_cast<Holder*>(pointer); --holder->references == 0) {
            delete holder;
        }
    }

    void* pointer_ = nullptr;  // the T itself, or its Holder
};

// A new object in its first handle.
template <class T, class... Args>
GSharedObject<T> GMakeShared(Args&&... args) {
    if constexpr (GCounted<T>) {
        return GSharedObject<T>(new T(std::forward<Args>(args)...));
    } else {
        return GSharedObject<T>(std::make_unique<T>(std::forward<Args>(args)...));
    }
}
