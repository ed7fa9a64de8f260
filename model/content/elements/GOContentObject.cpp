#include "model/content/elements/GOContentObject.h"

#include "model/content/elements/GOContent.h"

GOContentObject::GOContentObject(const GOContentObject& source) : GOObject(source), GOMarkable(source) {}

GOContentObject::GOContentObject(const GOContentObject& source, GOCloneStrategy& strategy)
    : GOObject(source), GOMarkable(source, strategy) {}

void GOContentObject::SetParent(GOContent* parent) {
    parent_ = parent ? parent->GetLink() : nullptr;
}

void GOContentObject::NotifyChanged() {
    if (GOContent* parent = GetParent()) parent->MarkChanged();
}
