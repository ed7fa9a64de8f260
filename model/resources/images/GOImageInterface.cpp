#include "model/resources/images/GOImageInterface.h"

#include "colour/spaces/GOColorErrors.h"
#include "model/content/elements/GOPaintedElement.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/errors/GOException.h"
#include "model/document/resources/GODefaultColorSpaces.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOImageInterface::GOImageInterface(const GOImageInterface& other, GOCloneStrategy& strategy)
    : maskColor_(other.maskColor_, strategy), replacement_(CloneSpace(other.replacement_.Get(), strategy)) {}

GSharedObject<GOColorSpaceResource> GOImageInterface::CloneSpace(GOColorSpaceResource* space,
                                                                 GOCloneStrategy& strategy) {
    return static_cast<GOColorSpaceResource*>(strategy.CloneResource(space).Get());
}

const GOColor& GOImageInterface::GetMaskColor() const {
    if (!maskColor_.HasColorSpace()) throw GOSimpleException(kGOImageWithoutColorSpace);
    return maskColor_;
}

GOColorSpaceResource* GOImageInterface::GetColorSpace() const {
    if (IsImageMask()) return GetMaskColor().GetColorSpace();
    return replacement_ ? replacement_.Get() : FindColorSpace();
}

void GOImageInterface::UseDefaultColorSpaces(const GODefaultColorSpaces& defaults) {
    if (defaults.IsEmpty() || IsImageMask()) return;
    GOColorSpaceResource* const own = FindColorSpace();
    GOColorSpaceResource* const other = own ? defaults.Replace(own) : nullptr;
    replacement_ = other == own ? nullptr : other;
}

static bool HasSameComponents(const GOColorSpaceResource& a, const GOColorSpaceResource& b) {
    return a.IsUniform() && b.IsUniform() && a.GetComponentCount() == b.GetComponentCount();
}

void GOImageInterface::AcceptColorSpace(GOElement& element, GOVisitor& visitor) {
    GOProcessingStrategy& strategy = visitor.GetProcessingStrategy();
    if (!strategy.WantsClass(GOGetColorSpaceTypeMask()) || !strategy.GetProcessFillColorSpaces()) return;
    GOGuardVisit(visitor, [&] {
        const GSharedObject<GOResource> other = GOProcessResource(GetColorSpace(), element.IsSelected(), visitor);
        if (!other || !other->IsKindOf(GOType::ColorSpaceResource)) return;
        auto& space = static_cast<GOColorSpaceResource&>(*other);
        if (IsImageMask()) {
            maskColor_.SetColorSpace(&space);
        } else {
            if (!HasSameComponents(space, *GetColorSpace())) throw GOSimpleException(kGOWrongSpaceArgument);
            StoreColorSpace(space, strategy);
            replacement_ = nullptr;
        }
        element.NotifyChanged();
    });
}

void GOImageInterface::GetSize(int32_t& width, int32_t& height) const {
    width = GAAsInt(GetParameter("W", "Width"), 0);
    height = GAAsInt(GetParameter("H", "Height"), 0);
    if (width < 1 || height < 1) throw GOSimpleException(kGOImageWithoutSize);
}

int32_t GOImageInterface::GetBitsPerComponent() const {
    return GAAsInt(GetParameter("BPC", "BitsPerComponent"), 0);
}

void GOImageInterface::GetDecode(GArray<double>& decode) const {
    decode.Clear();
    const GAObject value = GetParameter("D", "Decode");
    if (value.GetType() != GAType::Array) return;
    const GAArray numbers = value.ToArray();
    for (int32_t i = 0; i < numbers.GetCount(); ++i) decode.Append(GAAsReal(numbers.Get(i), 0));
}

GAName GOGetLongSpaceName(const GAName& name) {
    static constexpr std::pair<const char*, const char*> kShortNames[] = {
        {"G", "DeviceGray"}, {"RGB", "DeviceRGB"}, {"CMYK", "DeviceCMYK"}, {"I", "Indexed"}};
    for (const auto& [shortName, longName] : kShortNames) {
        if (name.EqualsText(shortName)) return GAName(GADoc::GetDefault(), longName, GAStorage::Inline);
    }
    return name;
}

GAObject GOGetImageParameter(const GADict& dict, const char* shortKey, const char* longKey) {
    const GAObject value = dict.Get(GNameKey(GBuffer::Borrow(longKey)));
    return value.IsNull() ? dict.Get(GNameKey(GBuffer::Borrow(shortKey))) : value;
}
