#include "model/content/clips/GOClippingObject.h"

#include "model/content/elements/GOContent.h"
#include "model/document/GOCloneStrategy.h"

GSharedObject<GOClippingObject> GOClippingObject::GetUnshared() {
    if (GetRefCount() < 2) return this;
    GOCloneStrategyShallow sharing;
    return GOCloneOf(*this, sharing);
}

void GOClippingObject::SetParent(GOContent* parent) {
    if (GOContent* earlier = GetParent(); earlier && parent && earlier != parent) {
        std::erase_if(earlierParents_, [&](const auto& link) { return !link->content || link->content == earlier; });
        earlierParents_.emplace_back(earlier->GetLink());
    }
    GOContentObject::SetParent(parent);
}

void GOClippingObject::NotifyChanged() {
    GOContentObject::NotifyChanged();
    for (const GSharedObject<GOContentLink>& link : earlierParents_) {
        if (link->content) link->content->MarkChanged();
    }
}

void GOClippingObject::Adopt(GOClippingObject& member) const {
    for (const GSharedObject<GOContentLink>& link : earlierParents_) {
        if (link->content) member.SetParent(link->content);
    }
    if (GetParent()) member.SetParent(GetParent());
}
