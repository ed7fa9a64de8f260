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
    explicit Busy(GANativeObjectFactory& factory) : _count(factory._busy) { ++_count; }
    ~Busy() { --_count; }

  private:
    int32_t& _count;
};

class GANativeObjectFactory::LowMemoryReceiver : public GReceiver<GEmptyMessage> {
  public:
    explicit LowMemoryReceiver(GANativeObjectFactory& factory) : _factory(factory) { Subscribe(kSignalLowMemory); }
    void OnMessage(int32_t, const GEmptyMessage&) override {
        if (_factory._busy == 0) _factory.FreeMemory();
    }

  private:
    GANativeObjectFactory& _factory;
};

class GANativeObjectFactory::ReleaseReceiver : public GReceiver<GADoc> {
  public:
    explicit ReleaseReceiver(GANativeObjectFactory& factory) : _factory(factory) { Subscribe(GASignalReleaseCaches); }
    void OnMessage(int32_t, const GADoc& doc) override {
        if (doc.GetImp() != &_factory._doc) _factory._copies->MoveThoseFrom(doc);
    }

  private:
    GANativeObjectFactory& _factory;
};

GANativeObjectFactory::GANativeObjectFactory(GADocNativeImp& doc)
    : GAObjectFactory(doc),
      _doc(doc),
      _xref(doc.GetXRef()),
      _loader(doc, _xref, _decryption),
      _copies(std::make_unique<GAStreamCopies>(*this)),
      _lowMemory(std::make_unique<LowMemoryReceiver>(*this)),
      _release(std::make_unique<ReleaseReceiver>(*this)) {}

GANativeObjectFactory::~GANativeObjectFactory() {
    // Values that go give back what they refer to, so they go while the tables are whole.
    _copies.reset();
    _trailer.Reset();
    _loaded.Clear();
}

template <class Imp, class... Value>
Imp* GANativeObjectFactory::Make(GAStorage storage, const Value&... value) {
    const Busy busy(*this);
    if (storage == GAStorage::Direct) {
        auto* const direct = new Imp(kNewDirect, value...);
        direct->AttachToDoc(_doc.GetLink());
        return direct;
    }
    Housekeeping();
    auto* const indirect = new Imp(ReserveObjectNumber(), value...);
    Register(indirect);
    return indirect;
}

GAObjectID GANativeObjectFactory::ReserveObjectNumber() {
    const GAObjectID id = _xref.ReserveObjectNumber();
    if (id.IsEmpty()) throw GAExLowLevel(1000104);
    return id;
}

void GANativeObjectFactory::Register(const Object& object) {
    object->AttachToDoc(_doc.GetLink());
    _loader.Forget(object->GetID());
    _loaded.Put(object->GetID(), object);
    _useCounts.Put(object.Get(), 0);
    GAUndoManager& undo = _doc.GetUndoManager();
    if (undo.IsRecording()) undo.AddRecord(std::make_unique<GAUndoObjectCreate>(GAObject(object.Get())));
}

void GANativeObjectFactory::Forget(const GAObjectID& id) {
    const Object* const found = _loaded.Find(id);
    if (!found) return;
    const Object object = *found;
    _useCounts.Remove(object.Get());
    _loaded.Remove(id);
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
    if (text.Encode(bytes, GPDFDocEncoding::GetGlobal()) == GEncoding::kExact) return NewString(bytes, storage);
    text.Encode(bytes, GUnicodeEncoding::GetGlobal());
    GStringSwapBytes(bytes);
    return NewString(GBuffer("\xFE\xFF") + bytes, storage);
}

// The data is written before its length is known, so its dictionary gets a private key that holds the place for
// "Length" and is overwritten afterwards.
GAStream GANativeObjectFactory::NewStream(const GADict& dict, GInStream& data, bool encoded,
                                          const GArray<GAFilter>& filters) {
    static const GNameKey kLength("Length"), kComponents("TQVM:TessaryNrComponents"), kPlace("TQVM:TessaryLength");
    const Busy busy(*this);
    Housekeeping();
    std::unique_ptr<GInStream> encoder;
    if (!encoded && !filters.IsEmpty()) encoder = GADocFactory::NewEncodeStream(data, filters);
    GADocFactory::SetFilters(dict, filters);
    const GAStorage lengthStorage = dict.Get(kLength).IsIndirect() ? GAStorage::Indirect : GAStorage::Direct;
    dict.Remove(kLength);
    dict.Remove(kComponents);
    dict.Put(kPlace, NewNumber(999999999, GAStorage::Direct));

    const GAObjectID id = ReserveObjectNumber();
    GAStreamRecord record;
    {
        const std::unique_ptr<GOutStream> out = _xref.OpenObjectOutStream(id);
        record = GAStreamRecord::Write(*out, id, dict, encoder ? *encoder : data);
    }
    const GANumber length = NewNumber(static_cast<double>(record.length), lengthStorage);
    dict.Remove(kPlace);
    dict.Put(kLength, length);
    if (const std::unique_ptr<GOutStream> place = _xref.OpenPatchStream(id, kPlace.GetBuffer()))
        place->Write(GAStreamRecord::GetLengthEntry(length));

    bool fromFile;
    auto source =
        std::make_unique<GPartialInStream>(_xref.OpenObjectStream(id, fromFile), record.offset, record.length);
    const GAStream stream(new GAStreamNativeImp(id, dict, std::move(source)));
    Register(stream.GetImp()->AsNative());
    stream.GetImp()->AsNative()->ClearChanged();
    dict.GetImp()->AsNative()->ClearChanged();
    return stream;
}

GAStream GANativeObjectFactory::CopyStream(const GAStream& source, GACloneStrategy& strategy) {
    const Busy busy(*this);
    Housekeeping();
    const GADict dict = NewDict(GAStorage::Direct);
    auto* const copy = new GAStreamNativeImp(ReserveObjectNumber(), dict,
                                             std::make_unique<GPartialInStream>(source.GetStream(false), 0, -1));
    Register(copy);
    const GAStream result(copy);
    strategy.AddClone(source, result);
    strategy.CloneAllEntries(source.GetDict(), dict, GADoc(_doc));
    _copies->Add(source, *copy);
    return result;
}

GAObject GANativeObjectFactory::LoadObject(const GAObjectID& id) {
    if (const Object* const found = _loaded.Find(id)) return GAObject(found->Get());
    const Busy busy(*this);
    // Housekeeping may free the object that holds the identifier.
    const GAObjectID wanted = id;
    Housekeeping();
    const Object object = _loader.Load(wanted);
    if (!object) return GANull();
    if (!object->GetID().IsDirect() && object->GetID() == wanted) _loaded.Put(wanted, object);
    return GAObject(object.Get());
}

GAObject GANativeObjectFactory::ReloadObject(const GAObjectID& id) {
    const GAObjectID wanted = id;
    Forget(wanted);
    return LoadObject(wanted);
}

bool GANativeObjectFactory::IsLoaded(const GAObjectID& id) const {
    return id.GetNumber() == 0 || _loaded.Contains(id);
}

bool GANativeObjectFactory::IsChanged(const GAObjectID& id) const {
    if (_xref.IsChanged(id)) return true;
    const Object* const object = _loaded.Find(id);
    return object && (*object)->GetID().IsChanged();
}

GAObject GANativeObjectFactory::FindEquivalentObject(const GAObject& object) {
    if (object.GetUseCount() >= 2) return {};
    std::vector<Object> candidates;
    for (const auto& [id, other] : _loaded) {
        if (other.Get() != object.GetImp() && other->GetType() == object.GetType()) candidates.push_back(other);
    }
    for (const Object& candidate : candidates) {
        GADeepEquivalenceStrategy strategy;
        if (object.GetImp()->IsEquivalent(GAObject(candidate.Get()), strategy)) return GAObject(candidate.Get());
    }
    return {};
}

void GANativeObjectFactory::AddObjectReference(const GAObjectID& id) {
    if (const Object* const object = _useCounts.IsEmpty() ? nullptr : _loaded.Find(id)) {
        if (int32_t* const count = _useCounts.Find(object->Get())) ++*count;
    }
}

void GANativeObjectFactory::RemoveObjectReference(const GAObjectID& id) {
    if (const Object* const object = _useCounts.IsEmpty() ? nullptr : _loaded.Find(id)) {
        if (int32_t* const count = _useCounts.Find(object->Get())) --*count;
    }
}

int32_t GANativeObjectFactory::GetUseCount(const GAObjectNativeImp& object) const {
    const int32_t* const count = _useCounts.Find(&object);
    return count ? *count : -1;
}

bool GANativeObjectFactory::IsCompressed(const GAObjectID& id) const {
    const bool* const chosen = _compressed.Find(id);
    return chosen ? *chosen : _xref.IsCompressed(id);
}

bool GANativeObjectFactory::IsInXRefStream(const GAObjectID& id) const {
    const bool* const chosen = _compressed.Find(id);
    return chosen ? *chosen : _xref.IsInXRefStream(id);
}

void GANativeObjectFactory::SetCompressed(const GAObjectID& id, bool compressed) {
    _compressed.Put(id, compressed);
}

uint16_t GANativeObjectFactory::GetGeneration(uint32_t number) const {
    return _xref.GetGeneration(number);
}

int64_t GANativeObjectFactory::GetByteOffset(const GAObjectID& id) {
    if (!_xref.IsInUse(id)) throw GAExLowLevelNative(1000107);
    return _xref.GetByteOffset(id);
}

int64_t GANativeObjectFactory::GetByteOffsetInRevision(const GAObjectID& id, int32_t revision) {
    const GAXRefOriginal& xref = GetRevisionXRef(revision);
    if (!xref.IsListedInUse(id)) throw GAExLowLevel(1000107);
    return xref.GetByteOffset(id);
}

void GANativeObjectFactory::GetRevisionEnds(GArray<int64_t>& ends) const {
    ends = _xref.GetRevisions();
}

void GANativeObjectFactory::GetRevisionXRefs(GArray<GAXRefOriginal*>& xrefs) {
    xrefs.Clear();
    for (int32_t i = 0; i < _xref.GetRevisions().GetCount(); ++i) xrefs.Append(&GetRevisionXRef(i));
}

GAXRefOriginal& GANativeObjectFactory::GetRevisionXRef(int32_t index) {
    const GArray<int64_t>& ends = _xref.GetRevisions();
    const int32_t earlier = std::max(ends.GetCount() - 1, 0);
    if (index < 0 || index >= earlier) return *_xref.GetOriginal();
    _revisions.resize(earlier);
    if (!_revisions[index]) {
        auto xref = std::make_unique<GAXRefOriginal>(*_doc.GetFile(), ends[index]);
        GANativeXRefParser(_doc, *xref).ReadXRefChain();
        _revisions[index] = std::move(xref);
    }
    return *_revisions[index];
}

GADict GANativeObjectFactory::GetTrailer() {
    if (_trailer.IsSet()) return _trailer;
    const GADict trailer = _xref.GetTrailer().IsSet() ? _xref.GetTrailer() : NewDict(GAStorage::Direct);
    _decryption.SetUp(trailer, _doc.GetPassword());
    _trailer = trailer;
    return _trailer;
}

GADict GANativeObjectFactory::GetCatalog() {
    static const GNameKey kRoot("Root");
    const GAObject root = GetTrailer().Get(kRoot);
    if (root.GetType() == GAType::Dict || !_doc.IsWritable()) return root.ToDict();
    const GADict catalog = NewDict(GAStorage::Indirect);
    GetTrailer().Put(kRoot, catalog);
    return catalog;
}

GAObject GANativeObjectFactory::GetLinearizationDict() {
    const GAObjectID first = _xref.GetFirstObject();
    const GAObject object = first.GetNumber() != 0 ? LoadObject(first) : GANull();
    if (object.GetType() != GAType::Dict) return GANull();
    for (const char* const key : {"Linearized", "L", "H", "O", "E", "N", "T"}) {
        if (!object.ToDict().Has(GNameKey(key))) return GANull();
    }
    return object;
}

void GANativeObjectFactory::Authenticate(const GBuffer& password) {
    _decryption.SetUp(GetTrailer(), password);
}

// Runs at every load and creation. Created objects that nobody uses go often, since page content makes many of them;
// loaded ones go when there are too many.
void GANativeObjectFactory::Housekeeping() {
    // A pass looks at all created objects, so with many of them it waits for as many calls.
    if (++_sinceLightPass >= std::max(kCallsPerLightPass, _useCounts.GetCount())) {
        _sinceLightPass = 0;
        ReleasePending();
    }
    if (++_sinceFullPass < kCallsPerFullPass) return;
    _sinceFullPass = 0;
    if (_loaded.GetCount() > kMostLoadedObjects) DropOrSwapOut();
}

void GANativeObjectFactory::FreeMemory() {
    const Busy busy(*this);
    const int32_t before = _loaded.GetCount();
    _copies->MoveAll();
    DropOrSwapOut();
    if (_loaded.GetCount() < before) GAllocator::GetGlobal().SetMemoryReleased(true);
}

// Objects that were created and then neither stored nor held, and those that only such objects referred to.
void GANativeObjectFactory::ReleasePending() {
    for (bool released = true; released;) {
        std::vector<Object> pending;
        for (const auto& [object, count] : _useCounts) {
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
    _xref.ReleaseObjectNumber(id);
    _copies->Remove(*object);
    _compressed.Remove(id);
    Forget(id);
}

void GANativeObjectFactory::DropOrSwapOut() {
    ReleasePending();
    std::vector<Object> unheld;
    for (const auto& [id, object] : _loaded) {
        if (object->GetRefCount() == 1 && object->IsUnshared()) unheld.push_back(object);
    }
    for (const Object& object : unheld) {
        if (!object->GetID().IsChanged()) {
            Forget(object->GetID());
        } else if (_doc.IsWritable() && object->GetType() != GAType::Stream) {
            SwapOut(object);
        }
    }
}

void GANativeObjectFactory::SwapOut(const Object& object) {
    const std::unique_ptr<GOutStream> out = _xref.OpenObjectOutStream(object->GetID());
    object->WriteObject(*out, nullptr, nullptr);
    Forget(object->GetID());
}

void GANativeObjectFactory::ReleaseLoadedObjects() {
    const Busy busy(*this);
    std::vector<GAObjectID> unheld;
    for (const auto& [id, object] : _loaded) {
        if (object->GetRefCount() == 1) unheld.push_back(id);
    }
    for (const GAObjectID& id : unheld) Forget(id);
    _revisions.clear();
}
