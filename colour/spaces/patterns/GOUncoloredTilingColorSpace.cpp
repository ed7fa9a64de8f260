#include "colour/spaces/patterns/GOUncoloredTilingColorSpace.h"

#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/patterns/GOTilingColorSpace.h"
#include "foundation/memory/GBuffer.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/values/GAArray.h"
#include "visitors/GOVisitGuard.h"

GOTilingBaseSpace::GOTilingBaseSpace(const GAObject& array) : GOUniformColorSpace(array) {}
GOTilingBaseSpace::GOTilingBaseSpace(const GOTilingBaseSpace& source, GOCloneStrategy& strategy)
    : GOUniformColorSpace(source, strategy) {}
GOTilingBaseSpace::~GOTilingBaseSpace() = default;

GSharedObject<GOResource> GOTilingBaseSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOTilingBaseSpace>(*this, strategy);
}

void GOTilingBaseSpace::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitColorSpace(*this); });
    GOGuardVisit(visitor, [&] { visitor.GetProcessingStrategy().ProcessResourceOnce(GetBaseSpace(), visitor); });
}

void GOTilingBaseSpace::GetFamilyName(GBuffer& name) const {
    name = "TilingBaseSpace";
}

void GOTilingBaseSpace::ForgetDerived() {
    base_.Reset();
}

std::unique_ptr<GOColorValue> GOTilingBaseSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GetBaseSpace()->AdoptValue(std::move(value));
}

GOColorSpaceResource* GOTilingBaseSpace::GetBaseSpace() const {
    if (!base_) base_ = GOGetComponentSpace(GetPDFObject().ToArray().Get(1), kGOAlternateSpaceMissing);
    return base_.Get();
}

GOUncoloredTilingColorSpace::GOUncoloredTilingColorSpace(const GAObject& array) : GOPatternResource(array) {}
GOUncoloredTilingColorSpace::GOUncoloredTilingColorSpace(const GOUncoloredTilingColorSpace& source,
                                                         GOCloneStrategy& strategy)
    : GOPatternResource(source, strategy) {}
GOUncoloredTilingColorSpace::~GOUncoloredTilingColorSpace() = default;

GSharedObject<GOResource> GOUncoloredTilingColorSpace::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOUncoloredTilingColorSpace>(*this, strategy);
}

void GOUncoloredTilingColorSpace::Accept(GOVisitor& visitor) {
    GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    GOGuardVisit(visitor, [&] { visitor.VisitColorSpace(*this); });
    GOGuardVisit(visitor, [&] { strategy.ProcessResourceOnce(GetPattern(), visitor); });
    GOGuardVisit(visitor, [&] { strategy.ProcessResourceOnce(GetUnderlyingSpace(), visitor); });
}

void GOUncoloredTilingColorSpace::GetFamilyName(GBuffer& name) const {
    name = "UncoloredTilingPattern";
}

void GOUncoloredTilingColorSpace::ForgetDerived() {
    pattern_.Reset();
    underlying_.Reset();
}

bool GOUncoloredTilingColorSpace::IsSameSpace(const GOColorSpaceResource& other) const {
    if (&other == this) return true;
    if (other.GetType() != GetType()) return false;
    return GetPattern()->IsSameSpace(*static_cast<const GOUncoloredTilingColorSpace&>(other).GetPattern()) &&
           GetBaseSpace()->IsSameSpace(*other.GetBaseSpace());
}

std::unique_ptr<GOColorValue> GOUncoloredTilingColorSpace::AdoptValue(std::unique_ptr<GOColorValue> value) const {
    return GetUnderlyingSpace()->AdoptValue(std::move(value));
}

std::unique_ptr<GOColorValue> GOUncoloredTilingColorSpace::CreateInitialValue() const {
    return GetUnderlyingSpace()->CreateInitialValue();
}

void GOUncoloredTilingColorSpace::ClampValue(GOColorValue& value) const {
    GetUnderlyingSpace()->ClampValue(value);
}

void GOUncoloredTilingColorSpace::GetBBox(GRect& box) const {
    GetPattern()->GetBBox(box);
}

void GOUncoloredTilingColorSpace::ResetGraphicsState(const GOGraphicsState& state) {
    GetPattern()->ResetGraphicsState(state);
}

// An element of the array as a space of the one kind that it may be.
template <class Space>
static Space* FindElement(const GOColorSpaceResource& pair, int32_t index, GOColorSpaceType type) {
    GOColorSpaceResource* space = GOObjectFactory::Get()->GetColorSpace(pair.GetPDFObject().ToArray().Get(index));
    if (!space || space->GetType() != type) throw GAExWrongObjectType();
    return static_cast<Space*>(space);
}

GOTilingColorSpace* GOUncoloredTilingColorSpace::GetPattern() const {
    if (!pattern_) pattern_ = FindElement<GOTilingColorSpace>(*this, 1, GOColorSpaceType::TilingPattern);
    return pattern_.Get();
}

GOTilingBaseSpace* GOUncoloredTilingColorSpace::GetUnderlyingSpace() const {
    if (!underlying_) underlying_ = FindElement<GOTilingBaseSpace>(*this, 2, GOColorSpaceType::TilingBase);
    return underlying_.Get();
}

void GOUncoloredTilingColorSpace::SetUnderlyingSpace(GOTilingBaseSpace& space) {
    GAObject object = space.GetPDFObject();
    object.CopyToDoc(GetPDFObject().GetDoc(), false);
    GetPDFObject().ToArray().Put(2, object);
    underlying_.Reset();
}
