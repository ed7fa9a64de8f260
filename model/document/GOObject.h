#pragma once

#include <memory>

#include "foundation/memory/GFastAllocatable.h"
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

// The root of documents, pages, contents and what stands in them, resources, annotations and bookmarks.
class GOObject : public GOObjectBase, public GOSelectable, public GOUserFlags {
  public:
    // A new object of the same class; the strategy says what it shares with this one. Null for what can't be copied.
    virtual std::unique_ptr<GOObject> Clone(GOCloneStrategy& strategy) const = 0;

    // Hands this object, and its children as its class decides, to the visitor.
    virtual void Accept(GOVisitor& visitor) = 0;
};

// A clone as what it is: Clone always answers an object of the class it is called on.
template <class T>
std::unique_ptr<T> GOCloneOf(const T& source, GOCloneStrategy& strategy) {
    return std::unique_ptr<T>(static_cast<T*>(source.Clone(strategy).release()));
}
