#pragma once

#include <cstdint>

#include "pdf/objects/document/GADocSaveParams.h"
#include "pdf/objects/document/GAUndoManager.h"
#include "pdf/objects/values/GAObject.h"

template <class T>
class GArray;
class GAObjectFactory;
class GAPDFFile;
class GFileType;
class GPathName;

// Codes of GADocImp::GetEncryptionMethod.
enum class GAEncryptionMethod : int32_t {
    None = 1,
    // A security handler other than the standard one.
    OtherHandler = 2,
    Other = 4,
    RC4With40Bits = 8,
    RC4 = 16,
    CryptFilters = 32,
    CryptFiltersWithAES = 64,
};

// Bits of GADoc::GetPermissions.
enum GAPermission : int32_t {
    GAPermissionPrint = 0x01,
    GAPermissionPrintHighQuality = 0x02,
    GAPermissionChange = 0x04,
    GAPermissionAnnotate = 0x08,
    GAPermissionFillForms = 0x10,
    GAPermissionAssemble = 0x20,
    GAPermissionAccessibility = 0x40,
    GAPermissionCopy = 0x80,
    // Not encrypted, or opened with the owner password.
    GAPermissionOwner = 0x100,
};

// A document behind the GADoc handles.
class GADocImp {
  public:
    GADocImp() : undoManager_(*this) {}
    virtual ~GADocImp() = default;
    GADocImp(const GADocImp&) = delete;
    GADocImp& operator=(const GADocImp&) = delete;

    // Count openers: the first reads the file, the last to close releases it.
    virtual void Load() = 0;
    virtual void Close() = 0;
    // Drops the undo history and everything loaded from the file.
    virtual void Reset() = 0;
    // Afterwards the document is that of the new file, and values taken from it before belong to none. When it fails,
    // the old file and the document are as they were. GASimpleException 1000111 and 1000112 refuse a target.
    virtual void Save(const GADocSaveParams& params) = 0;
    // Whether it may be changed; it can be saved all the same.
    virtual bool IsWritable() const = 0;

    virtual const GPathName& GetPathName() const = 0;
    // Null when nothing is loaded.
    virtual GAPDFFile* GetFile() const = 0;
    virtual GAObjectFactory* GetObjectFactory() const = 0;
    // Another document, as the file has it, which reads it through the same open file and goes with its last handle.
    // Both know an object by the same number. Throws when there is no file, or only a part of it is left.
    virtual GADoc OpenAsSaved() const = 0;
    GAUndoManager& GetUndoManager() { return undoManager_; }

    // The version in the file's header; false when it has none.
    virtual bool GetHeaderVersion(int32_t& major, int32_t& minor) = 0;
    // The higher of the header's and the catalog's version.
    virtual void GetVersion(int32_t& major, int32_t& minor) = 0;
    virtual void SetVersion(int32_t major, int32_t minor) = 0;
    // Once the document is saved: versions below 1.4 stand in the file's header alone.
    virtual void WriteHeaderVersion() = 0;

    virtual GADict GetCatalog() = 0;
    // The null object when the document has none.
    virtual GAObject GetInfo() = 0;
    virtual bool HasInfo() = 0;
    virtual GADict GetOrCreateInfo() = 0;
    virtual GAObject GetObject(int32_t number) = 0;
    // Both empty when the trailer has no ID.
    virtual void GetID(GBuffer& first, GBuffer& second) = 0;
    virtual void SetID(const GBuffer& first, const GBuffer& second) = 0;

    virtual bool IsModified() const = 0;
    virtual void SetModified(bool modified) = 0;
    // Nested: the first push remembers the modified flag, the last pop restores it.
    virtual void PushModifiedState() = 0;
    virtual void PopModifiedState() = 0;

    virtual const GFileType* GetPathAttributes() const = 0;
    virtual bool SetPathAttributes(const GFileType& type) = 0;
    // Whether the cross-reference was rebuilt by scanning the file.
    virtual bool WasRepaired() const = 0;
    // Whether the system has refused to read a part of the file since it was opened.
    virtual bool HasReadFailed() const = 0;
    virtual bool IsLinearized() = 0;

    virtual bool HasEncrypt() = 0;
    virtual GAEncryptionMethod GetEncryptionMethod() = 0;
    virtual void GetSecurityHandlerName(GBuffer& name) = 0;
    virtual int32_t GetPermissions() = 0;
    // Throws GAExLowLevel 1000123 for a wrong password and keeps decrypting with the old one.
    virtual bool Authenticate(const GBuffer& password) = 0;
    // In place, with the key of the object that holds the string. Without encryption nothing happens.
    virtual void EncryptString(GBuffer& bytes, int32_t number, int32_t generation) = 0;
    virtual bool DecryptString(GBuffer& bytes, int32_t number, int32_t generation) = 0;

    virtual int64_t GetObjectOffset(int32_t number, int32_t generation) = 0;
    // The offsets at which the file's revisions end, ascending.
    virtual void GetRevisions(GArray<int64_t>& ends) = 0;
    virtual int64_t GetObjectOffsetInRevision(int32_t number, int32_t generation, int32_t revision) = 0;

    // How the next save encrypts, and that one alone; what its parameters say comes first. Null stands for what wasn't
    // set.
    void SetUserPassword(const GBuffer& password) { nextSecurity_.userPassword = password; }
    void SetOwnerPassword(const GBuffer& password) { nextSecurity_.ownerPassword = password; }
    void SetSecuritySettings(const GADocSecuritySettings& settings) { nextSecurity_.settings = settings; }
    void SetSaveWithoutEncryption(bool plain) { nextSecurity_.withoutEncryption = plain; }
    const GBuffer* GetUserPassword() const { return GetIfSet(nextSecurity_.userPassword); }
    const GBuffer* GetOwnerPassword() const { return GetIfSet(nextSecurity_.ownerPassword); }
    const GADocSecuritySettings* GetSecuritySettings() const { return GetIfSet(nextSecurity_.settings); }
    bool GetSaveWithoutEncryption() const { return nextSecurity_.withoutEncryption; }

    // A number that the document keeps for its users.
    virtual int32_t GetTag() const = 0;
    virtual void SetTag(int32_t tag) = 0;

    // The document as a PDF value; lent.
    virtual GAObjectImp* AsObject() = 0;

  protected:
    const GASaveSecurity& GetNextSecurity() const { return nextSecurity_; }
    void ForgetNextSecurity() { nextSecurity_ = GASaveSecurity(); }

  private:
    template <class T>
    static const T* GetIfSet(const std::optional<T>& value) {
        return value ? &*value : nullptr;
    }

    GAUndoManager undoManager_;
    GASaveSecurity nextSecurity_;
};
