#include "model/content/forms/GOFormResource.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/text/GDateTime.h"
#include "model/content/forms/GOForm.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GANumber.h"
#include "pdf/objects/values/GAString.h"
#include "visitors/GOVisitGuard.h"

namespace {

const GNameKey kBBox("BBox"), kMatrix("Matrix"), kOPI("OPI"), kStructParent("StructParent"),
    kLastModified("LastModified"), kPieceInfo("PieceInfo");

// Reads one entry; whatever goes wrong is reported as the one thing that the caller wanted.
template <class Read>
auto ReadOrThrow(int32_t code, Read&& read) {
    try {
        return read();
    } catch (const GAException&) {
        throw GOSimpleException(code);
    }
}

}  // namespace

GOFormResource::GOFormResource(const GAStream& stream) : GOXObjectResource(stream) {}

GOFormResource::GOFormResource(const GOFormResource& other, GOCloneStrategy& strategy)
    : GOXObjectResource(other, strategy) {}

GOFormResource::~GOFormResource() = default;

GSharedObject<GOResource> GOFormResource::CreateCopy(GOCloneStrategy& strategy) const {
    return GMakeShared<GOFormResource>(*this, strategy);
}

void GOFormResource::Accept(GOVisitor& visitor) {
    GOGuardVisit(visitor, [&] { visitor.VisitFormResource(*this); });
}

std::unique_ptr<GOXObject> GOFormResource::CreateElement() {
    return std::make_unique<GOForm>(this);
}

void GOFormResource::GetBBox(GRect& box) const {
    ReadOrThrow(kGONoFormBBox, [&] { GetDict().GetArray(kBBox).GetRect(box); });
}

void GOFormResource::GetTransformedBBox(GRect& box) const {
    GetBBox(box);
    GMatrix matrix;
    GetMatrix(matrix);
    box.Transform(matrix);
}

void GOFormResource::GetMatrix(GMatrix& matrix) const {
    matrix = GMatrix();
    const GAObject entry = GetDict().Get(kMatrix);
    if (entry.GetType() == GAType::Array) entry.ToArray().GetMatrix(matrix);
}

void GOFormResource::SetMatrix(const GMatrix& matrix) {
    const GADict dict = GetDict();
    if (dict.Get(kMatrix).GetType() != GAType::Array) dict.Put(kMatrix, GAArray(dict.GetDoc(), GAStorage::Direct));
    dict.GetArray(kMatrix).SetMatrix(matrix);
}

GAObject GOFormResource::GetOPI() const {
    return GetDict().Get(kOPI);
}
void GOFormResource::SetOPI(const GAObject& opi) {
    GetDict().Put(kOPI, opi);
}
void GOFormResource::RemoveOPI() {
    GetDict().Remove(kOPI);
}

int32_t GOFormResource::GetStructParent() const {
    return ReadOrThrow(kGONoStructParent, [&] { return GAAsInt(GetDict().Get(kStructParent), -1); });
}

void GOFormResource::GetLastModified(GDateTime& time) const {
    time = GDateTime(true);
    ReadOrThrow(kGONoLastModified, [&] {
        const GAObject entry = GetDict().Get(kLastModified);
        if (entry.GetType() == GAType::String) time.ParsePDF(entry.ToString().GetBytes());
    });
}

void GOFormResource::SetLastModifiedNow() {
    GBuffer text;
    GDateTime(true).FormatPDF(text);
    const GADict dict = GetDict();
    dict.Put(kLastModified, GAString(dict.GetDoc(), text, GAStorage::Direct));
}

bool GOFormResource::HasPieceInfo() const {
    return GetDict().Has(kPieceInfo);
}

bool GOFormResource::IsTransparencyGroup() const {
    return GetGroup().IsTransparency();
}

void GOFormResource::RemoveTransparencyGroup() {
    if (!IsTransparencyGroup()) return;
    GetGroup().Remove();
    blendSpace_.Reset();
}

GOColorSpaceResource* GOFormResource::GetBlendColorSpace() {
    if (!blendSpace_) blendSpace_ = GetGroup().FindColorSpace();
    return blendSpace_.Get();
}

void GOFormResource::SetBlendColorSpace(GOColorSpaceResource* space) {
    GetGroup().SetColorSpace(space);
    blendSpace_ = space;
}
