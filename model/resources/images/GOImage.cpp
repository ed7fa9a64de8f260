#include "model/resources/images/GOImage.h"

#include "model/content/paths/GOQuadrilateral.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/GOObjectFactory.h"
#include "model/resources/images/GOImageResource.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "visitors/GOVisitGuard.h"

GOImage::GOImage(GOImageResource* resource) : GOXObject(resource) {}

GOImage::GOImage(const GOImage& other, GOCloneStrategy& strategy)
    : GOXObject(other, strategy), GOImageInterface(other, strategy) {}

GOClone GOImage::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOImage>(*this, strategy);
}

static bool NamesSameSpace(const GOImageResource& a, const GOImageResource& b) {
    const auto get = [](const GOImageResource& image) {
        return GOGetImageParameter(image.GetStream().GetDict(), "CS", "ColorSpace");
    };
    return get(a).IsEquivalent(get(b));
}

void GOImage::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    const GSharedObject<GOImageResource> before(GetImageResource());
    if (AcceptResource(visitor) && replacement_ && !NamesSameSpace(*before, *GetImageResource()))
        replacement_ = nullptr;
    AcceptColorSpace(*this, visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitImage(*this); });
}

void GOImage::GetBounds(GRect& bounds, int32_t space) const {
    GOGetUnitSquareBounds(*this, bounds, space);
}

bool GOImage::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    return GOUnitSquareIntersects(*this, area);
}

void GOImage::SetGraphicsState(const GOGraphicsState& state) {
    GOXObject::SetGraphicsState(state);
    if (IsImageMask()) maskColor_ = state.GetFillColor();
}

void GOImage::GetGraphicsState(GOGraphicsState& state) const {
    GOXObject::GetGraphicsState(state);
    if (maskColor_.HasColorSpace()) state.SetFillColor(maskColor_);
}

GOImageResource* GOImage::GetImageResource() const {
    return static_cast<GOImageResource*>(GetResource());
}

bool GOImage::IsImageMask() const {
    const GOImageResource* resource = GetImageResource();
    return resource && resource->IsImageMask();
}

GAObject GOImage::GetParameter(const char* shortKey, const char* longKey) const {
    return GOGetImageParameter(GetImageResource()->GetStream().GetDict(), shortKey, longKey);
}

std::unique_ptr<GInStream> GOImage::GetStoredData() const {
    return GetImageResource()->GetStream().GetStream(false);
}

void GOImage::GetFilters(GArray<GAFilter>& filters) const {
    GetImageResource()->GetStream().GetFilters(filters);
}

GOColorSpaceResource* GOImage::FindColorSpace() const {
    return GetImageResource()->GetColorSpace();
}

static GOXObjectResource* CopyWithColorSpace(const GOImageResource& original, const GOColorSpaceResource& space) {
    const GAUndoSuspender suspender(original.GetStream().GetDoc());
    const GAStream image = GACloneShallow(original.GetStream()).ToStream();
    GAObject object = space.GetPDFObject();
    object.CopyToDoc(image.GetDoc(), false);
    image.GetDict().Put(GNameKey("ColorSpace"), object);
    return GOObjectFactory::Get()->GetXObjectResource(image);
}

// Other uses that are selected too learn of the copy from the strategy.
void GOImage::StoreColorSpace(GOColorSpaceResource& space, GOProcessingStrategy& strategy) {
    GOXObjectResource* const copy = CopyWithColorSpace(*GetImageResource(), space);
    strategy.RecordReplacement(*GetResource(), *copy, false);
    strategy.ResetHasReplacements();
    StoreResource(copy);
}

// An image that is its own mask is masked by nothing.
static GOImageResource* FindMaskImage(const GOImageResource& image, const char* key) {
    const GAObject mask = image.GetStream().GetDict().Get(GNameKey(GBuffer::Borrow(key)));
    if (mask.GetType() != GAType::Stream) return nullptr;
    GOXObjectResource* const resource = GOObjectFactory::Get()->GetXObjectResource(mask.ToStream());
    const bool serves = resource && resource != &image && resource->IsKindOf(GOType::ImageResource);
    return serves ? static_cast<GOImageResource*>(resource) : nullptr;
}

GOImageResource* GOImage::GetMask() const {
    return FindMaskImage(*GetImageResource(), "Mask");
}

GOImageResource* GOImage::GetSoftMask() const {
    return FindMaskImage(*GetImageResource(), "SMask");
}

void GOImage::GetColorKeyMask(GArray<int32_t>& ranges) const {
    ranges.Clear();
    const GAObject mask = GetImageResource()->GetStream().GetDict().Get(GNameKey("Mask"));
    if (mask.GetType() != GAType::Array) return;
    const GAArray numbers = mask.ToArray();
    for (int32_t i = 0; i < numbers.GetCount(); ++i) ranges.Append(GAAsInt(numbers.Get(i), 0));
}

void GOImage::GetMatteColor(GOColor& color) const {
    color = GOColor();
    const GOImageResource* const mask = GetSoftMask();
    GOColorSpaceResource* const space = mask ? GetColorSpace() : nullptr;
    if (!space || !space->IsUniform()) return;
    const GAObject matte = mask->GetStream().GetDict().Get(GNameKey("Matte"));
    if (matte.GetType() != GAType::Array || matte.ToArray().GetCount() != space->GetComponentCount()) return;
    GArray<double> components;
    for (int32_t i = 0; i < space->GetComponentCount(); ++i) components.Append(GAAsReal(matte.ToArray().Get(i), 0));
    color.Set(space, std::make_unique<GOColorNValue>(components));
}

bool GOImage::ApplyReplacementColorSpace() {
    Copies copies;
    return ApplyReplacementColorSpace(copies);
}

bool GOImage::ApplyReplacementColorSpace(Copies& copies) {
    if (!replacement_) return false;
    GOXObjectResource*& copy = copies[{GetResource(), replacement_.Get()}];
    if (!copy) copy = CopyWithColorSpace(*GetImageResource(), *replacement_);
    StoreResource(copy);
    replacement_ = nullptr;
    return true;
}

static GOQuadrilateral GetUnitSquare(const GOElement& element) {
    GOQuadrilateral square(GRect{0, 0, 1, 1});
    square.Transform(element.GetMatrix());
    return square;
}

void GOGetUnitSquareBounds(const GOElement& element, GRect& bounds, int32_t space) {
    GOQuadrilateral square = GetUnitSquare(element);
    square.TransformToSpace(space);
    square.GetBoundingBox(bounds);
}

bool GOUnitSquareIntersects(const GOElement& element, const GOQuadrilateral& area) {
    const GOQuadrilateral square = GetUnitSquare(element);
    return square.Intersects(area) || square.ContainsPoint(area[0]) || area.ContainsPoint(square[0]);
}
