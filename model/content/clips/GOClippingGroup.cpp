#include "model/content/clips/GOClippingGroup.h"

#include <algorithm>

#include "foundation/geometry/GMatrix.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "visitors/GOVisitGuard.h"

GOClippingGroup::GOClippingGroup(const GOClippingGroup& source, GOCloneStrategy& strategy) : GOClippingObject(source) {
    members_.reserve(source.members_.size() + 1);
    for (const GSharedObject<GOClippingObject>& member : source.members_) {
        if (auto copy = GOMarkedContentCopies::CloneClip(member.Get(), strategy)) members_.push_back(copy);
    }
}

GOClippingGroup::~GOClippingGroup() {
    while (!members_.empty()) members_.pop_back();
}

GOClone GOClippingGroup::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOClippingGroup>(*this, strategy);
}

void GOClippingGroup::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.BeginClippingGroup(*this); });
    AcceptMembers(visitor);
    GOGuardVisit(visitor, [&] { visitor.EndClippingGroup(*this); });
}

// The strategy accepts each member once in a walk, however many groups hold it, and may put another in its place. The
// visitor may change the group meanwhile.
void GOClippingGroup::AcceptMembers(GOVisitor& visitor) {
    const std::vector<GSharedObject<GOClippingObject>> members = members_;
    std::vector<GSharedObject<GOClippingObject>> kept;
    bool replaced = false;
    for (const GSharedObject<GOClippingObject>& member : members) {
        GSharedObject<GOClippingObject> answer =
            visitor.GetProcessingStrategy().ProcessClipGroupOnce(member.Get(), visitor);
        replaced = replaced || !(answer == member);
        if (answer) kept.push_back(std::move(answer));
    }
    if (!replaced) return;
    members_ = std::move(kept);
    for (const GSharedObject<GOClippingObject>& member : members_) Adopt(*member);
    NotifyChanged();
}

// Members are in every content that the group is in. Groups share members in many levels, which are walked only for a
// new parent.
void GOClippingGroup::SetParent(GOContent* parent) {
    if (parent == GetParent()) return;
    GOClippingObject::SetParent(parent);
    for (const GSharedObject<GOClippingObject>& member : members_) member->SetParent(parent);
}

void GOClippingGroup::SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items) {
    for (const GSharedObject<GOClippingObject>& member : members_) member->SetItems(items);
}

void GOClippingGroup::SetMarkedContentState(GOMarkedContentState* state) {
    for (const GSharedObject<GOClippingObject>& member : members_) member->SetMarkedContentState(state);
}

bool GOClippingGroup::Contains(const GOClippingObject* other) const {
    if (GOClippingObject::Contains(other)) return true;
    for (auto member = members_.rbegin(); member != members_.rend(); ++member) {
        if ((*member)->Contains(other)) return true;
    }
    if (!other->IsKindOf(GOType::ClippingGroup) || other->IsKindOf(GOType::TextClippingGroup)) return false;
    const auto& group = static_cast<const GOClippingGroup&>(*other);
    return std::all_of(group.members_.rbegin(), group.members_.rend(),
                       [&](const GSharedObject<GOClippingObject>& member) { return Contains(member.Get()); });
}

bool GOClippingGroup::TestIntersection(const GOQuadrilateral& quad, bool withInterior) const {
    return std::all_of(members_.begin(), members_.end(), [&](const GSharedObject<GOClippingObject>& member) {
        return member->TestIntersection(quad, withInterior);
    });
}

bool GOClippingGroup::HasClip() const {
    return std::any_of(members_.begin(), members_.end(),
                       [](const GSharedObject<GOClippingObject>& member) { return member->HasClip(); });
}

void GOClippingGroup::GetBounds(GRect& bounds, int32_t space) const {
    constexpr double kUnclipped = 1000000;
    bounds = GRect(-kUnclipped, -kUnclipped, kUnclipped, kUnclipped);
    for (const GSharedObject<GOClippingObject>& member : members_) {
        GRect other;
        member->GetBounds(other, space);
        bounds.x0 = std::max(bounds.x0, other.x0);
        bounds.y0 = std::max(bounds.y0, other.y0);
        bounds.x1 = std::min(bounds.x1, other.x1);
        bounds.y1 = std::min(bounds.y1, other.y1);
        if (bounds.x1 < bounds.x0 || bounds.y1 < bounds.y0) {
            bounds = GRect();
            return;
        }
    }
}

void GOClippingGroup::Append(GOClippingObject* clip) {
    Adopt(*clip);
    members_.emplace_back(clip);
    NotifyChanged();
}

// Nested plain groups are runs of clips that other groups share (see GOAddClip), and these are to lose nothing.
bool GOClippingGroup::Remove(const GOClippingObject* clip) {
    for (int32_t i = GetCount(); i-- > 0;) {
        GOClippingObject* member = GetAt(i);
        if (member == clip) {
            members_.erase(members_.begin() + i);
            NotifyChanged();
            return true;
        }
        if (!member->IsKindOf(GOType::ClippingGroup)) continue;
        const GSharedObject<GOClippingObject> nested = GOAsPlainGroup(member) ? member->GetUnshared() : member;
        if (!static_cast<GOClippingGroup&>(*nested).Remove(clip)) continue;
        SetAt(i, nested.Get());
        return true;
    }
    return false;
}

void GOClippingGroup::SetAt(int32_t index, GOClippingObject* clip) {
    if (members_[size_t(index)] == clip) return;
    Adopt(*clip);
    members_[size_t(index)] = clip;
    NotifyChanged();
}

GOClippingGroup* GOAsPlainGroup(GOClippingObject* clip) {
    const bool isPlain = clip && clip->IsKindOf(GOType::ClippingGroup) && !clip->IsKindOf(GOType::TextClippingGroup);
    return isPlain ? static_cast<GOClippingGroup*>(clip) : nullptr;
}
