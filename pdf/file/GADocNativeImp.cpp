#include "pdf/file/GADocNativeImp.h"

#include <algorithm>

#include "foundation/GGuards.h"
#include "foundation/containers/GArray.h"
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
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "platform/files/GFileInStream.h"
#include "platform/files/GFileSystem.h"

namespace {

const GNameKey kID("ID");
const GNameKey kInfo("Info");
const GNameKey kRoot("Root");
const GNameKey kVersion("Version");

}  // namespace

GADocNativeImp::GADocNativeImp(const GPathName& path, const GBuffer& password, bool writable)
    : _path(path), _password(password), _writable(writable) {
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
    if (!IsLoaded()) {
        try {
            LoadFile();
        } catch (...) {
            Unload();
            throw;
        }
    }
    ++_openers;
}

void GADocNativeImp::LoadFile() {
    if (_path.IsEmpty()) return Use(std::make_unique<GAXRefOriginal>());
    _file = std::make_unique<GANativePDFFile>(_path);
    std::unique_ptr<GAXRefOriginal> xref = ReadXRef();
    if (xref) Use(std::move(xref));
    _hasSoundXRef = IsLoaded() && FindCatalog();
    if (!_hasSoundXRef) Repair();
}

std::unique_ptr<GAXRefOriginal> GADocNativeImp::ReadXRef() {
    auto xref = std::make_unique<GAXRefOriginal>(*_file);
    try {
        GANativeXRefParser(*this, *xref).ReadXRefChain();
        return xref;
    } catch (const GAbortException&) {
        throw;
    } catch (const GMemoryException&) {
        throw;
    } catch (const GException&) {
        return nullptr;
    }
}

void GADocNativeImp::Use(std::unique_ptr<GAXRefOriginal> xref) {
    _factory.reset();
    if (_writable) {
        _xref = std::make_unique<GANativeXRefUpdate>(std::move(xref));
    } else {
        _xref = std::move(xref);
    }
    _factory = std::make_unique<GANativeObjectFactory>(*this);
    // Sets up decryption, before any other object is read.
    _factory->GetTrailer();
}

void GADocNativeImp::Repair() {
    const GAXRefRepair& repair = GetRepair();
    repair.Check();
    if (std::unique_ptr<GAXRefOriginal> xref = repair.BuildXRefFromSections()) {
        Use(std::move(xref));
        if (FindCatalog()) return;
    }
    Use(repair.BuildScanOnlyXRef());
    if (std::unique_ptr<GAXRefOriginal> xref = repair.BuildXRefWithObjectStreams()) Use(std::move(xref));
    FindCatalog();
}

// Whether the trailer leads to a catalog. One that doesn't gets the last catalog that is found in the file; the
// document doesn't count as modified for that.
bool GADocNativeImp::FindCatalog() {
    GADict trailer = _factory->GetTrailer();
    if (trailer.Get(kRoot).GetType() == GAType::Dict) return true;
    GAObjectID catalog;
    if (!GetRepair().GetLastCatalog(catalog)) return false;
    GSharedObject<GAObjectNativeImp> reference(new GANativeIndirectReference(catalog));
    reference->AttachToDoc(GetLink());
    static_cast<GADictNativeImp*>(trailer.GetImp()->AsDict())->PutParsed(kRoot, reference);
    return trailer.Get(kRoot).GetType() == GAType::Dict;
}

GAXRefRepair& GADocNativeImp::GetRepair() {
    if (!_repair) _repair = std::make_unique<GAXRefRepair>(*this, *_file);
    return *_repair;
}

int64_t GADocNativeImp::GetLastXRefOffset() const {
    return _hasSoundXRef ? _file->FindStartXRef(_file->GetSize()) : 0;
}

void GADocNativeImp::Close() {
    if (_openers == 0 || --_openers > 0) return;
    Send(GASignalWillClose);
    Send(GASignalReleaseCaches);
    Reset();
    Send(GASignalDidClose);
}

void GADocNativeImp::Reset() {
    GetUndoManager().Clear();
    if (_factory) _factory->ReleaseLoadedObjects();
    _wasRepaired = WasRepaired();
    Unload();
}

void GADocNativeImp::Unload() {
    _factory.reset();
    _repair.reset();
    _xref.reset();
    _file.reset();
}

void GADocNativeImp::DetachFromDoc() {
    while (_openers > 0) Close();
}

void GADocNativeImp::Send(GADocSignal signal) {
    GSignal<GADoc>::Get(signal).Send(GADoc(*this));
}

GAPDFFile* GADocNativeImp::GetFile() const {
    return _file.get();
}
GAObjectFactory* GADocNativeImp::GetObjectFactory() const {
    return _factory.get();
}

bool GADocNativeImp::GetHeaderVersion(int32_t& major, int32_t& minor) {
    if (_path.IsEmpty()) return false;
    GAHeaderVersion header;
    bool found =
        _file ? header.Find(*_file->NewPartialInStream(0)) : header.Find(*std::make_unique<GFileInStream>(_path));
    if (!found) return false;
    major = header.major;
    minor = header.minor;
    return true;
}

// The higher one of the header's and the catalog's, which may be a name or a number.
GADocNativeImp::Version GADocNativeImp::ReadVersion() {
    if (_path.IsEmpty()) return {1, 4};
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
    if (version.major == 0) throw GASimpleException(1000115);
    return version;
}

void GADocNativeImp::GetVersion(int32_t& major, int32_t& minor) {
    if (_version.major == 0) _version = _storedVersion = ReadVersion();
    major = _version.major;
    minor = _version.minor;
}

void GADocNativeImp::SetVersion(int32_t major, int32_t minor) {
    Version before;
    GetVersion(before.major, before.minor);
    Version version{major, minor};
    if (version == before) return;
    _modified = true;
    _version = version;
    // Versions below 1.4 stand in the header alone.
    if (version < Version{1, 4}) return GetCatalog().Remove(kVersion);
    GBuffer text = GBuffer(major) + GBuffer(".") + GBuffer(minor);
    GetCatalog().Put(kVersion, GAName(GADoc(*this), text, GAStorage::Direct));
}

void GADocNativeImp::WriteHeaderVersion() {
    if (_version == _storedVersion) return;
    if (_version < Version{1, 4}) {
        GAHeaderVersion header;
        if (!_file || !header.Find(*_file->NewPartialInStream(0))) throw GASimpleException(1000115);
        GBuffer text;
        GAFormatVersion(_version.major, _version.minor, header.length, text);
        _file->Seek(header.offset);
        _file->Write(text);
        // Others may write to the file again.
        _file->GetSharedFile()->ReopenReadOnly();
    }
    _storedVersion = _version;
}

GADict GADocNativeImp::GetCatalog() {
    return _factory->GetCatalog();
}
GAObject GADocNativeImp::GetInfo() {
    return _factory->GetTrailer().Get(kInfo);
}
bool GADocNativeImp::HasInfo() {
    return _factory->GetTrailer().Has(kInfo);
}

GADict GADocNativeImp::GetOrCreateInfo() {
    if (HasInfo()) return GetInfo().ToDict();
    GADict info(GADoc(*this), GAStorage::Indirect);
    _factory->GetTrailer().Put(kInfo, info);
    return info;
}

GAObject GADocNativeImp::GetObject(int32_t number) {
    uint32_t word = static_cast<uint32_t>(number) & GAObjectID::kNumberMask;
    return _factory->LoadObject({word, _factory->GetGeneration(word)});
}

void GADocNativeImp::GetID(GBuffer& first, GBuffer& second) {
    GAObject id = _factory->GetTrailer().Get(kID);
    if (id.GetType() != GAType::Array) {
        first = second = GBuffer();
        return;
    }
    first = id.ToArray().GetString(0).GetBytes();
    second = id.ToArray().GetString(1).GetBytes();
}

void GADocNativeImp::SetID(const GBuffer& first, const GBuffer& second) {
    GADoc self(*this);
    GADict trailer = _factory->GetTrailer();
    if (trailer.Get(kID).GetType() != GAType::Array) trailer.Put(kID, GAArray(self, GAStorage::Direct));
    GAArray id = trailer.GetArray(kID);
    for (int32_t i = 0; i < 2; ++i) {
        GAString part(self, i == 0 ? first : second, GAStorage::Direct);
        part.SetHex(true);
        id.Put(i, part);
    }
}

void GADocNativeImp::PushModifiedState() {
    if (_modifiedStates++ == 0) _savedModified = _modified;
}

void GADocNativeImp::PopModifiedState() {
    if (--_modifiedStates == 0) _modified = _savedModified;
}

const GFileType* GADocNativeImp::GetPathAttributes() const {
    return GFileSystem::GetFileType(_path);
}

bool GADocNativeImp::SetPathAttributes(const GFileType& type) {
    GFileSystem::SetFileType(_path, type, false);
    return true;
}

bool GADocNativeImp::IsLinearized() {
    static const GNameKey kL("L");
    try {
        GAObject dict = _factory->GetLinearizationDict();
        if (!_file || dict.GetType() != GAType::Dict) return false;
        GAObject length = dict.ToDict().Get(kL);
        return length.GetType() == GAType::Number && length.ToNumber().GetInt64() == _file->GetSize();
    } catch (const GAException&) {
        return false;
    }
}

int64_t GADocNativeImp::GetObjectOffset(int32_t number, int32_t generation) {
    return _factory->GetByteOffset(
        {static_cast<uint32_t>(number) & GAObjectID::kNumberMask, static_cast<uint16_t>(generation)});
}

void GADocNativeImp::GetRevisions(GArray<int64_t>& ends) {
    _factory->GetRevisionEnds(ends);
}

int64_t GADocNativeImp::GetObjectOffsetInRevision(int32_t number, int32_t generation, int32_t revision) {
    return _factory->GetByteOffsetInRevision(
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
