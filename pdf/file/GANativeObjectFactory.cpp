#include "pdf/file/GANativeObjectFactory.h"

#include "foundation/containers/GArray.h"
#include "foundation/encodings/GStandardEncodings.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/signals/GSignal.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/reading/GANativeXRefParser.h"
#include "pdf/file/reading/GAXRefOriginal.h"
#include "pdf/file/storage/GAStreamCopies.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAArrayNativeImp.h"
#include "pdf/objects/bodies/GADictNativeImp.h"
#include "pdf/objects/bodies/GAInlineImps.h"
#include "pdf/objects/bodies/GANativeContents.h"
#include "pdf/objects/bodies/GANativeScalars.h"
#include "pdf/objects/bodies/GAStreamNativeImp.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/document/GAUndoRecords.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"

namespace {

constexpr int32_t kCallsPerLightPass = 100;
constexpr int32_t kCallsPerFullPass = 50000;
constexpr int32_t kMostLoadedObjects = 100000;

}  // namespace

class GANativeObjectFactory::Busy {
  public:
    explicit Busy(GANativeObjectFactory& factory) : count_(factory.busy_) { ++count_; }
    ~Busy() { --count_; }

  private:
    int32_t& count_;
};

class GANativeObjectFactory::LowMemoryReceiver : public GReceiver<GEmptyMessage> {
  public:
    explicit LowMemoryReceiver(GANativeObjectFactory& factory) : factory_(factory) { Subscribe(kSignalLowMemory); }
    void OnMessage(int32_t, const GEmptyMessage&) override {
        if (factory_.busy_ == 0) factory_.FreeMemory();
    }

  private:
    GANativeObjectFactory& factory_;
};

class GANativeObjectFactory::ReleaseReceiver : public GReceiver<GADoc> {
  public:
    explicit ReleaseReceiver(GANativeObjectFactory& factory) : factory_(factory) { Subscribe(GASignalReleaseCaches); }
    void OnMessage(int32_t, const GADoc& doc) override {
        if (doc.GetImp() != &factory_.doc_) factory_.copies_->MoveThoseFrom(doc);
    }

  private:
    GANativeObjectFactory& factory_;
};

GANativeObjectFactory::GANativeObjectFactory(GADocNativeImp& doc)
    : GAObjectFactory(doc),
      doc_(doc),
      xref_(doc.GetXRef()),
      loader_(doc, xref_, decryption_),
      copies_(std::make_unique<GAStreamCopies>(*this)),
      lowMemory_(std::make_unique<LowMemoryReceiver>(*this)),
      release_(std::make_unique<ReleaseReceiver>(*this)) {}

GANativeObjectFactory::~GANativeObjectFactory() {
    // Values that go give back what they refer to, so they go while the tables are whole.
    copies_.reset();
    trailer_.Reset();
    loaded_.Clear();
}

template <class Imp, class... Value>
Imp* GANativeObjectFactory::Make(GAStorage storage, const Value&... value) {
    const Busy busy(*this);
    if (storage == GAStorage::Direct) {
        auto* const direct = new Imp(kNewDirect, value...);
        direct->AttachToDoc(doc_.GetLink());
        return direct;
    }
    Housekeeping();
    auto* const indirect = new Imp(ReserveObjectNumber(), value...);
    Register(indirect);
    return indirect;
}

GAObjectID GANativeObjectFactory::ReserveObjectNumber() {
    const GAObjectID id = xref_.ReserveObjectNumber();
    if (id.IsEmpty()) throw GAExLowLevel(kGAErrorReadOnlyDocument);
    return id;
}

void GANativeObjectFactory::Register(const Object& object) {
    object->AttachToDoc(doc_.GetLink());
    loader_.Forget(object->GetID());
    loaded_.Put(object->GetID(), object);
    useCounts_.Put(object.Get(), 0);
    GAUndoManager& undo = doc_.GetUndoManager();
    if (undo.IsRecording()) undo.AddRecord(std::make_unique<GAUndoObjectCreate>(GAObject(object.Get())));
}

void GANativeObjectFactory::Forget(const GAObjectID& id) {
    const Object* const found = loaded_.Find(id);
    if (!found) return;
    const Object object = *found;
    useCounts_.Remove(object.Get());
    loaded_.Remove(id);
}

GAArray GANativeObjectFactory::NewArray(GAStorage storage) {
    if (storage == GAStorage::Inline) return NewInlineArray();
    return GAArray(Make<GAArrayNativeImp>(storage));
}

GABool GANativeObjectFactory::NewBool(bool value, GAStorage storage) {
    if (storage == GAStorage::Inline) return NewInlineBool(value);
    return GABool(Make<GABoolNativeImp>(storage, value));
}

GADict GANativeObjectFactory::NewDict(GAStorage storage) {
    if (storage == GAStorage::Inline) return NewInlineDict();
    return GADict(Make<GADictNativeImp>(storage));
}

GAName GANativeObjectFactory::NewName(GNameKey name, GAStorage storage) {
    if (storage == GAStorage::Inline) return NewInlineName(name);
    return GAName(Make<GANameNativeImp>(storage, name));
}

GANumber GANativeObjectFactory::NewNumber(double value, GAStorage storage) {
    if (storage == GAStorage::Inline) return NewInlineNumber(value);
    return GANumber(Make<GANumberNativeImp>(storage, value));
}

GAString GANativeObjectFactory::NewString(const GBuffer& bytes, GAStorage storage) {
    if (storage == GAStorage::Inline) return NewInlineString(bytes);
    return GAString(Make<GAStringNativeImp>(storage, bytes));
}

GAString GANativeObjectFactory::NewTextString(const GString& text, GAStorage storage) {
    GBuffer bytes;
    const bool isExact = text.Encode(bytes, GPDFDocEncoding::GetGlobal()) == GEncoding::kExact;
    const auto startsWith = [&](const char* mark) { return bytes.GetView().starts_with(mark); };
    const bool looksMarked = startsWith("\xEF\xBB\xBF") || startsWith("\xFE\xFF") || startsWith("\xFF\xFE");
    if (isExact && !looksMarked) return NewString(bytes, storage);
    text.Encode(bytes, GUnicodeEncoding::GetGlobal());
    GStringSwapBytes(bytes);
    return NewString(GBuffer("\xFE\xFF") + bytes, storage);
}

// The data is written before its length is known, so its dictionary gets a private key that holds the place for
// "Length" and is overwritten afterwards.
GAStream GANativeObjectFactory::NewStream(const GADict& dict, GInStream& data, bool encoded,
                                          const GArray<GAFilter>& filters) {
    static const GNameKey kLength("Length"), kComponents("TQVM:TessaryNrComponents"), kPlace("TQVM:TessaryLength");
    if (dict.IsInline()) throw GAExWrongObjectType();
    GAObjectNativeImp& dictImp = *dict.GetImp()->AsNative();
    GANativeContents::Adopt(doc_.GetLink(), dictImp);
    if (dictImp.GetID().GetNumber() != 0) throw GAExLowLevelNative(kGAErrorHasContainer);
    const Busy busy(*this);
    Housekeeping();
    std::unique_ptr<GInStream> encoder;
    if (!encoded && !filters.IsEmpty()) encoder = GADocFactory::NewEncodeStream(data, filters);
    if (encoded) {
        GADocFactory::SetFiltersOfEncodedData(dict, filters);
    } else {
        GADocFactory::SetFilters(dict, filters);
    }
    const GAStorage lengthStorage = dict.Get(kLength).IsIndirect() ? GAStorage::Indirect : GAStorage::Direct;
    dict.Remove(kLength);
    dict.Remove(kComponents);
    dict.Put(kPlace, NewNumber(999999999, GAStorage::Direct));

    const GAObjectID id = ReserveObjectNumber();
    GAStreamRecord record;
    {
        const std::unique_ptr<GOutStream> out = xref_.OpenObjectOutStream(id);
        record = GAStreamRecord::Write(*out, id, dict, encoder ? *encoder : data);
    }
    const GANumber length = NewNumber(static_cast<double>(record.length), lengthStorage);
    dict.Remove(kPlace);
    dict.Put(kLength, length);
    if (const std::unique_ptr<GOutStream> place = xref_.OpenPatchStream(id, kPlace.GetBuffer()))
        place->Write(GAStreamRecord::GetLengthEntry(length));

    bool fromFile;
    auto source =
        std::make_unique<GPartialInStream>(xref_.OpenObjectStream(id, fromFile), record.offset, record.length);
    const GAStream stream(new GAStreamNativeImp(id, dict, std::move(source)));
    Register(stream.GetImp()->AsNative());
    stream.GetImp()->AsNative()->ClearChanged();
    dictImp.ClearChanged();
    return stream;
}

GAStream GANativeObjectFactory::CopyStream(GAStreamNativeImp& original, GACloneStrategy& strategy) {
    const Busy busy(*this);
    const GAStream source(&original);
    Housekeeping();
    const GADict dict = NewDict(GAStorage::Direct);
    auto* const copy = new GAStreamNativeImp(ReserveObjectNumber(), dict,
                                             std::make_unique<GPartialInStream>(original.OpenOwnData(), 0, -1));
    Register(copy);
    const GAStream result(copy);
    strategy.AddClone(source, result);
    strategy.CloneAllEntries(source.GetDict(), dict, GADoc(doc_));
    copies_->Add(source, *copy);
    return result;
}

GAObject GANativeObjectFactory::LoadObject(const GAObjectID& id) {
    if (const Object* const found = loaded_.Find(id)) return GAObject(found->Get());
    const Busy busy(*this);
    // Housekeeping may free the object that holds the identifier.
    const GAObjectID wanted = id;
    Housekeeping();
    const Object object = loader_.Load(wanted);
    if (!object) return GANull();
    if (!object->GetID().IsDirect() && object->GetID() == wanted) loaded_.Put(wanted, object);
    return GAObject(object.Get());
}

GAObject GANativeObjectFactory::ReloadObject(const GAObjectID& id) {
    const GAObjectID wanted = id;
    // A copied stream has no text to be read from until its data has moved.
    if (const Object* const object = loaded_.Find(wanted); object && (*object)->AsStream()) copies_->MoveAll();
    Forget(wanted);
    return LoadObject(wanted);
}

bool GANativeObjectFactory::IsLoaded(const GAObjectID& id) const {
    return id.GetNumber() == 0 || loaded_.Contains(id);
}

bool GANativeObjectFactory::IsChanged(const GAObjectID& id) const {
    if (xref_.IsChanged(id)) return true;
    const Object* const object = loaded_.Find(id);
    return object && (*object)->GetID().IsChanged();
}

GAObject GANativeObjectFactory::FindEquivalentObject(const GAObject& object) {
    if (object.GetUseCount() >= 2) return {};
    std::vector<Object> candidates;
    for (const auto& [id, other] : loaded_) {
        if (other.Get() != object.GetImp() && other->GetType() == object.GetType()) candidates.push_back(other);
    }
    for (const Object& candidate : candidates) {
        GADeepEquivalenceStrategy strategy;
        if (object.GetImp()->IsEquivalent(GAObject(candidate.Get()), strategy)) return GAObject(candidate.Get());
    }
    return {};
}

void GANativeObjectFactory::AddObjectReference(const GAObjectID& id) {
    if (const Object* const object = useCounts_.IsEmpty() ? nullptr : loaded_.Find(id)) {
        if (int32_t* const count = useCounts_.Find(object->Get())) ++*count;
    }
}

void GANativeObjectFactory::RemoveObjectReference(const GAObjectID& id) {
    if (const Object* const object = useCounts_.IsEmpty() ? nullptr : loaded_.Find(id)) {
        if (int32_t* const count = useCounts_.Find(object->Get())) --*count;
    }
}

int32_t GANativeObjectFactory::GetUseCount(const GAObjectNativeImp& object) const {
    const int32_t* const count = useCounts_.Find(&object);
    return count ? *count : -1;
}

bool GANativeObjectFactory::TestObjectFlag4(const GAObjectID& id) const {
    const bool* const chosen = compressed_.Find(id);
    return chosen ? *chosen : xref_.IsCompressed(id);
}

bool GANativeObjectFactory::TestObjectFlag8(const GAObjectID& id) const {
    const bool* const chosen = compressed_.Find(id);
    return chosen ? *chosen : xref_.IsInXRefStream(id);
}

void GANativeObjectFactory::SetObjectFlag(const GAObjectID& id, bool compressed) {
    compressed_.Put(id, compressed);
}

uint16_t GANativeObjectFactory::GetGeneration(uint32_t number) const {
    return xref_.GetGeneration(number);
}

int64_t GANativeObjectFactory::GetByteOffset(const GAObjectID& id) {
    if (!xref_.IsInUse(id)) throw GAExLowLevelNative(kGAErrorNoOffsetOfNewObject);
    return xref_.GetByteOffset(id);
}

int64_t GANativeObjectFactory::GetByteOffsetInRevision(const GAObjectID& id, int32_t revision) {
    const GAXRefOriginal& xref = GetRevisionXRef(revision);
    if (!xref.IsListedInUse(id)) throw GAExLowLevel(kGAErrorNoOffsetOfNewObject);
    return xref.GetByteOffset(id);
}

void GANativeObjectFactory::GetRevisionEnds(GArray<int64_t>& ends) const {
    ends = xref_.GetRevisions();
}

void GANativeObjectFactory::GetRevisionXRefs(GArray<GAXRefOriginal*>& xrefs) {
    xrefs.Clear();
    for (int32_t i = 0; i < xref_.GetRevisions().GetCount(); ++i) xrefs.Append(&GetRevisionXRef(i));
}

GAXRefOriginal& GANativeObjectFactory::GetRevisionXRef(int32_t index) {
    const GArray<int64_t>& ends = xref_.GetRevisions();
    const int32_t earlier = std::max(ends.GetCount() - 1, 0);
    if (index < 0 || index >= earlier) return *xref_.GetOriginal();
    revisions_.resize(earlier);
    if (!revisions_[index]) {
        auto xref = std::make_unique<GAXRefOriginal>(*doc_.GetFile(), ends[index]);
        GANativeXRefParser(doc_, *xref).ReadXRefChain();
        revisions_[index] = std::move(xref);
    }
    return *revisions_[index];
}

GADict GANativeObjectFactory::GetTrailer() {
    if (trailer_.IsSet()) return trailer_;
    const GADict trailer = xref_.GetTrailer().IsSet() ? xref_.GetTrailer() : NewDict(GAStorage::Direct);
    decryption_.SetUp(trailer, doc_.GetPassword());
    trailer_ = trailer;
    return trailer_;
}

GADict GANativeObjectFactory::GetCatalog() {
    static const GNameKey kRoot("Root");
    const GAObject root = GetTrailer().Get(kRoot);
    // Only a new document begins with an empty one. In place of one that can't be read it would cost all pages when the
    // document is saved.
    if (root.GetType() == GAType::Dict || !doc_.IsWritable() || GetTrailer().Has(kRoot)) return root.ToDict();
    const GADict catalog = NewDict(GAStorage::Indirect);
    GetTrailer().Put(kRoot, catalog);
    return catalog;
}

GAObject GANativeObjectFactory::GetLinearizationDict() {
    const GAObjectID first = xref_.GetFirstObject();
    const GAObject object = first.GetNumber() != 0 ? LoadObject(first) : GANull();
    if (object.GetType() != GAType::Dict) return GANull();
    for (const char* const key : {"Linearized", "L", "H", "O", "E", "N", "T"}) {
        if (!object.ToDict().Has(GNameKey(key))) return GANull();
    }
    return object;
}

void GANativeObjectFactory::Authenticate(const GBuffer& password) {
    decryption_.SetUp(GetTrailer(), password);
}

// Runs at every load and creation. Created objects that nobody uses go often, since page content makes many of them;
// loaded ones go when there are too many.
void GANativeObjectFactory::Housekeeping() {
    // A pass looks at all created objects, so with many of them it waits for as many calls.
    if (++sinceLightPass_ >= std::max(kCallsPerLightPass, useCounts_.GetCount())) {
        sinceLightPass_ = 0;
        ReleasePending();
    }
    if (++sinceFullPass_ < kCallsPerFullPass) return;
    sinceFullPass_ = 0;
    if (loaded_.GetCount() > kMostLoadedObjects) DropOrSwapOut();
}

void GANativeObjectFactory::FreeMemory() {
    const Busy busy(*this);
    const int32_t before = loaded_.GetCount();
    copies_->MoveAll();
    DropOrSwapOut();
    if (loaded_.GetCount() < before) GAllocator::GetGlobal().SetMemoryReleased(true);
}

// Objects that were created and then neither stored nor held, and those that only such objects referred to.
void GANativeObjectFactory::ReleasePending() {
    for (bool released = true; released;) {
        std::vector<Object> pending;
        for (const auto& [object, count] : useCounts_) {
            // The table holds one reference.
            if (count == 0 && object->GetRefCount() == 1) pending.push_back(const_cast<GAObjectNativeImp*>(object));
        }
        for (const Object& object : pending) ReleasePending(object);
        released = !pending.empty();
    }
}

void GANativeObjectFactory::ReleasePending(const Object& object) {
    const GAObjectID id = object->GetID();
    object->DetachFromDoc();
    xref_.ReleaseObjectNumber(id);
    copies_->Remove(*object);
    compressed_.Remove(id);
    Forget(id);
}

void GANativeObjectFactory::DropOrSwapOut() {
    ReleasePending();
    std::vector<Object> unheld;
    for (const auto& [id, object] : loaded_) {
        if (object->GetRefCount() == 1 && object->IsUnshared()) unheld.push_back(object);
    }
    for (const Object& object : unheld) {
        if (!object->GetID().IsChanged()) {
            Forget(object->GetID());
        } else if (doc_.IsWritable() && object->GetType() != GAType::Stream) {
            SwapOut(object);
        }
    }
}

void GANativeObjectFactory::SwapOut(const Object& object) {
    const std::unique_ptr<GOutStream> out = xref_.OpenObjectOutStream(object->GetID());
    object->WriteObject(*out, nullptr, nullptr);
    Forget(object->GetID());
}

void GANativeObjectFactory::ReleaseLoadedObjects() {
    const Busy busy(*this);
    std::vector<GAObjectID> unheld;
    for (const auto& [id, object] : loaded_) {
        if (object->GetRefCount() == 1 && object->IsUnshared() && !object->GetID().IsChanged()) unheld.push_back(id);
    }
    for (const GAObjectID& id : unheld) Forget(id);
    revisions_.clear();
}
