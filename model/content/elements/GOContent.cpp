#include "model/content/elements/GOContent.h"

#include "foundation/signals/GProgress.h"
#include "model/content/elements/GOBounds.h"
#include "model/content/elements/GODetaching.h"
#include "model/content/elements/GOElement.h"
#include "model/content/forms/GOForm.h"
#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/pages/GOPage.h"
#include "visitors/GOVisitor.h"

// So often may the installed progress callback cancel a walk.
static constexpr int32_t kChildrenPerProgressStep = 1001;

GOContent::GOContent(GOContainer* owner) : owner_(owner) {}

GOContent::GOContent(const GOContent& source, GOCloneStrategy& strategy)
    : GOObject(source),
      owner_(nullptr),
      changed_(source.changed_),
      complete_(source.complete_),
      failure_(source.failure_),
      nextID_(source.nextID_) {
    const GOMarkedContentCopies sequences(strategy);
    children_.Reserve(source.GetCount());
    for (const std::unique_ptr<GOContentObject>& child : source.children_) {
        std::unique_ptr<GOContentObject> copy = GOCloneOf(*child, strategy);
        copy->SetParent(this);
        children_.Append(std::move(copy));
    }
}

GOContent::~GOContent() = default;

void GOContent::Append(std::unique_ptr<GOContentObject> child) {
    InsertAt(GetCount(), std::move(child));
}

void GOContent::InsertAt(int32_t index, std::unique_ptr<GOContentObject> child) {
    GOContentObject& inserted = *child;
    children_.Insert(index, std::move(child));
    inserted.SetParent(this);
    MarkChanged();
}

bool GOContent::InsertNextTo(const GOContentObject& existing, std::unique_ptr<GOContentObject>& child, bool before) {
    const int32_t index = FindChild(existing);
    if (index < 0) return false;
    InsertAt(before ? index : index + 1, std::move(child));
    return true;
}

std::unique_ptr<GOContentObject> GOContent::Remove(const GOContentObject& child) {
    const int32_t index = FindChild(child);
    return index < 0 ? nullptr : RemoveAt(index);
}

std::unique_ptr<GOContentObject> GOContent::RemoveAt(int32_t index) {
    GODetachFromPage(*children_[index]);
    return TakeOut(index);
}

void GOContent::Delete(const GOContentObject& child) {
    if (const int32_t index = FindChild(child); index >= 0) DeleteAt(index);
}

void GOContent::DeleteAt(int32_t index) {
    std::unique_ptr<GOContentObject> child = TakeOut(index);
    if (innermostWalk_) deleted_.Append(std::move(child));
}

std::unique_ptr<GOContentObject> GOContent::TakeOut(int32_t index) {
    std::unique_ptr<GOContentObject> child = std::move(children_[index]);
    children_.RemoveAt(index);
    MarkChanged();
    child->SetParent(nullptr);
    return child;
}

std::unique_ptr<GOContentObject> GOContent::Replace(const GOContentObject& oldChild,
                                                    std::unique_ptr<GOContentObject>& newChild) {
    const int32_t index = FindChild(oldChild);
    if (index < 0) return nullptr;
    GODetachFromPage(*children_[index]);
    std::unique_ptr<GOContentObject> removed = std::exchange(children_[index], std::move(newChild));
    removed->SetParent(nullptr);
    children_[index]->SetParent(this);
    MarkChanged();
    return removed;
}

int32_t GOContent::GetCurrentIndex() const {
    if (!innermostWalk_ || innermostWalk_->IsRemoved()) return -1;
    const int32_t index = innermostWalk_->GetIndex();
    return index < GetCount() ? index : -1;
}

GOContentObject* GOContent::GetCurrent() const {
    const int32_t index = GetCurrentIndex();
    return index < 0 ? nullptr : GetAt(index);
}

int32_t GOContent::NextID() {
    const int32_t id = nextID_;
    // After the largest comes the smallest, and after -1 comes 1.
    nextID_ = id == -1 ? 1 : int32_t(uint32_t(id) + 1);
    return id;
}

void GOContent::AcceptChildren(GOVisitor& visitor) {
    struct WalkScope {
        const Children::Iterator*& innermost;
        const Children::Iterator* outer;
        ~WalkScope() { innermost = outer; }
    };
    GOPage* const page = FindPage();
    const GOLendingScope lending(page ? page : GOProcessingContext::GetLendingPage());
    Children::Iterator walk(children_, visitor.GetProcessingStrategy().GetReverseOrder());
    WalkScope scope{innermostWalk_, std::exchange(innermostWalk_, &walk)};
    GOVisitScope visits;
    for (int32_t count = 1; walk.Next(); ++count) {
        if (count % kChildrenPerProgressStep == 0) GProgressStep(0);
        visits.Next();
        (*walk)->Accept(visitor);
        if (!scope.outer) deleted_.RemoveAll();
    }
}

GOPage* GOContent::FindPage() const {
    if (const auto* form = dynamic_cast<const GOForm*>(owner_)) {
        return form->GetParent() ? form->GetParent()->FindPage() : nullptr;
    }
    return dynamic_cast<GOPage*>(owner_);
}

// Whoever removes or replaces a child mostly does so with the one being visited.
int32_t GOContent::FindChild(const GOContentObject& child) const {
    if (const int32_t current = GetCurrentIndex(); current >= 0 && GetAt(current) == &child) return current;
    for (int32_t i = 0; i < GetCount(); ++i) {
        if (GetAt(i) == &child) return i;
    }
    return -1;
}

GRect GOContent::GetContentBounds() const {
    GRect all;
    for (int32_t i = 0; i < GetCount(); ++i) {
        const GOContentObject& object = *GetAt(i);
        if (!object.IsKindOf(GOType::Element)) continue;
        GRect bounds;
        static_cast<const GOElement&>(object).GetBounds(bounds, kContentSpace);
        GOAddRect(all, bounds);
    }
    return all;
}
