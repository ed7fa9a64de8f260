#include "colour/spaces/patterns/GOShadingColorSpace.h"

#include "colour/spaces/GOColorErrors.h"
#include "colour/spaces/patterns/GOShadingResource.h"
#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "model/content/processing/GOProcessingStrategy.h"
#include "model/content/state/GOExtGStateResource.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/values/GAValues.h"
#include "visitors/GOVisitGuard.h"

GOShadingColorSpace::GOShadingColorSpace(const GAObject& dict) : GOPatternResource(dict) {}
GOShadingColorSpace::GOShadingColorSpace(const GOShadingColorSpace& source, GOCloneStrategy& strategy)
    : GOPatternResource(source, strategy) {}
GOShadingColorSpace::~GOShadingColorSpace() = default;

GSharedObject<GOResource> GOShadingColorSpace::CreateCopy(GOCloneStrategy& strategy) const {
    const auto copy = GMakeShared<GOShadingColorSpace>(*this, strategy);
    try {
        copy->GetShading()->FollowColorSpace(*GetShading());
    } catch (const GException&) {
        // A pattern without a shading is copied as it is.
    }
    return copy;
}

void GOShadingColorSpace::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitColorSpace(*this); });
    GOGuardVisit(visitor, [&] { visitor.GetProcessingStrategy().ProcessResourceOnce(GetShading(), visitor); });
}

void GOShadingColorSpace::GetFamilyName(GBuffer& name) const {
    name = "ShadingPattern";
}

void GOShadingColorSpace::ForgetDerived() {
    shading_.Reset();
    extGState_.Reset();
}

GOColorSpaceResource* GOShadingColorSpace::GetBaseSpace() const {
    return GetShading()->GetColorSpace();
}

void GOShadingColorSpace::GetBBox(GRect& box) const {
    GetShading()->GetBBox(box);
}

GOShadingResource* GOShadingColorSpace::GetShading() const {
    if (!shading_) {
        const GAObject shading = GetPDFObject().ToDict().Get(GNameKey("Shading"));
        shading_ = GOObjectFactory::Get()->GetShadingResource(shading);
        if (!shading_) throw GAExWrongObjectType();
    }
    return shading_.Get();
}

void GOShadingColorSpace::GetMatrix(GMatrix& matrix) const {
    matrix = GMatrix();
    const GAObject entry = GetPDFObject().ToDict().Get(GNameKey("Matrix"));
    if (entry.GetType() == GAType::Array) entry.ToArray().GetMatrix(matrix);
}

bool GOShadingColorSpace::ConvertToColorSpace(GOColorSpaceResource& space) {
    return GetShading()->ConvertToColorSpace(space);
}

int32_t GOShadingColorSpace::GetShadingType() const {
    return GetShading()->GetShadingType();
}

bool GOShadingColorSpace::GetColorAt(const GPoint& point, GOColorValue& color, bool extend) const {
    GMatrix matrix;
    try {
        GetMatrix(matrix);
    } catch (const GAException&) {
        throw GOSimpleException(kGOShadingMatrixNotRead);
    }
    matrix.Invert();
    return GetShading()->GetColorAt(matrix.Transform(point), color, extend);
}

void GOShadingColorSpace::GetEndColors(GOColorValue& first, GOColorValue& second) const {
    GetShading()->GetEndColors(first, second);
}

GOExtGStateResource* GOShadingColorSpace::GetExtGState() const {
    const GADict dict = GetPDFObject().ToDict();
    if (!extGState_ && dict.Has(GNameKey("ExtGState"))) {
        extGState_ = GOObjectFactory::Get()->GetExtGStateResource(dict.GetDict(GNameKey("ExtGState")));
    }
    return extGState_.Get();
}

void GOShadingColorSpace::SetExtGState(GOExtGStateResource* state) {
    const GADict dict = GetPDFObject().ToDict();
    if (state) {
        GAObject object = state->GetPDFObject();
        object.CopyToDoc(dict.GetDoc(), false);
        dict.Put(GNameKey("ExtGState"), object);
    } else {
        dict.Remove(GNameKey("ExtGState"));
    }
    extGState_.Reset();
}
