#include "model/content/elements/GOMarkable.h"

#include "model/content/elements/GOContent.h"

namespace {

// What everything outside marked content shares. Never freed, because content may outlive the statics.
GOMarkedContentState* GetNoMarks() {
    static const auto& state = *new GSharedObject<GOMarkedContentState>(new GOMarkedContentState);
    return state.Get();
}

}  // namespace

GOMarkable::GOMarkable() : state_(GetNoMarks()) {}

GOMarkable::GOMarkable(const GOMarkable& other, GOCloneStrategy& strategy)
    : state_(other.state_->GetCount() > 0 ? other.state_->Clone(strategy) : other.state_),
      compatibilityDepth_(other.compatibilityDepth_) {}

GArray<GSharedObject<GOMarkedContentProperty>> GOMarkable::GetItems() const {
    return state_->GetItems();
}

void GOMarkable::SetItems(const GArray<GSharedObject<GOMarkedContentProperty>>& items) {
    state_ = GMakeShared<GOMarkedContentState>(items);
    MarkOwnerChanged();
}

void GOMarkable::SetMarkedContentState(GOMarkedContentState* state) {
    state_ = state;
    MarkOwnerChanged();
}

void GOMarkable::SetCompatibilityDepth(int32_t depth) {
    compatibilityDepth_ = depth;
    MarkOwnerChanged();
}

void GOMarkable::MarkOwnerChanged() {
    if (GOContent* owner = GetOwnerContent()) owner->MarkChanged();
}
