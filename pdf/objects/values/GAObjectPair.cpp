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
        _value = object;
        return;
    }
    _doc = object.GetDoc();
    _id = object.GetImp()->AsNative()->GetID();
    if (auto* factory = FindFactory(_doc)) factory->AddObjectReference(_id);
}

GAObjectPair::GAObjectPair(const GAObjectPair& other) : _doc(other._doc), _id(other._id), _value(other._value) {
    if (auto* factory = FindFactory(_doc)) factory->AddObjectReference(_id);
}

GAObjectPair::GAObjectPair(GAObjectPair&& other) noexcept
    : _doc(std::exchange(other._doc, GADoc())), _id(other._id), _value(std::move(other._value)) {}

GAObjectPair& GAObjectPair::operator=(GAObjectPair other) noexcept {
    std::swap(_doc, other._doc);
    std::swap(_id, other._id);
    std::swap(_value, other._value);
    return *this;
}

GAObjectPair::~GAObjectPair() {
    if (auto* factory = FindFactory(_doc)) factory->RemoveObjectReference(_id);
}

GAObject GAObjectPair::GetObject() const {
    return _value.IsSet() ? _value : FindFactory(_doc)->LoadObject(_id);
}

size_t GAObjectPair::Hash() const {
    return GAObjectIdentityHash()(_value) ^ GAObjectIdentityHash()(_doc.GetObject()) ^ _id.Hash();
}
