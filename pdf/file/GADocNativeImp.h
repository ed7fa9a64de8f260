#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBuffer.h"
#include "pdf/file/reading/GAStreamEnds.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/document/GADocImp.h"
#include "pdf/objects/document/GADocMessages.h"
#include "platform/files/GPathName.h"

class GANativePDFFile;
class GAXRef;
class GAXRefOriginal;
class GAXRefRepair;

// A document over a PDF file, and at the same time a value of its own type, so that values can name their document.
//
// While it is loaded it owns the file, the cross-reference and the object factory; these exist together. They die in
// the reverse order of their making, since each uses those made before it.
class GADocNativeImp : public GADocImp, public GAObjectNativeImp {
  public:
    // Reads nothing yet.
    GADocNativeImp(const GPathName& path, const GBuffer& password, bool writable);
    // A new document. It has no path and no file until it is saved.
    GADocNativeImp();
    ~GADocNativeImp() override;

    void Load() override;
    void Close() override;
    void Reset() override;
    void Save(const GADocSaveParams& params) override;

    const GPathName& GetPathName() const override { return path_; }
    GAPDFFile* GetFile() const override;
    GAObjectFactory* GetObjectFactory() const override;
    GADoc OpenAsSaved() const override;
    // Both throw GAExLowLevelNative 1000102 unless the document is loaded. While it is being closed it isn't any more,
    // though values still come to their end.
    GANativeObjectFactory& GetNativeFactory() const;
    GAXRef& GetXRef() const;
    bool IsLoaded() const { return factory_ != nullptr; }
    // It was loaded, or failed to be, and isn't on the way there again.
    bool IsClosed() const { return isClosed_; }
    bool IsWritable() const override { return writable_; }
    const GBuffer& GetPassword() const { return password_; }
    // For the next time the file is read.
    void SetPassword(const GBuffer& password) { password_ = password; }
    // For GAObjectNativeImp::AttachToDoc.
    const GSharedObject<GADocLink>& GetLink() const { return link_.link; }
    // The result of scanning the file, made on first need.
    GAXRefRepair& RepairXRef();
    // Null while there was no need.
    const GAXRefRepair* FindRepair() const { return repair_.get(); }
    GAStreamEnds& GetStreamEnds() { return streamEnds_; }
    // The newest cross-reference section, counted from the header; 0 when it doesn't lead to the document.
    int64_t GetLastXRefOffset() const;

    bool GetHeaderVersion(int32_t& major, int32_t& minor) override;
    void GetVersion(int32_t& major, int32_t& minor) override;
    void SetVersion(int32_t major, int32_t minor) override;
    void WriteHeaderVersion() override;

    GADict GetCatalog() override;
    GAObject GetInfo() override;
    bool HasInfo() override;
    GADict GetOrCreateInfo() override;
    GAObject GetObject(int32_t number) override;
    void GetID(GBuffer& first, GBuffer& second) override;
    void SetID(const GBuffer& first, const GBuffer& second) override;

    bool IsModified() const override { return modified_; }
    void SetModified(bool modified) override { modified_ = modified; }
    void PushModifiedState() override;
    void PopModifiedState() override;

    const GFileType* GetPathAttributes() const override;
    bool SetPathAttributes(const GFileType& type) override;
    bool WasRepaired() const override { return wasRepaired_ || repair_; }
    bool HasReadFailed() const override;
    bool IsLinearized() override;

    bool HasEncrypt() override;
    GAEncryptionMethod GetEncryptionMethod() override;
    void GetSecurityHandlerName(GBuffer& name) override;
    int32_t GetPermissions() override;
    bool Authenticate(const GBuffer& password) override;
    void EncryptString(GBuffer& bytes, int32_t number, int32_t generation) override;
    bool DecryptString(GBuffer& bytes, int32_t number, int32_t generation) override;

    int64_t GetObjectOffset(int32_t number, int32_t generation) override;
    void GetRevisions(GArray<int64_t>& ends) override;
    int64_t GetObjectOffsetInRevision(int32_t number, int32_t generation, int32_t revision) override;

    int32_t GetTag() const override { return tag_; }
    void SetTag(int32_t tag) override { tag_ = tag; }

    // The document as a value.
    GAObjectImp* AsObject() override { return this; }
    GADocImp* AsDoc() override { return this; }
    bool IsValid() const override { return openers_ > 0; }
    GAType GetType() const override { return GAType::Doc; }
    int32_t GetObjectNumber() const override { return 0; }
    int32_t GetGeneration() const override { return 0; }
    // Documents are never copied: both give an empty handle.
    GAObject Clone(GACloneStrategy& strategy, const GADoc& target) override;
    GAObject Copy(GAStorageCopier& copier, const GADoc& doc) override;
    bool IsEquivalent(const GAObject& other, GAEquivalenceStrategy& strategy) override;
    int32_t Hash(GAHashingStrategy&) override { return 0; }
    void Flatten(GATokenStack& tokens) override;
    // Closes for all openers.
    void DetachFromDoc() override;
    void MarkDirty() override { modified_ = true; }
    void HashUpdate(GAHashAccumulator&) override {}
    int64_t WriteTo(GOutStream&, GASaveTable*, const GAStandardSecurityHandler*) override { return 0; }

  private:
    struct Version {
        int32_t major = 0;
        int32_t minor = 0;
        auto operator<=>(const Version&) const = default;
    };

    struct Link {
        explicit Link(GADocNativeImp& doc) : link(new GADocLink(doc)) {}
        ~Link() { link->Cut(); }
        void Renew(GADocNativeImp& doc) {
            link->Cut();
            link = new GADocLink(doc);
        }
        GSharedObject<GADocLink> link;
    };

    void LoadAnew();
    void LoadFile();
    // Null when the file's cross-reference is damaged.
    std::unique_ptr<GAXRefOriginal> ReadXRef();
    void Use(std::unique_ptr<GAXRefOriginal> xref);
    void Repair();
    bool FindCatalog();
    // Deletes everything that was loaded.
    void Unload();
    Version ReadVersion();

    void CheckTarget(const GPathName& target, bool isIncremental) const;
    void CheckFileIsWhole() const;
    void RenewID();
    void SaveFull(const GPathName& target, const GADocSaveParams& params);
    void SaveIncremental(const GPathName& target, const GADocSaveParams& params);
    void CopyAndAppend(const GPathName& target, GInStream& section);
    void AppendToOwnFile(GInStream& section);
    bool CanAppendTo(const GPathName& target) const;
    void ReloadAfterSave(const GPathName& target);
    void Send(GADocSignal signal);

    Link link_{*this};
    GPathName path_;
    GBuffer password_;
    const bool writable_;
    int32_t openers_ = 0;
    bool isClosed_ = false;
    bool modified_ = false;
    bool savedModified_ = false;
    int32_t modifiedStates_ = 0;
    bool wasRepaired_ = false;
    // Whether the file's own cross-reference leads to the document.
    bool hasSoundXRef_ = false;
    // 0 until it is asked for.
    Version version_;
    Version storedVersion_;
    int32_t tag_ = 0;

    std::unique_ptr<GANativePDFFile> file_;
    GAStreamEnds streamEnds_;
    std::unique_ptr<GAXRefRepair> repair_;
    std::unique_ptr<GAXRef> xref_;
    std::unique_ptr<GANativeObjectFactory> factory_;
};
