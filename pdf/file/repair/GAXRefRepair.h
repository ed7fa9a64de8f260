#pragma once

#include <cstdint>
#include <exception>
#include <initializer_list>
#include <memory>
#include <optional>
#include <vector>

#include "foundation/GLimits.h"
#include "foundation/containers/GHashMap.h"
#include "pdf/file/repair/GARawObjectReader.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAObjectID.h"

class GADocNativeImp;
class GAStream;
class GAPDFFile;
class GAXRefOriginal;
class GInStream;

// What a scan of the whole file finds when its cross-reference can't be used: objects, sections, trailers, catalogs.
// The constructor scans; the document makes one when it first needs it and keeps it.
//
// A new cross-reference is made in one of two ways. The sections that were found still know which objects were deleted
// and which lie in object streams; with the places of the others set right they are as good as new. Where they don't
// fit the objects, the objects alone count: of those with the same name the last one in the file. What lies in object
// streams can then only be listed by someone who can read and decrypt objects, that is once the document works.
class GAXRefRepair {
  public:
    GAXRefRepair(GADocNativeImp& doc, GAPDFFile& file);
    ~GAXRefRepair();

    // Throws GASimpleException 1000110 when the scan met an object that can't be read: nobody knows what is missing
    // then.
    void Check() const;
    // Null when there are no sections or they don't fit the objects.
    std::unique_ptr<GAXRefOriginal> BuildXRefFromSections() const;
    // The objects outside of object streams.
    std::unique_ptr<GAXRefOriginal> BuildScanOnlyXRef() const;
    // All objects, for a document that works with the one above; null when that has them all.
    std::unique_ptr<GAXRefOriginal> BuildXRefWithObjectStreams() const;

    // The last object of type Catalog; false when there is none. Object streams are searched when nothing else is left,
    // for which the document must work.
    bool GetLastCatalog(GAObjectID& id);
    // Where the scan found the object, from the start of the file.
    std::optional<int64_t> FindObject(const GAObjectID& id) const;
    // From where the scan found the object; null when it didn't.
    std::unique_ptr<GInStream> OpenObjectStream(const GAObjectID& id) const;

  private:
    struct FoundStream {
        GAObjectID id;
        int64_t offset;
    };

    struct Scan;

    void ReadTrailer(Scan& scan);
    void ReadObject(Scan& scan);
    void NoteObject(const GAObjectID& id, int64_t offset, const GARawObjectReader::Object& object, Scan& scan);
    void NoteFailure(int32_t context, std::initializer_list<int64_t> arguments);
    GADict ParseTrailer(int64_t position) const;

    std::unique_ptr<GAXRefOriginal> NewXRef() const;
    bool KnowsObjectStreams(const GAXRefOriginal& xref) const;
    void ListObjects(GAXRefOriginal& xref) const;
    void ListMembers(const FoundStream& container, int32_t& bytesLeft, GAXRefOriginal& xref) const;

    bool HasCatalog(const GAStream& objectStream);

    GADocNativeImp& doc_;
    GAPDFFile& file_;
    const int64_t headerOffset_;
    std::exception_ptr failure_;
    GADict trailer_;
    // Newest first.
    std::vector<int64_t> sections_;
    // In the order of the file.
    std::vector<GAObjectID> catalogs_;
    std::vector<FoundStream> objectStreams_;
    int64_t bytesToSearch_ = kMaxBytesToSearch;
    // From the header; of several objects with one name the last.
    GHashMap<GAObjectID, int64_t> objects_;
};
