#include "model/resources/images/GOInlineImage.h"

#include <algorithm>

#include "filters/jpeg/GDCTDecode.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GMemoryInStream.h"
#include "model/content/elements/GOContainer.h"
#include "model/content/elements/GOContent.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/resources/GOResourceManager.h"
#include "model/resources/images/GOImage.h"
#include "pdf/objects/GAObjectLayer.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "visitors/GOVisitGuard.h"

GOInlineImage::GOInlineImage() : dict_(GADoc::GetDefault(), GAStorage::Inline) {}

GOInlineImage::GOInlineImage(const GOInlineImage& other, GOCloneStrategy& strategy)
    : GOElement(other, strategy),
      GOImageInterface(other, strategy),
      dict_(GADoc::GetDefault(), GAStorage::Inline),
      data_(other.data_),
      space_(CloneSpace(other.FindColorSpace(), strategy)),
      hasSpace_(true) {
    GADeepCloneStrategy everything;
    other.dict_.CopyEntriesTo(dict_, everything);
}

GOClone GOInlineImage::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOInlineImage>(*this, strategy);
}

void GOInlineImage::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    AcceptColorSpace(*this, visitor);
    GOGuardVisit(visitor, [&] { visitor.VisitInlineImage(*this); });
}

void GOInlineImage::GetBounds(GRect& bounds, int32_t space) const {
    GOGetUnitSquareBounds(*this, bounds, space);
}

bool GOInlineImage::IntersectsQuadrilateral(const GOQuadrilateral& area) const {
    return GOUnitSquareIntersects(*this, area);
}

void GOInlineImage::SetGraphicsState(const GOGraphicsState& state) {
    GOElement::SetGraphicsState(state);
    if (IsImageMask()) maskColor_ = state.GetFillColor();
}

void GOInlineImage::GetGraphicsState(GOGraphicsState& state) const {
    GOElement::GetGraphicsState(state);
    if (maskColor_.HasColorSpace()) state.SetFillColor(maskColor_);
}

GAObject GOInlineImage::GetParameter(const char* shortKey, const char* longKey) const {
    return GOGetImageParameter(dict_, shortKey, longKey);
}

void GOInlineImage::GetFilters(GArray<GAFilter>& filters) const {
    GADocFactory::GetFilters(dict_, filters);
}

bool GOInlineImage::IsImageMask() const {
    return GAAsBool(GetParameter("IM", "ImageMask"), false);
}

std::unique_ptr<GInStream> GOInlineImage::GetStoredData() const {
    return std::make_unique<GMemoryInStream>(data_);
}

namespace {

bool IsDeviceSpace(const GAName& name) {
    return name.EqualsText("DeviceGray") || name.EqualsText("DeviceRGB") || name.EqualsText("DeviceCMYK");
}

}  // namespace

GOColorSpaceResource* GOInlineImage::FindNamedSpace(const GAName& name) const {
    if (IsDeviceSpace(name)) return GOObjectFactory::Get()->GetColorSpace(name, true);
    GOContainer* const owner = GetParent() ? GetParent()->GetOwner() : nullptr;
    GOResourceManager* const resources = owner ? owner->GetResourceManager() : nullptr;
    return resources ? resources->GetColorSpace(name.GetName(), false, true) : nullptr;
}

// The factory knows neither the short names nor the resources, so a palette's array is written out for it.
GOColorSpaceResource* GOInlineImage::MakeColorSpace() const {
    const GAObject space = GetParameter("CS", "ColorSpace");
    if (space.GetType() == GAType::Name) return FindNamedSpace(GOGetLongSpaceName(space.ToName()));
    if (space.GetType() != GAType::Array) return nullptr;
    const GAArray written(GADoc::GetDefault(), GAStorage::Inline);
    for (int32_t i = 0; i < space.ToArray().GetCount(); ++i) {
        const GAObject part = space.ToArray().Get(i);
        if (part.GetType() != GAType::Name) {
            written.Append(part);
            continue;
        }
        const GAName name = GOGetLongSpaceName(part.ToName());
        const GOColorSpaceResource* const base = i == 1 && !IsDeviceSpace(name) ? FindNamedSpace(name) : nullptr;
        written.Append(base ? base->GetPDFObject() : name);
    }
    return GOObjectFactory::Get()->GetColorSpace(written);
}

GOColorSpaceResource* GOInlineImage::FindColorSpace() const {
    if (!hasSpace_ && !IsImageMask()) space_ = MakeColorSpace();
    hasSpace_ = true;
    return space_.Get();
}

void GOInlineImage::StoreColorSpace(GOColorSpaceResource& space, GOProcessingStrategy&) {
    space_ = &space;
    hasSpace_ = true;
}

int64_t GOInlineImage::GetDecodedSize() const {
    const int32_t size[2] = {GAAsInt(GetParameter("W", "Width"), 0), GAAsInt(GetParameter("H", "Height"), 0)};
    if (IsImageMask()) return GAImageDataSize(size, 1, 1);
    const GOColorSpaceResource* space = FindColorSpace();
    return GAImageDataSize(size, space && space->IsUniform() ? space->GetComponentCount() : 1,
                           GAAsInt(GetParameter("BPC", "BitsPerComponent"), 8));
}

bool GOInlineImage::SetData(const GBuffer& data, int64_t& trials) {
    const int32_t length = data.GetLength();
    const GBuffer withoutLast = GBuffer::Borrow(data.GetData(), std::max(length - 1, 0));
    if (length > 0 && IsWhiteSpace(data[length - 1]) && IsWhole(withoutLast, trials)) {
        data_.AssignBytes(withoutLast.GetData(), withoutLast.GetLength());
        return true;
    }
    if (!IsWhole(data, trials)) return false;
    data_ = data;
    return true;
}

bool GOInlineImage::IsWhole(const GBuffer& data, int64_t& trials) const {
    if (decodedSize_ < 0) decodedSize_ = GetDecodedSize();
    GArray<GAFilter> filters;
    GetFilters(filters);
    if (filters.IsEmpty()) return data.GetLength() >= decodedSize_;

    constexpr int32_t kChunk = 65536;
    trials += data.GetLength();
    GDCTInputComplete = true;
    try {
        const std::unique_ptr<GInStream> decoded =
            GADocFactory::NewDecodeStream(std::make_unique<GMemoryInStream>(data), filters);
        GBuffer chunk;
        int64_t count = 0;
        while (count < decodedSize_) {
            const int32_t read = decoded->Read(chunk, kChunk);
            if (read <= 0) return false;
            count += read;
            trials += read;
        }
    } catch (const GSimpleException&) {
        // Data that is cut off may be no data at all to a decoder.
        return false;
    }
    return GDCTInputComplete;
}
