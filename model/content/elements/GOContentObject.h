#pragma once

#include "foundation/memory/GRefCount.h"
#include "model/content/elements/GOMarkable.h"
#include "model/document/GOObject.h"

class GOContent;

// Leads to a content for as long as that lives. Clips are shared, and may outlive the content that they came from.
struct GOContentLink : GRefCount {
    explicit GOContentLink(GOContent* target) : content(target) {}
    GOContent* content;
};

// What stands in a content: painted elements, marks, clips and operators that nobody knows. It belongs to its content
// and tells it about every change.
class GOContentObject : public GOObject, public GOMarkable {
  public:
    GOContentObject() = default;
    // Copies are in no content. They share the marked-content state, or with a strategy get a copy of it.
    GOContentObject(const GOContentObject& source);
    GOContentObject(const GOContentObject& source, GOCloneStrategy& strategy);
    GOContentObject& operator=(const GOContentObject&) = delete;

    const GOTypeMask& GetClassMask() const override { return GOTypeMask::OfClass(GOType::ContentObject); }

    // Null while the object is in no content.
    GOContent* GetParent() const { return parent_ ? parent_->content : nullptr; }
    virtual void SetParent(GOContent* parent);

    // Every setter calls it after the change.
    virtual void NotifyChanged();

    GOContent* GetOwnerContent() const override { return GetParent(); }

  private:
    GSharedObject<GOContentLink> parent_;
};
