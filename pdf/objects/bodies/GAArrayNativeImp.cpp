#include "pdf/objects/bodies/GAArrayNativeImp.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/objects/bodies/GANativeContents.h"
#include "pdf/objects/bodies/GAStorageCopier.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/values/GAArray.h"
#include "pdf/objects/values/GANull.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"

using GANativeContents::Content;

GAArrayNativeImp::~GAArrayNativeImp() {
    // One that stood alone gives back its references; nobody misses its contents, so the document didn't change.
    GADocNativeImp* const owner = GetOwner();
    if (GetID().GetNumber() != 0 || !owner || !owner->IsLoaded()) return;
    for (const Content& element : _elements) GANativeContents::StopHolding(*this, element);
}

Content GAArrayNativeImp::TakeParsed(int32_t index) {
    return std::exchange(_elements[index], Content(GANull().GetImp()->AsNative()));
}

void GAArrayNativeImp::Put(int32_t index, const GAObject& value) {
    if (index < 0 || index >= _elements.GetCount()) return;
    const Content content = GANativeContents::Prepare(*this, value);
    GANativeContents::StopHolding(*this, _elements[index]);
    GANativeContents::StartHolding(*this, content);
    const Content old = std::exchange(_elements[index], content);
    MarkDirty();
}

void GAArrayNativeImp::Insert(int32_t index, const GAObject& value) {
    if (index < 0 || index > _elements.GetCount()) return;
    const Content content = GANativeContents::Prepare(*this, value);
    GANativeContents::StartHolding(*this, content);
    _elements.Insert(index, content);
    MarkDirty();
}

void GAArrayNativeImp::Remove(int32_t index) {
    if (index < 0 || index >= _elements.GetCount()) return;
    const Content old = _elements[index];
    GANativeContents::StopHolding(*this, old);
    _elements.RemoveAt(index);
    MarkDirty();
}

void GAArrayNativeImp::RemoveObject(const GAObject& value) {
    for (int32_t i = 0; i < _elements.GetCount(); ++i) {
        if (Get(i) == value) return Remove(i);
    }
}

void GAArrayNativeImp::Clear() {
    for (int32_t i = _elements.GetCount(); i-- > 0;) GANativeContents::StopHolding(*this, _elements[i]);
    _elements.Clear();
    MarkDirty();
}

GAObject GAArrayNativeImp::Get(int32_t index) const {
    if (index < 0 || index >= _elements.GetCount()) return GANull();
    return GANativeContents::Resolve(_elements[index]);
}

std::unique_ptr<GAArrayIteratorImp> GAArrayNativeImp::NewIterator(bool reverse) {
    return std::make_unique<GAArrayIteratorNativeImp>(*this, reverse);
}

GAObject GAArrayNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    const GAArray source(this);
    GAObject found;
    if (strategy.FindCloneIn(target, source, found)) return found;
    const GAArray clone = target.GetObjectFactory()->NewArray(GetStorage());
    strategy.AddClone(source, clone);
    strategy.CloneContents(source, clone, target);
    return clone;
}

GAObject GAArrayNativeImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    copier.Visit(*this);
    const GAArray copy = doc.GetObjectFactory()->NewInlineArray();
    copier.CopyContents(GAObject(this), copy, doc);
    return copy;
}

bool GAArrayNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentArray(GAArray(this), other);
}

int32_t GAArrayNativeImp::Hash(GAHashingStrategy& strategy) {
    return GAArray(this).Hash(strategy);
}

void GAArrayNativeImp::Flatten(GATokenStack& tokens) {
    GAArray(this).Flatten(tokens);
}

void GAArrayNativeImp::DetachFromDoc() {
    for (int32_t i = _elements.GetCount(); i-- > 0;) {
        GANativeContents::StopHolding(*this, _elements[i]);
        _elements[i]->DetachFromDoc();
    }
    _elements.Clear();
}

void GAArrayNativeImp::SetIdWord(const GAObjectID& id) {
    GAObjectNativeImp::SetIdWord(id);
    for (const Content& element : _elements) {
        if (!element->AsReference()) element->SetObjectNumber(id);
    }
}

void GAArrayNativeImp::SetObjectNumber(const GAObjectID& id) {
    GAObjectNativeImp::SetObjectNumber(id);
    for (const Content& element : _elements) {
        if (!element->AsReference()) element->SetObjectNumber(id);
    }
}

void GAArrayNativeImp::AttachToDoc(const GSharedObject<GADocLink>& doc) {
    GAObjectNativeImp::AttachToDoc(doc);
    for (const Content& element : _elements) element->AttachToDoc(doc);
}

void GAArrayNativeImp::Decrypt(const GAStandardSecurityHandler& handler) {
    for (const Content& element : _elements) {
        if (!element->AsReference()) element->Decrypt(handler);
    }
}

bool GAArrayNativeImp::IsUnshared() const {
    if (!GAObjectNativeImp::IsUnshared()) return false;
    for (const Content& element : _elements) {
        if (!element->IsUnshared()) return false;
    }
    return true;
}

void GAArrayNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    accumulator.hash ^= static_cast<uint32_t>(_elements.GetCount()) * 1234598863u;
    for (const Content& element : _elements) element->HashUpdate(accumulator);
}

int64_t GAArrayNativeImp::WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) {
    int64_t written = out.Write("\r[");
    for (const Content& element : _elements) written += element->WriteObject(out, numbers, encryption);
    return written + out.Write("\r]");
}

bool GAArrayIteratorNativeImp::Next(GAObject& out) {
    _atElement = _iterator.Next();
    if (_atElement) out = GANativeContents::Resolve(*_iterator);
    return _atElement;
}

int32_t GAArrayIteratorNativeImp::GetIndex() const {
    return _atElement && !_iterator.IsRemoved() ? _iterator.GetIndex() : -1;
}
