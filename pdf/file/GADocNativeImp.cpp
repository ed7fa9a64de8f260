#include "pdf/file/GADocNativeImp.h"

#include <algorithm>

#include "foundation/GGuards.h"
#include "foundation/containers/GArray.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/signals/GSignal.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/reading/GANativeXRefParser.h"
#include "pdf/file/reading/GAXRefOriginal.h"
#include "pdf/file/repair/GAXRefRepair.h"
#include "pdf/file/storage/GANativePDFFile.h"
#include "pdf/file/storage/GANativeXRefUpdate.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GADictNativeImp.h"
#include "pdf/objects/bodies/GANativeIndirectReference.h"
#include "pdf/objects/document/GAHeaderVersion.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileSystem.h"

namespace {

const GNameKey kID("ID");
const GNameKey kInfo("Info");
const GNameKey kRoot("Root"), kPages("Pages");
const GNameKey kVersion("Version");

}  // namespace

GADocNativeImp::GADocNativeImp(const GPathName& path, const GBuffer& password, bool writable)
    : path_(path), password_(password), writable_(writable) {
    AttachToDoc(GetLink());
}
GADocNativeImp::GADocNativeImp() : GADocNativeImp(GPathName(), GBuffer(), true) {}

GADocNativeImp::~GADocNativeImp() {
    // Values that come to their end below may take a handle to the document for a moment, whose release must not delete
    // it again.
    AddRef();
    Reset();
}

void GADocNativeImp::Load() {
    if (!IsLoaded()) LoadAnew();
    ++openers_;
}

// Values from before stay dead: the file may give their numbers to other objects, and nobody would see their changes.
void GADocNativeImp::LoadAnew() {
    link_.Renew(*this);
    isClosed_ = false;
    AttachToDoc(GetLink());
    try {
        LoadFile();
    } catch (...) {
        Unload();
        throw;
    }
}

void GADocNativeImp::LoadFile() {
    if (path_.IsEmpty()) return Use(std::make_unique<GAXRefOriginal>());
    if (!file_) file_ = std::make_unique<GANativePDFFile>(path_);
    std::unique_ptr<GAXRefOriginal> xref = ReadXRef();
    if (xref) Use(std::move(xref));
    hasSoundXRef_ = IsLoaded() && FindCatalog();
    if (!hasSoundXRef_) Repair();
    if (const GADict catalog = GAAsDict(factory_->GetTrailer().Get(kRoot)); catalog.IsSet())
        factory_->GetDecryption().SetCatalog(catalog);
}

std::unique_ptr<GAXRefOriginal> GADocNativeImp::ReadXRef() {
    auto xref = std::make_unique<GAXRefOriginal>(*file_);
    try {
        GANativeXRefParser(*this, *xref).ReadXRefChain();
        return xref;
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        return nullptr;
    }
}

void GADocNativeImp::Use(std::unique_ptr<GAXRefOriginal> xref) {
    factory_.reset();
    if (writable_) {
        xref_ = std::make_unique<GANativeXRefUpdate>(std::move(xref));
    } else {
        xref_ = std::move(xref);
    }
    factory_ = std::make_unique<GANativeObjectFactory>(*this);
    // Sets up decryption, before any other object is read.
    factory_->GetTrailer();
}

void GADocNativeImp::Repair() {
    const GAXRefRepair& repair = RepairXRef();
    repair.Check();
    if (std::unique_ptr<GAXRefOriginal> xref = repair.BuildXRefFromSections()) {
        Use(std::move(xref));
        if (FindCatalog()) return;
    }
    Use(repair.BuildScanOnlyXRef());
    if (std::unique_ptr<GAXRefOriginal> xref = repair.BuildXRefWithObjectStreams()) Use(std::move(xref));
    FindCatalog();
}

// Whether the trailer leads to a catalog, and that to the pages that it names. A trailer that leads to none gets the
// last catalog that is found in the file; the document doesn't count as modified for that.
bool GADocNativeImp::FindCatalog() {
    const GADict trailer = factory_->GetTrailer();
    GAObjectID last;
    if (!GAFindDict(trailer, kRoot).IsSet() && RepairXRef().GetLastCatalog(last)) {
        GSharedObject<GAObjectNativeImp> reference(new GANativeIndirectReference(last, true));
        reference->AttachToDoc(GetLink());
        static_cast<GADictNativeImp*>(trailer.GetImp()->AsDict())->PutParsed(kRoot, reference);
    }
    const GADict catalog = GAFindDict(trailer, kRoot);
    return catalog.IsSet() && (!catalog.Has(kPages) || GAFindDict(catalog, kPages).IsSet());
}

GAXRefRepair& GADocNativeImp::RepairXRef() {
    if (!repair_) repair_ = std::make_unique<GAXRefRepair>(*this, *file_);
    return *repair_;
}

int64_t GADocNativeImp::GetLastXRefOffset() const {
    return hasSoundXRef_ ? file_->FindStartXRef(file_->GetSize()) : 0;
}

void GADocNativeImp::Close() {
    if (openers_ == 0 || --openers_ > 0) return;
    Send(GASignalWillClose);
    Send(GASignalReleaseCaches);
    Reset();
    Send(GASignalDidClose);
}

void GADocNativeImp::Reset() {
    GetUndoManager().Clear();
    if (factory_) factory_->ReleaseLoadedObjects();
    wasRepaired_ = WasRepaired();
    Unload();
}

void GADocNativeImp::Unload() {
    factory_.reset();
    repair_.reset();
    xref_.reset();
    streamEnds_ = {};
    file_.reset();
    isClosed_ = true;
}

void GADocNativeImp::DetachFromDoc() {
    while (openers_ > 0) Close();
}

void GADocNativeImp::Send(GADocSignal signal) {
    GSignal<GADoc>::Get(signal).Send(GADoc(*this));
}

GAPDFFile* GADocNativeImp::GetFile() const {
    return file_.get();
}
GAObjectFactory* GADocNativeImp::GetObjectFactory() const {
    return factory_.get();
}

// The path may lead to another file by now, or to none. And whoever closes a descriptor of a file drops the locks that
// the process has on it.
GADoc GADocNativeImp::OpenAsSaved() const {
    if (!file_) throw GAExLowLevelNative(kGAErrorNoDocument);
    CheckFileIsWhole();
    auto* const saved = new GADocNativeImp(path_, password_, false);
    const GADoc doc(*saved);
    saved->file_ = std::make_unique<GANativePDFFile>(*file_);
    saved->Load();
    return doc;
}

GANativeObjectFactory& GADocNativeImp::GetNativeFactory() const {
    if (!factory_) throw GAExLowLevelNative(kGAErrorNoDocument);
    return *factory_;
}

GAXRef& GADocNativeImp::GetXRef() const {
    if (!xref_) throw GAExLowLevelNative(kGAErrorNoDocument);
    return *xref_;
}

bool GADocNativeImp::GetHeaderVersion(int32_t& major, int32_t& minor) {
    if (path_.IsEmpty()) return false;
    GAHeaderVersion header;
    bool found =
        file_ ? header.Find(*file_->NewPartialInStream(0)) : header.Find(*std::make_unique<GFileInStream>(path_));
    if (!found) return false;
    major = header.major;
    minor = header.minor;
    return true;
}

// The higher one of the header's and the catalog's, which may be a name or a number.
GADocNativeImp::Version GADocNativeImp::ReadVersion() {
    if (path_.IsEmpty()) return {1, 4};
    Version version;
    GetHeaderVersion(version.major, version.minor);
    Version inCatalog;
    GAObject entry = GetCatalog().Get(kVersion);
    if (entry.GetType() == GAType::Name) {
        int32_t length;
        GAParseVersion(entry.ToName().GetName().GetCString(), inCatalog.major, inCatalog.minor, length);
    } else if (entry.GetType() == GAType::Number) {
        double value = entry.ToNumber().GetReal();
        inCatalog.major = GToInt32(value);
        inCatalog.minor = GToInt32((value - inCatalog.major + 0.0001) * 10);
    }
    version = std::max(version, inCatalog);
    if (version.major == 0) throw GASimpleException(kGAErrorNoVersion);
    return version;
}

void GADocNativeImp::GetVersion(int32_t& major, int32_t& minor) {
    if (version_.major == 0) version_ = storedVersion_ = ReadVersion();
    major = version_.major;
    minor = version_.minor;
}

void GADocNativeImp::SetVersion(int32_t major, int32_t minor) {
    Version before;
    const GADict catalog = GetCatalog();
    GetVersion(before.major, before.minor);
    Version version{major, minor};
    if (version == before) return;
    modified_ = true;
    version_ = version;
    // Versions below 1.4 stand in the header alone.
    if (version < Version{1, 4}) return catalog.Remove(kVersion);
    GBuffer text = GBuffer(major) + GBuffer(".") + GBuffer(minor);
    catalog.Put(kVersion, GAName(GADoc(*this), text, GAStorage::Direct));
}

void GADocNativeImp::WriteHeaderVersion() {
    if (version_ == storedVersion_) return;
    if (version_ < Version{1, 4}) {
        GAHeaderVersion header;
        if (!file_ || !header.Find(*file_->NewPartialInStream(0))) throw GASimpleException(kGAErrorNoVersion);
        GBuffer text;
        GAFormatVersion(version_.major, version_.minor, header.length, text);
        file_->Seek(header.offset);
        file_->Write(text);
        file_->FinishWriting();
    }
    storedVersion_ = version_;
}

GADict GADocNativeImp::GetCatalog() {
    return GetNativeFactory().GetCatalog();
}
GAObject GADocNativeImp::GetInfo() {
    return GetNativeFactory().GetTrailer().Get(kInfo);
}
bool GADocNativeImp::HasInfo() {
    return GetNativeFactory().GetTrailer().Has(kInfo);
}

GADict GADocNativeImp::GetOrCreateInfo() {
    if (const GAObject old = GetInfo(); !old.IsNull()) return old.ToDict();
    GADict info(GADoc(*this), GAStorage::Indirect);
    GetNativeFactory().GetTrailer().Put(kInfo, info);
    return info;
}

// For old readers, files may list members of object streams as free for ever.
GAObject GADocNativeImp::GetObject(int32_t number) {
    constexpr uint16_t kNeverAgain = 65535;
    uint32_t word = static_cast<uint32_t>(number) & GAObjectID::kNumberMask;
    const uint16_t generation = GetNativeFactory().GetGeneration(word);
    return GetNativeFactory().LoadObject({word, generation == kNeverAgain ? uint16_t{0} : generation});
}

void GADocNativeImp::GetID(GBuffer& first, GBuffer& second) {
    GAObject id = GetNativeFactory().GetTrailer().Get(kID);
    if (id.GetType() != GAType::Array) {
        first = second = GBuffer();
        return;
    }
    first = id.ToArray().GetString(0).GetBytes();
    second = id.ToArray().GetString(1).GetBytes();
}

void GADocNativeImp::SetID(const GBuffer& first, const GBuffer& second) {
    GADoc self(*this);
    GADict trailer = GetNativeFactory().GetTrailer();
    if (trailer.Get(kID).GetType() != GAType::Array) trailer.Put(kID, GAArray(self, GAStorage::Direct));
    GAArray id = trailer.GetArray(kID);
    for (int32_t i = 0; i < 2; ++i) {
        GAString part(self, i == 0 ? first : second, GAStorage::Direct);
        part.SetHex(true);
        id.Put(i, part);
    }
}

void GADocNativeImp::PushModifiedState() {
    if (modifiedStates_++ == 0) savedModified_ = modified_;
}

void GADocNativeImp::PopModifiedState() {
    if (--modifiedStates_ == 0) modified_ = savedModified_;
}

const GFileType* GADocNativeImp::GetPathAttributes() const {
    return GFileSystem::GetFileType(path_);
}

bool GADocNativeImp::SetPathAttributes(const GFileType& type) {
    GFileSystem::SetFileType(path_, type, false);
    return true;
}

bool GADocNativeImp::HasReadFailed() const {
    return file_ && file_->GetSharedFile()->HasReadFailed();
}

bool GADocNativeImp::IsLinearized() {
    static const GNameKey kL("L");
    try {
        GAObject dict = GetNativeFactory().GetLinearizationDict();
        if (!file_ || dict.GetType() != GAType::Dict) return false;
        GAObject length = dict.ToDict().Get(kL);
        return length.GetType() == GAType::Number && length.ToNumber().GetInt64() == file_->GetSize();
    } catch (const GAException&) {
        return false;
    }
}

int64_t GADocNativeImp::GetObjectOffset(int32_t number, int32_t generation) {
    return GetNativeFactory().GetByteOffset(
        {static_cast<uint32_t>(number) & GAObjectID::kNumberMask, static_cast<uint16_t>(generation)});
}

void GADocNativeImp::GetRevisions(GArray<int64_t>& ends) {
    GetNativeFactory().GetRevisionEnds(ends);
}

int64_t GADocNativeImp::GetObjectOffsetInRevision(int32_t number, int32_t generation, int32_t revision) {
    return GetNativeFactory().GetByteOffsetInRevision(
        {static_cast<uint32_t>(number) & GAObjectID::kNumberMask, static_cast<uint16_t>(generation)}, revision);
}

GAObject GADocNativeImp::Clone(GACloneStrategy&, const GADoc&) {
    return GAObject();
}
GAObject GADocNativeImp::Copy(GAStorageCopier&, const GADoc&) {
    return GAObject();
}
bool GADocNativeImp::IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) {
    return strategy.IsEquivalentDoc(GADoc(*this), other);
}
void GADocNativeImp::Flatten(GATokenStack& tokens) {
    GADoc(*this).Flatten(tokens);
}
