#include "model/content/forms/GOFormResource.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/text/GDateTime.h"
#include "model/content/forms/GOForm.h"
#include "model/document/GOCloneStrategy.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GABool.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GANumber.h"
#include "pdf/objects/values/GAString.h"
#include "visitors/GOVisitGuard.h"

namespace {

enum FormError : int32_t { kNoBBox = 1115000, kNoStructParent = 1115004, kNoLastModified = 1115005 };

const GNameKey kBBox("BBox"), kMatrix("Matrix"), kGroup("Group"), kCS("CS"), kS("S"), kTransparency("Transparency"),
    kOPI("OPI"), kStructParent("StructParent"), kLastModified("LastModified"), kPieceInfo("PieceInfo");

// The group's dictionary; not set when there is none.
GADict FindGroup(const GADict& form) {
    return GAFindDict(form, kGroup);
}

bool IsTransparency(const GADict& group) {
    const GAObject kind = group.Get(kS);
    return kind.GetType() == GAType::Name && kind.ToName().Equals(kTransparency);
}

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
    ReadOrThrow(kNoBBox, [&] { GetDict().GetArray(kBBox).GetRect(box); });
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
    return ReadOrThrow(kNoStructParent, [&] { return GAAsInt(GetDict().Get(kStructParent), -1); });
}

void GOFormResource::GetLastModified(GDateTime& time) const {
    time = GDateTime(true);
    ReadOrThrow(kNoLastModified, [&] {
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
    const GADict group = FindGroup(GetDict());
    return group.IsSet() && IsTransparency(group);
}

void GOFormResource::RemoveTransparencyGroup() {
    if (!IsTransparencyGroup()) return;
    GetDict().Remove(kGroup);
    blendSpace_.Reset();
}

GOColorSpaceResource* GOFormResource::GetBlendColorSpace() {
    if (blendSpace_) return blendSpace_.Get();
    const GADict group = FindGroup(GetDict());
    if (!group.IsSet() || group.Get(kCS).IsNull()) return nullptr;
    GOColorSpaceResource* space = GOObjectFactory::Get()->GetColorSpace(group.Get(kCS));
    if (space && space->IsUniform()) blendSpace_ = space;
    return blendSpace_.Get();
}

void GOFormResource::SetBlendColorSpace(GOColorSpaceResource* space) {
    if (space) {
        const GADict group = GetOrCreateGroupDict();
        GAObject object = space->GetPDFObject();
        object.CopyToDoc(group.GetDoc(), false);
        group.Put(kCS, object);
    } else if (const GADict group = FindGroup(GetDict()); group.IsSet()) {
        group.Remove(kCS);
    }
    blendSpace_ = space;
}

GADict GOFormResource::GetOrCreateGroupDict() {
    const GADict form = GetDict();
    const GADoc doc = form.GetDoc();
    GADict group = FindGroup(form);
    if (!group.IsSet()) {
        group = GADict(doc, GAStorage::Indirect);
        form.Put(kGroup, group);
    }
    if (!IsTransparency(group)) group.Put(kS, GAName(doc, kTransparency, GAStorage::Direct));
    return group;
}

bool GOFormResource::GetGroupFlag(const char* key) const {
    const GADict group = FindGroup(GetDict());
    if (!group.IsSet()) return false;
    const GAObject flag = group.Get(GNameKey(key));
    return flag.GetType() == GAType::Bool && flag.ToBool().Get();
}

void GOFormResource::SetGroupFlag(const char* key, bool on) {
    const GADict group = GetOrCreateGroupDict();
    group.Put(GNameKey(key), GABool(group.GetDoc(), on, GAStorage::Direct));
}
