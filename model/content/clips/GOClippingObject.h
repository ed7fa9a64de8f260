#pragma once

#include <cstdint>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "model/content/elements/GOContentObject.h"

class GOQuadrilateral;
struct GRect;

// A clip. It is never a child of a content: graphics states and elements painted under it hold it together. Who changes
// a clip that others hold first takes an unshared copy.
//
// Elements that are copied or moved take their clip along, so it may be in force in several contents. Its parent is the
// one that it came to last; a change marks them all.
class GOClippingObject : public GOContentObject, public GRefCount {
  public:
    GOClippingObject() = default;
    GOClippingObject(const GOClippingObject& source) : GOContentObject(source), GRefCount() {}
    GOClippingObject(const GOClippingObject& source, GOCloneStrategy& strategy)
        : GOContentObject(source, strategy), GRefCount() {}

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ClippingObject); }

    void SetParent(GOContent* parent) override;
    void NotifyChanged() override;

    // By identity, not by shape. Null is contained in everything.
    virtual bool Contains(const GOClippingObject* other) const { return !other || other == this; }
    // This object, or when others hold it too, a copy that shares its members.
    GSharedObject<GOClippingObject> GetUnshared();

    bool Intersects(const GOQuadrilateral& quad) const { return TestIntersection(quad, false); }
    // With the interior, or with the outline alone.
    virtual bool TestIntersection(const GOQuadrilateral& quad, bool withInterior) const = 0;
    virtual bool HasClip() const { return true; }
    // Space 0 is the object's own, 1 the page's, 2 the device's.
    virtual void GetBounds(GRect& bounds, int32_t space) const = 0;

  protected:
    // Puts a new member into all contents that this clip is in.
    void Adopt(GOClippingObject& member) const;

  private:
    std::vector<GSharedObject<GOContentLink>> earlierParents_;
};
