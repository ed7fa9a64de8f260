#include "pdf/objects/bodies/GADictNativeImp.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/objects/bodies/GANativeContents.h"
#include "pdf/objects/bodies/GAStorageCopier.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/document/GAStandardSecurityHandler.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAName.h"
#include "pdf/objects/values/GANull.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"

using GANativeContents::Content;

GADictNativeImp::~GADictNativeImp() {
    // One that stood alone gives back its references; nobody misses its contents, so the document didn't change.
    GADocNativeImp* const owner = GetOwner();
    if (GetID().GetNumber() != 0 || !owner || !owner->IsLoaded()) return;
    for (const auto& [key, value] : entries_) GANativeContents::StopHolding(*this, value);
}

void GADictNativeImp::PutParsed(GNameKey key, Content value) {
    if (value->GetType() == GAType::Null) {
        entries_.Remove(key);
    } else {
        entries_.Put(key, std::move(value));
    }
}

GAObjectID GADictNativeImp::GetReferenceID(GNameKey key) const {
    const Content* const found = entries_.Find(key);
    const GANativeIndirectReference* const reference = found ? (*found)->AsReference() : nullptr;
    return reference && !reference->LeadsNowhere() ? reference->GetID() : GAObjectID();
}

void GADictNativeImp::Put(GNameKey key, const GAObject& value) {
    const Content content = GANativeContents::Prepare(*this, value);
    RemoveEntry(key);
    if (!value.IsNull()) {
        GANativeContents::StartHolding(*this, content);
        entries_.Put(key, content);
    }
    MarkDirty();
}

void GADictNativeImp::Remove(GNameKey key) {
    RemoveEntry(key);
    MarkDirty();
}

void GADictNativeImp::RemoveEntry(GNameKey key) {
    const Content* const found = entries_.Find(key);
    if (!found) return;
    const Content old = *found;
    GANativeContents::StopHolding(*this, old);
    entries_.Remove(key);
}

void GADictNativeImp::Clear() {
    for (const auto& [key, value] : entries_) GANativeContents::StopHolding(*this, value);
    entries_.Clear();
    MarkDirty();
}

GAObject GADictNativeImp::Get(GNameKey key) const {
    const Content* const found = entries_.Find(key);
    return found ? GANativeContents::Resolve(*found) : GANull();
}

std::unique_ptr<GADictIteratorImp> GADictNativeImp::NewIterator() {
    return std::make_unique<GADictIteratorNativeImp>(*this);
}

GAObject GADictNativeImp::Clone(GACloneStrategy& strategy, const GADoc& target) {
    const GADict source(this);
    GAObject found;
    if (strategy.FindCloneIn(target, source, found)) return found;
    const GADict clone = target.RequireObjectFactory().NewDict(GetStorage());
    strategy.AddClone(source, clone);
    strategy.CloneContents(source, clone, target);
    return clone;
}

GAObject GADictNativeImp::Copy(GAStorageCopier& copier, const GADoc& doc) {
    copier.Visit(*this);
    const GADict copy = doc.RequireObjectFactory().NewInlineDict();
    copier.CopyContents(GAObject(this), copy, doc);
    return copy;
}

bool GADictNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentDict(GADict(this), other);
}

int32_t GADictNativeImp::Hash(GAHashingStrategy& strategy) {
    return GADict(this).Hash(strategy);
}

void GADictNativeImp::Flatten(GATokenStack& tokens) {
    GADict(this).Flatten(tokens);
}

void GADictNativeImp::DetachFromDoc() {
    for (const auto& [key, value] : entries_) {
        GANativeContents::StopHolding(*this, value);
        value->DetachFromDoc();
    }
    entries_.Clear();
}

void GADictNativeImp::SetIdWord(const GAObjectID& id) {
    GAObjectNativeImp::SetIdWord(id);
    for (const auto& [key, value] : entries_) {
        if (!value->AsReference()) value->SetObjectNumber(id);
    }
}

void GADictNativeImp::SetObjectNumber(const GAObjectID& id) {
    GAObjectNativeImp::SetObjectNumber(id);
    for (const auto& [key, value] : entries_) {
        if (!value->AsReference()) value->SetObjectNumber(id);
    }
}

void GADictNativeImp::AttachToDoc(const GSharedObject<GADocLink>& doc) {
    GAObjectNativeImp::AttachToDoc(doc);
    for (const auto& [key, value] : entries_) value->AttachToDoc(doc);
}

void GADictNativeImp::Decrypt(const GAStandardSecurityHandler& handler) {
    static const GNameKey kContents("Contents");
    static const GNameKey kByteRange("ByteRange");
    // A signature can't cover itself, so its bytes are never encrypted.
    const bool isSignature = Has(kByteRange);
    for (const auto& [key, value] : entries_) {
        if (!value->AsReference() && !(isSignature && key == kContents)) value->Decrypt(handler);
    }
}

bool GADictNativeImp::IsUnshared() const {
    if (!GAObjectNativeImp::IsUnshared()) return false;
    for (const auto& [key, value] : entries_) {
        if (!value->IsUnshared()) return false;
    }
    return true;
}

void GADictNativeImp::HashUpdate(GAHashAccumulator& accumulator) {
    accumulator.hash ^= static_cast<uint32_t>(entries_.GetCount()) * 1234598863u;
    for (const auto& [key, value] : entries_) accumulator.Add(static_cast<uint32_t>(key.Hash()), *value);
}

int64_t GADictNativeImp::WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) {
    int64_t written = out.Write("\r<<");
    written += WriteEntries(out, numbers, encryption);
    return written + out.Write("\r>>");
}

int64_t GADictNativeImp::WriteEntries(GOutStream& out, GASaveTable* numbers,
                                      const GAStandardSecurityHandler* encryption, GNameKey except) {
    static const GNameKey kContents("Contents");
    static const GNameKey kByteRange("ByteRange");
    const bool isSignature = Has(kByteRange);
    int64_t written = 0;
    for (const auto& [key, value] : entries_) {
        if (key == except) continue;
        GBuffer name;
        GAName::Escape(key.GetBuffer(), name);
        written += out.Write(" /");
        written += out.Write(name);
        written += value->WriteObject(out, numbers, isSignature && key == kContents ? nullptr : encryption);
    }
    return written;
}

bool GADictIteratorNativeImp::Advance() {
    if (!walk_) {
        walk_ = entries_.begin();
    } else if (*walk_ != entries_.end()) {
        ++*walk_;
    }
    return *walk_ != entries_.end();
}

bool GADictIteratorNativeImp::NextKey(GNameKey& key) {
    if (!Advance()) return false;
    key = (*walk_)->key;
    return true;
}

bool GADictIteratorNativeImp::NextValue(GAObject& value) {
    if (!Advance()) return false;
    value = GANativeContents::Resolve((*walk_)->value);
    return true;
}

bool GADictIteratorNativeImp::Next(GNameKey& key, GAObject& value) {
    return NextKey(key) && (value = GANativeContents::Resolve((*walk_)->value), true);
}
