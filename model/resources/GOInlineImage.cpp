#include "model/resources/GOInlineImage.h"

#include <algorithm>

#include "filters/GDCTDecode.h"
#include "foundation/GException.h"
#include "foundation/GMemoryInStream.h"
#include "model/content/GOContainer.h"
#include "model/content/GOContent.h"
#include "model/content/GOGraphicsState.h"
#include "model/content/GOProcessingStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GOResourceManager.h"
#include "model/resources/GOImage.h"
#include "pdf/objects/GADocFactory.h"
#include "pdf/objects/GAFilter.h"
#include "pdf/objects/GAObjectLayer.h"
#include "pdf/objects/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOInlineImage::GOInlineImage() : dict_(GADoc::GetDefault(), GAStorage::Inline) {}

GOInlineImage::GOInlineImage(const GOInlineImage& other, GOCloneStrategy& strategy)
    : GOElement(other, strategy), dict_(other.dict_), data_(other.data_), maskColor_(other.maskColor_, strategy) {}

std::unique_ptr<GOObject> GOInlineImage::Clone(GOCloneStrategy& strategy) const {
    return std::make_unique<GOInlineImage>(*this, strategy);
}

void GOInlineImage::Accept(GOVisitor& visitor) {
    if (visitor.GetProcessingStrategy().WantsClass(GOType::Clips)) AcceptClip(visitor);
    AcceptSoftMask(visitor);
    GOGuardVisit(visitor, [&] {
        GOColorSpaceResource* space = IsImageMask() ? maskColor_.GetColorSpace() : GetColorSpace();
        visitor.GetProcessingStrategy().ProcessResourceOnce(space, visitor);
    });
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
    const GAObject value = dict_.Get(GNameKey(GBuffer::Borrow(longKey)));
    return value.IsNull() ? dict_.Get(GNameKey(GBuffer::Borrow(shortKey))) : value;
}

void GOInlineImage::GetFilters(GArray<GAFilter>& filters) const {
    GADocFactory::GetFilters(dict_, filters);
}

bool GOInlineImage::IsImageMask() const {
    const GAObject mask = GetParameter("IM", "ImageMask");
    return mask.GetType() == GAType::Bool && mask.ToBool().Get();
}

// The short names stand for the device spaces alone; any other name is one of the resources.
GOColorSpaceResource* GOInlineImage::GetColorSpace() const {
    if (IsImageMask()) return nullptr;
    const GAObject space = GetParameter("CS", "ColorSpace");
    GOObjectFactory& factory = *GOObjectFactory::Get();
    if (space.GetType() != GAType::Name) return space.IsNull() ? nullptr : factory.GetColorSpace(space);
    const GBuffer& name = space.ToName().GetName();
    if (name == "G" || name == "DeviceGray") return factory.GetDeviceGray();
    if (name == "RGB" || name == "DeviceRGB") return factory.GetDeviceRGB();
    if (name == "CMYK" || name == "DeviceCMYK") return factory.GetDeviceCMYK();
    GOContainer* owner = GetParent() ? GetParent()->GetOwner() : nullptr;
    GOResourceManager* resources = owner ? owner->GetResourceManager() : nullptr;
    return resources ? resources->GetColorSpace(name, false, true) : nullptr;
}

static int32_t GetInt(const GAObject& value, int32_t missing) {
    return value.GetType() == GAType::Number ? value.ToNumber().GetInt() : missing;
}

int64_t GOInlineImage::GetDecodedSize() const {
    const int32_t size[2] = {GetInt(GetParameter("W", "Width"), 0), GetInt(GetParameter("H", "Height"), 0)};
    if (IsImageMask()) return GAImageDataSize(size, 1, 1);
    // An indexed space in short form is an array that no factory knows, with one component like all of them.
    const GOColorSpaceResource* space = GetColorSpace();
    return GAImageDataSize(size, space && space->IsUniform() ? space->GetComponentCount() : 1,
                           GetInt(GetParameter("BPC", "BitsPerComponent"), 8));
}

static bool IsWhiteSpace(uint8_t byte) {
    return (byte >= 8 && byte <= 11) || byte == 13 || byte == 32;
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
