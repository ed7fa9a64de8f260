#pragma once

#include <memory>
#include <set>
#include <vector>

#include "foundation/containers/GArray.h"
#include "foundation/containers/GHashMap.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/file/reading/GAXRefTable.h"

class GAPDFFile;
class GPathName;

// What the cross-reference sections of one revision of a file say. A GAXRefParser or a repair fills it, newest section
// first; afterwards only the numbers of free objects change.
class GAXRefOriginal : public GAXRef {
  public:
    // For a new document: nothing is listed.
    GAXRefOriginal() = default;
    // end is where the revision ends, -1 for the end of the file. Throws 1000120 when the file has no header.
    explicit GAXRefOriginal(GAPDFFile& file, int64_t end = -1);

    // For those who fill it.
    GAPDFFile* GetFile() const { return file_; }
    int64_t GetEndOffset() const { return end_; }
    void SetTrailer(const GADict& trailer) { trailer_ = trailer; }
    void SetHasXRefTable() { hasXRefTable_ = true; }
    // Statements about impossible numbers are ignored.
    void AddEntry(int64_t number, const GAXRefTable::Statement& statement);
    void AddXRefStream(const GAObjectID& id) { xrefStreams_.insert(id); }
    // A revision ends behind the "%%EOF" that follows its section. Nobody looks for that before GetRevisions is asked.
    void AddRevisionSection(int64_t offset) { revisionSections_.push_back(offset); }
    // Where a repair found the objects. Throws 1000114 when one isn't among them that is in use, not compressed and has
    // a place.
    void RelocateEntries(const GHashMap<GAObjectID, int64_t>& offsets);

    // Whether a section lists the number, in use or free.
    bool SpeaksOf(uint32_t number) const;
    // Appends the identifiers of all objects in use.
    void AppendInUseObjects(GArray<GAObjectID>& out) const;
    const GPathName& GetPathName() const;

    uint16_t GetGeneration(uint32_t number) const override;
    int64_t GetByteOffset(const GAObjectID& id) const override;
    GAObjectID GetFirstObject() const override;
    uint32_t GetMaxObjectNumber() const override { return table_.GetMaxNumber(); }
    uint32_t GetOriginalMaxObjectNumber() const override { return table_.GetMaxNumber(); }

    bool IsInUse(const GAObjectID& id) const override;
    bool IsListedInUse(const GAObjectID& id) const override { return Has(id, GAXRefTable::kInUse); }
    bool IsChanged(const GAObjectID&) const override { return false; }
    bool IsCompressed(const GAObjectID& id) const override { return Has(id, GAXRefTable::kCompressed); }
    bool IsInXRefStream(const GAObjectID& id) const override { return Has(id, GAXRefTable::kFromStream); }
    GAObjectID GetObjectStreamOf(const GAObjectID& id) const override;

    std::unique_ptr<GInStream> OpenObjectStream(const GAObjectID& id, bool& fromFile) override;
    std::unique_ptr<GInStream> OpenTrailerStream() override;
    std::unique_ptr<GOutStream> OpenObjectOutStream(const GAObjectID& id) override;
    std::unique_ptr<GOutStream> OpenPatchStream(const GAObjectID& id, const GBuffer& key) override;

    GAObjectID ReserveObjectNumber() override;
    bool ReleaseObjectNumber(const GAObjectID& id) override;

    void GetFreeObjects(GArray<GAObjectID>& out) const override { out = GetFreeList(); }
    void GetObjectStreams(GArray<GAObjectID>& out) const override;
    void GetXRefStreams(GArray<GAObjectID>& out) const override;
    bool HasXRefTable() const override { return hasXRefTable_; }
    const GArray<int64_t>& GetRevisions() const override;
    const GADict& GetTrailer() const override { return trailer_; }
    GAXRefOriginal* GetOriginal() override { return this; }

  private:
    const GAXRefTable::Entry* Find(const GAObjectID& id) const { return table_.Find(id.GetNumber(), id.generation); }
    bool Has(const GAObjectID& id, GAXRefTable::Flags flag) const;
    GArray<GAObjectID>& GetFreeList() const;
    int64_t FindRevisionEnd(int64_t from, int64_t to) const;

    GAPDFFile* file_ = nullptr;
    int64_t headerOffset_ = 0;
    int64_t end_ = 0;
    GADict trailer_;
    bool hasXRefTable_ = false;
    GAXRefTable table_;
    // Sorted; filled on first need.
    mutable GArray<GAObjectID> freeList_;
    mutable bool hasFreeList_ = false;
    std::set<GAObjectID> xrefStreams_;
    // Sections whose revision's end isn't known yet.
    mutable std::vector<int64_t> revisionSections_;
    mutable GArray<int64_t> revisions_;
};
