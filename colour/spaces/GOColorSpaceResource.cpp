#include "colour/spaces/GOColorSpaceResource.h"

#include "colour/spaces/GOColor.h"
#include "colour/spaces/GOColorErrors.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GAName.h"
#include "visitors/GOVisitor.h"

GOColorSpaceResource::GOColorSpaceResource(const GOColorSpaceResource& other, GOCloneStrategy& strategy)
    : GOResource(other), object_(other.object_) {
    strategy.ClonePDFObject(object_);
}

void GOColorSpaceResource::Accept(GOVisitor& visitor) {
    try {
        visitor.VisitColorSpace(*this);
    } catch (const GException&) {
        visitor.GetExceptionHandler().HandleCurrent();
    }
}

GOResource* GOColorSpaceResource::CreateFromPDFObject(const GAObject& object) const {
    return GOObjectFactory::Get()->GetColorSpace(object);
}

int32_t GOColorSpaceResource::GetComponentCount() const {
    throw GOSimpleException(kGOComponentCountNotRead);
}

int32_t GOColorSpaceResource::GetDefaultDecode(GODecodeRanges&) const {
    throw GOSimpleException(kGORangeNotRead);
}

std::unique_ptr<GOColor> GOColorSpaceResource::ToBaseColor(const GOColorValue&) const {
    return nullptr;
}

std::unique_ptr<GOColor> GOColorSpaceResource::ToBaseColorResolved(const GOColorValue&) const {
    return nullptr;
}

bool GOColorSpaceResource::IsEquivalentTo(const GOColorSpaceResource& other) const {
    if (this == &other) return true;
    if (other.GetType() != GetType()) return false;
    try {
        return object_ == other.object_ || object_.IsEquivalent(other.object_);
    } catch (const GAException&) {
        return false;
    }
}

void GOColorSpaceResource::ReadFamilyName(GBuffer& name) const {
    try {
        name = object_.ToArray().GetName(0).GetName();
    } catch (const GAException&) {
        name = GBuffer();
        throw GOSimpleException(kGOFamilyNameNotRead);
    }
}

std::unique_ptr<GOColor> GOUniformColorSpace::ToBaseColor(const GOColorValue& value) const {
    return std::make_unique<GOColor>(const_cast<GOUniformColorSpace*>(this), value.Clone());
}

std::unique_ptr<GOColor> GOUniformColorSpace::ToBaseColorResolved(const GOColorValue& value) const {
    auto color = ToBaseColor(value);
    while (color) {
        auto base = color->GetBaseColor();
        if (!base || *base == *color) return base;
        color = std::move(base);
    }
    return color;
}

static bool EndsWithinLimit(const GOColorSpaceResource* space) {
    for (int32_t count = 0; count < kMaxNestedColorSpaces; ++count) {
        const GOColorSpaceResource* next = space->GetBaseSpace();
        if (next == space) next = space->GetProcessSpace();
        if (next == space) return true;
        space = next;
    }
    return false;
}

// The guard ends the way down through spaces that are asked for the first time; the others are counted afterwards.
GOColorSpaceResource* GOGetComponentSpace(const GAObject& object, int32_t errorCode) {
    static thread_local int32_t depth = 0;
    const GDepthGuard guard(depth, kMaxNestedColorSpaces);
    if (guard) try {
            GOColorSpaceResource* space = GOObjectFactory::Get()->GetColorSpace(object);
            if (space && space->IsUniform() && EndsWithinLimit(space)) return space;
        } catch (const GAException&) {
        }
    throw GOSimpleException(errorCode);
}

bool GOIsGenericValue(const GOColorValue& value, int32_t count) {
    return value.GetKind() == GOColorValue::kGeneric && value.GetComponentCount() == count;
}

int32_t GOSetUnitRanges(GODecodeRanges& ranges, int32_t count) {
    ranges.RemoveAll();
    for (int32_t i = 0; i < count; ++i) ranges.Append({0.0, 1.0});
    return count;
}

GArray<double> GOFlattenRanges(const GODecodeRanges& ranges) {
    GArray<double> flat;
    for (const auto& [low, high] : ranges) {
        flat.Append(low);
        flat.Append(high);
    }
    return flat;
}
