#include "pdf/objects/values/GAObject.h"

#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/bodies/GAStorageCopier.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/values/GAObjectID.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"

namespace {

template <class Imp>
Imp* Require(Imp* imp) {
    if (!imp) throw GAExWrongObjectType();
    return imp;
}

}  // namespace

void GAObject::ThrowNotSet() {
    throw GAExWrongObjectType();
}

bool GAObject::IsDead() const {
    const GAObjectNativeImp* const native = imp_ ? imp_->AsNative() : nullptr;
    return native && native->IsDead();
}

GAObjectID GAObject::GetID() const {
    return IsIndirect() ? imp_->AsNative()->GetID() : GAObjectID();
}

GADoc GAObject::GetDoc() const {
    return RequireImp().GetDoc();
}

GAArray GAObject::ToArray() const {
    return GAArray(Require(imp_ ? imp_->AsArray() : nullptr));
}
GABool GAObject::ToBool() const {
    return GABool(Require(imp_ ? imp_->AsBool() : nullptr));
}
GADict GAObject::ToDict() const {
    return GADict(Require(imp_ ? imp_->AsDict() : nullptr));
}
GADoc GAObject::ToDoc() const {
    return GADoc(*Require(imp_ ? imp_->AsDoc() : nullptr));
}
GAName GAObject::ToName() const {
    return GAName(Require(imp_ ? imp_->AsName() : nullptr));
}
GANull GAObject::ToNull() const {
    return GANull(Require(imp_ ? imp_->AsNull() : nullptr));
}
GANumber GAObject::ToNumber() const {
    return GANumber(Require(imp_ ? imp_->AsNumber() : nullptr));
}
GAStream GAObject::ToStream() const {
    return GAStream(Require(imp_ ? imp_->AsStream() : nullptr));
}
GAString GAObject::ToString() const {
    return GAString(Require(imp_ ? imp_->AsString() : nullptr));
}

void GAObject::Clone(GACloneStrategy& strategy, const GADoc& target) {
    if (IsDead()) throw GAExLowLevelNative(kGAErrorNoDocument);
    *this = RequireImp().Clone(strategy, target);
}

void GAObject::CloneOrShare(GACloneStrategy& strategy, const GADoc& target) {
    bool wasIndirect = IsIndirect();
    if (wasIndirect) {
        if (GAObject equal = target.RequireObjectFactory().FindEquivalentObject(*this); equal.IsSet()) {
            *this = equal;
            return;
        }
    }
    Clone(strategy, target);
    if (wasIndirect) ReplaceByEquivalent();
}

void GAObject::ReplaceByEquivalent() {
    bool isScalar = GetType() < GAType::String;
    if (isScalar && !IsIndirect()) return;
    GAObject equal = GetDoc().RequireObjectFactory().FindEquivalentObject(*this);
    if (equal.IsSet()) *this = equal;
}

void GAObject::Reload() {
    GAObjectID id{static_cast<uint32_t>(GetObjectNumber()) & GAObjectID::kNumberMask,
                  static_cast<uint16_t>(GetGeneration())};
    *this = GetDoc().RequireObjectFactory().ReloadObject(id);
}

void GAObject::ConvertStorage(GAStorage storage, const GADoc& doc) {
    if ((storage == GAStorage::Inline) == IsInline()) return;
    GAStorageCopier copier;
    *this = imp_->Copy(copier, doc);
}

bool GAObject::CopyToDoc(const GADoc& doc, bool isInline) {
    if (IsNull()) return false;
    if (isInline != IsInline()) {
        ConvertStorage(isInline ? GAStorage::Inline : GAStorage::Direct, doc);
    } else if (GetDoc() == doc) {
        if (IsIndirect()) return false;
        GAShallowCloneStrategy strategy;
        Clone(strategy, doc);
    } else {
        GADeepCloneStrategy strategy;
        Clone(strategy, doc);
    }
    return true;
}

bool GAObject::IsEquivalent(const GAObject& other) const {
    GADeepEquivalenceStrategy strategy;
    return RequireImp().IsEquivalent(other, strategy);
}
