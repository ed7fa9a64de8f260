#include "model/content/elements/GOContentObject.h"

#include "model/content/elements/GOContent.h"

GOContentObject::GOContentObject(const GOContentObject& source) : GOObject(source), GOMarkable(source) {}

GOContentObject::GOContentObject(const GOContentObject& source, GOCloneStrategy& strategy)
    : GOObject(source), GOMarkable(source, strategy) {}

void GOContentObject::NotifyChanged() {
    if (parent_) parent_->MarkChanged();
}
