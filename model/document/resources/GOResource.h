#pragma once

#include "foundation/memory/GRefCount.h"
#include "model/document/GOObject.h"

class GACloneStrategy;
class GAObject;

// What page content refers to by a name: colour spaces and patterns, fonts, XObjects, graphics states, shadings and
// property lists. A resource stands for one PDF object, and the object factory keeps one resource for each, so that all
// who use it share what was derived from it. Lookups lend; who keeps a resource counts it.
class GOResource : public GOObject, public GRefCount {
  public:
    GOResource() = default;
    // Copies start unselected, without flags and uncounted.
    GOResource(const GOResource&) : GOObject(), GRefCount() {}
    GOResource& operator=(const GOResource&) = delete;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::Resource); }
    // A copy that stands on a new PDF object is the factory's resource for that object from now on.
    GOClone Clone(GOCloneStrategy& strategy) const final;

    virtual const GAObject& GetPDFObject() const = 0;
    virtual void SetPDFObject(const GAObject& object) = 0;

    // The factory's resource of this kind for the object.
    virtual GOResource* CreateFromPDFObject(const GAObject& object) const = 0;

    // Called before the document's objects go.
    virtual void ResetState() {}

    // The resource whose PDF object may be changed: this one, or when others use it too, one over a copy of the object.
    GOResource* AddReference(GACloneStrategy& strategy);

    // Takes another PDF object, under which the factory knows this resource from now on.
    void ReplacePDFObject(const GAObject& object);

  private:
    // A new resource of the same class, of which the factory knows nothing yet.
    virtual GSharedObject<GOResource> CreateCopy(GOCloneStrategy& strategy) const = 0;
};
