#include "model/content/elements/GOContentObject.h"

#include "model/content/elements/GOContent.h"
#include "model/content/elements/GODetaching.h"

GOContentObject::GOContentObject(const GOContentObject& source) : GOObject(source), GOMarkable(source) {}

// The copy may go to another page. Nothing that can be seen changes for the original.
GOContentObject::GOContentObject(const GOContentObject& source, GOCloneStrategy& strategy)
    : GOObject(source), GOMarkable(source, strategy) {
    GODetachFromPage(const_cast<GOContentObject&>(source));
}

void GOContentObject::SetParent(GOContent* parent) {
    parent_ = parent ? parent->GetLink() : nullptr;
}

void GOContentObject::NotifyChanged() {
    if (GOContent* parent = GetParent()) parent->MarkChanged();
}
