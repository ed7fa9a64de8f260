#pragma once

#include <memory>
#include <type_traits>

#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"
#include "model/content/elements/GOSelectable.h"
#include "model/content/elements/GOUserFlags.h"
#include "model/document/GOTypeMask.h"

class GOCloneStrategy;
class GOVisitor;

class GOObjectBase : public GFastAllocatable {
  public:
    virtual ~GOObjectBase() = default;

    virtual const GOTypeMask& GetClassMask() const = 0;

    bool IsKindOf(const GOTypeMask& kinds) const { return GetClassMask().Intersects(kinds); }
};

class GOObject;

// What Clone answers. Most copies are the caller's alone. Those that the object factory keeps too, resources and
// bookmarks, are counted, and of them it holds one count. GOCloneOf gives either as what it is.
class GOClone {
  public:
    GOClone(std::nullptr_t) {}
    template <class T>
    GOClone(std::unique_ptr<T> copy) : object_(copy.get()), owned_(std::move(copy)) {}
    template <GCounted T>
    GOClone(const GSharedObject<T>& copy) : object_(copy.Get()), counted_(copy) {}

    // Lent.
    GOObject* Get() const { return object_; }

  private:
    template <class T>
    friend auto GOCloneOf(const T& source, GOCloneStrategy& strategy);

    GOObject* object_ = nullptr;
    std::unique_ptr<GOObjectBase> owned_;
    GSharedObject<GRefCount> counted_;
};

// The root of documents, pages, contents and what stands in them, resources, annotations and bookmarks.
class GOObject : public GOObjectBase, public GOSelectable, public GOUserFlags {
  public:
    // What the masks of all classes below this one include.
    static const GOTypeMask& GetBaseClassMask() { return GOTypeMask::OfClass(GOType::Object); }

    // A new object of the same class; the strategy says what it shares with this one. Null for what can't be copied.
    virtual GOClone Clone(GOCloneStrategy& strategy) const = 0;

    // Hands this object, and its children as its class decides, to the visitor.
    virtual void Accept(GOVisitor& visitor) = 0;
};

// A clone as what it is, since Clone always answers an object of the class it is called on: in a GSharedObject for a
// class that is counted, in a unique_ptr for any other.
template <class T>
auto GOCloneOf(const T& source, GOCloneStrategy& strategy) {
    static_assert(!std::is_same_v<T, GOObject>, "whether the copy has one owner depends on its class");
    GOClone clone = source.Clone(strategy);
    T* const copy = static_cast<T*>(clone.Get());
    static_cast<void>(clone.owned_.release());
    return std::conditional_t<GCounted<T>, GSharedObject<T>, std::unique_ptr<T>>(copy);
}
