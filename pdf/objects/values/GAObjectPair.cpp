#include "pdf/objects/values/GAObjectPair.h"

#include <utility>

#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"

GAObjectPair::GAObjectPair(const GAObject& object) {
    if (!object.IsIndirect()) {
        value_ = object;
        return;
    }
    doc_ = object.GetDoc();
    link_ = object.GetImp()->AsNative()->GetOwnerLink();
    id_ = object.GetID();
    if (auto* factory = FindFactory()) factory->AddObjectReference(id_);
}

GAObjectPair::GAObjectPair(const GAObjectPair& other)
    : doc_(other.doc_), link_(other.link_), id_(other.id_), value_(other.value_) {
    if (auto* factory = FindFactory()) factory->AddObjectReference(id_);
}

GAObjectPair::GAObjectPair(GAObjectPair&& other) noexcept
    : doc_(std::exchange(other.doc_, GADoc())),
      link_(std::exchange(other.link_, {})),
      id_(other.id_),
      value_(std::move(other.value_)) {}

GAObjectPair& GAObjectPair::operator=(GAObjectPair other) noexcept {
    std::swap(doc_, other.doc_);
    std::swap(link_, other.link_);
    std::swap(id_, other.id_);
    std::swap(value_, other.value_);
    return *this;
}

GAObjectPair::~GAObjectPair() {
    if (auto* factory = FindFactory()) factory->RemoveObjectReference(id_);
}

GANativeObjectFactory* GAObjectPair::FindFactory() const {
    const GADocNativeImp* const doc = link_ ? link_->GetDoc() : nullptr;
    return doc && doc->IsLoaded() ? &doc->GetNativeFactory() : nullptr;
}

GAObject GAObjectPair::GetObject() const {
    if (GANativeObjectFactory* const factory = FindFactory()) return factory->LoadObject(id_);
    return value_.IsDead() ? GAObject() : value_;
}

size_t GAObjectPair::Hash() const {
    return GAObjectIdentityHash()(value_) ^ GAObjectIdentityHash()(doc_.GetObject()) ^ id_.Hash();
}
