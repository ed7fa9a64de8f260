#include "model/content/processing/GOProcessOnceContent.h"

#include "model/content/elements/GOContainer.h"
#include "model/content/processing/GOProcessingContext.h"

GOProcessOnceContent::GOProcessOnceContent(GOContainer& owner, GOVisitor& visitor)
    : GOContent(&owner), visitor_(visitor) {
    const GOTypeMask& ownerMask = owner.GetClassMask();
    const GOType kind = ownerMask.Intersects(GOType::Page)   ? GOType::PageContent
                        : ownerMask.Intersects(GOType::Form) ? GOType::FormContent
                                                             : GOType::None;
    if (kind == GOType::None) return;
    mask_ = GOContent::GetClassMask();
    mask_ |= GOType::ProcessOnceContent;
    mask_ |= kind;
}

GOProcessOnceContent::GOProcessOnceContent(const GOProcessOnceContent& other, GOCloneStrategy& strategy)
    : GOContent(other, strategy), mask_(other.mask_), visitor_(other.visitor_) {}

GOClone GOProcessOnceContent::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOProcessOnceContent>(*this, strategy);
}

void GOProcessOnceContent::Append(std::unique_ptr<GOContentObject> object) {
    GOVisitScope visits(true);
    visits.Next();
    object->Accept(visitor_);
}
