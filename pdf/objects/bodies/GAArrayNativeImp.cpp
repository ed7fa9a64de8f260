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
    for (const Content& element : elements_) GANativeContents::StopHolding(*this, element);
}

Content GAArrayNativeImp::TakeParsed(int32_t index) {
    return std::exchange(elements_[index], Content(GANull().GetImp()->AsNative()));
}

std::vector<GAObjectID> GAArrayNativeImp::GetMissingObjects() const {
    std::vector<GAObjectID> missing;
    for (const Content& element : elements_) {
        if (element->AsReference() && GANativeContents::Resolve(element).IsNull()) missing.push_back(element->GetID());
    }
    return missing;
}

void GAArrayNativeImp::Put(int32_t index, const GAObject& value) {
    if (index < 0 || index >= elements_.GetCount()) return;
    const Content content = GANativeContents::Prepare(*this, value);
    GANativeContents::StopHolding(*this, elements_[index]);
    GANativeContents::StartHolding(*this, content);
    const Content old = std::exchange(elements_[index], content);
    MarkDirty();
}

void GAArrayNativeImp::Insert(int32_t index, const GAObject& value) {
    if (index < 0 || index > elements_.GetCount()) return;
    const Content content = GANativeContents::Prepare(*this, value);
    GANativeContents::StartHolding(*this, content);
    elements_.Insert(index, content);
    MarkDirty();
}

void GAArrayNativeImp::Remove(int32_t index) {
    if (index < 0 || index >= elements_.GetCount()) return;
    const Content old = elements_[index];
    GANativeContents::StopHolding(*this, old);
    elements_.RemoveAt(index);
    MarkDirty();
}

void GAArrayNativeImp::RemoveObject(const GAObject& value) {
    for (int32_t i = 0; i < elements_.GetCount(); ++i) {
        if (Get(i) == value) return Remove(i);
    }
}

void GAArrayNativeImp::Clear() {
    for (int32_t i = elements_.GetCount(); i-- > 0;) GANativeContents::StopHolding(*this, elements_[i]);
    elements_.Clear();
    MarkDirty();
}

GAObject GAArrayNativeImp::Get(int32_t index) const {
    if (index < 0 || index >= elements_.GetCount()) return GANull();
    return GANativeContents::Resolve(elements_[index]);
}

std::unique_ptr<GAArrayIteratorImp> GAArrayNativeImp::NewIterator(bool reverse) {
    return std::make_unique<GAArrayIteratorNativeImp>(*this, reverse);
}

GAObject GAArrayNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    const GAArray source(this);
    GAObject found;
    if (strategy.FindCloneIn(target, source, found)) return found;
    const GAArray clone = target.RequireObjectFactory().NewArray(GetStorage());
    strategy.AddClone(source, clone);
    strategy.CloneContents(source, clone, target);
    return clone;
}

GAObject GAArrayNativeImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    copier.Visit(*this);
    const GAArray copy = doc.RequireObjectFactory().NewInlineArray();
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
    for (int32_t i = elements_.GetCount(); i-- > 0;) {
        GANativeContents::StopHolding(*this, elements_[i]);
        elements_[i]->DetachFromDoc();
    }
    elements_.Clear();
}

void GAArrayNativeImp::SetIdWord(const GAObjectID& id) {
    GAObjectNativeImp::SetIdWord(id);
    for (const Content& element : elements_) {
        if (!element->AsReference()) element->SetObjectNumber(id);
    }
}

void GAArrayNativeImp::SetObjectNumber(const GAObjectID& id) {
    GAObjectNativeImp::SetObjectNumber(id);
    for (const Content& element : elements_) {
        if (!element->AsReference()) element->SetObjectNumber(id);
    }
}

void GAArrayNativeImp::AttachToDoc(const GSharedObject<GADocLink>& doc) {
    GAObjectNativeImp::AttachToDoc(doc);
    for (const Content& element : elements_) element->AttachToDoc(doc);
}

void GAArrayNativeImp::Decrypt(const GAStandardSecurityHandler& handler) {
    for (const Content& element : elements_) {
        if (!element->AsReference()) element->Decrypt(handler);
    }
}

bool GAArrayNativeImp::IsUnshared() const {
    if (!GAObjectNativeImp::IsUnshared()) return false;
    for (const Content& element : elements_) {
        if (!element->IsUnshared()) return false;
    }
    return true;
}

void GAArrayNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    accumulator.hash ^= static_cast<uint32_t>(elements_.GetCount()) * 1234598863u;
    uint32_t index = 0;
    for (const Content& element : elements_) accumulator.Add(index++, *element);
}

int64_t GAArrayNativeImp::WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) {
    int64_t written = out.Write("\r[");
    for (const Content& element : elements_) written += element->WriteObject(out, numbers, encryption);
    return written + out.Write("\r]");
}

bool GAArrayIteratorNativeImp::Next(GAObject& out) {
    atElement_ = iterator_.Next();
    if (atElement_) out = GANativeContents::Resolve(*iterator_);
    return atElement_;
}

int32_t GAArrayIteratorNativeImp::GetIndex() const {
    return atElement_ && !iterator_.IsRemoved() ? iterator_.GetIndex() : -1;
}
