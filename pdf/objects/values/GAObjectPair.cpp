#include "pdf/objects/values/GAObjectPair.h"

#include <utility>

#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"

namespace {

// Null once the document is closed.
GANativeObjectFactory* FindFactory(const GADoc& doc) {
    return doc.IsSet() ? static_cast<GANativeObjectFactory*>(doc.GetObjectFactory()) : nullptr;
}

}  // namespace

GAObjectPair::GAObjectPair(const GAObject& object) {
    if (!object.IsIndirect()) {
        value_ = object;
        return;
    }
    doc_ = object.GetDoc();
    id_ = object.GetID();
    if (auto* factory = FindFactory(doc_)) factory->AddObjectReference(id_);
}

GAObjectPair::GAObjectPair(const GAObjectPair& other) : doc_(other.doc_), id_(other.id_), value_(other.value_) {
    if (auto* factory = FindFactory(doc_)) factory->AddObjectReference(id_);
}

GAObjectPair::GAObjectPair(GAObjectPair&& other) noexcept
    : doc_(std::exchange(other.doc_, GADoc())), id_(other.id_), value_(std::move(other.value_)) {}

GAObjectPair& GAObjectPair::operator=(GAObjectPair other) noexcept {
    std::swap(doc_, other.doc_);
    std::swap(id_, other.id_);
    std::swap(value_, other.value_);
    return *this;
}

GAObjectPair::~GAObjectPair() {
    if (auto* factory = FindFactory(doc_)) factory->RemoveObjectReference(id_);
}

GAObject GAObjectPair::GetObject() const {
    return value_.IsSet() ? value_ : FindFactory(doc_)->LoadObject(id_);
}

size_t GAObjectPair::Hash() const {
    return GAObjectIdentityHash()(value_) ^ GAObjectIdentityHash()(doc_.GetObject()) ^ id_.Hash();
}
