#pragma once

#include <cstdint>

#include "pdf/objects/values/GAObject.h"

template <class T>
class GArray;
class GADocImp;
class GAObjectFactory;
class GAPDFFile;
class GAUndoManager;
class GBuffer;
class GDateTime;
class GFileType;
class GPathName;
struct GADocSaveParams;

// A counted handle to a document: a PDF file that is open, or a new one. Documents live as long as a handle or a value
// of theirs does. Two handles are equal when they hold the same document. A handle that isn't set throws
// GAExLowLevelNative 1000102, and so does a closed document when it is asked for anything of its file.
class GADoc {
  public:
    GADoc() = default;
    // Opens a file with the empty password; GAExLowLevelNative 1000127 when there is none.
    explicit GADoc(const GPathName& path);
    explicit GADoc(GADocImp& imp);

    // An empty document that exists while the layer is started, for values that have no other.
    static GADoc GetDefault();
    static void AcquireDefault();
    static void ReleaseDefault();

    bool IsSet() const { return object_.IsSet(); }
    void Reset() { *this = GADoc(); }
    GADocImp* GetImp() const { return object_.IsSet() ? object_.GetImp()->AsDoc() : nullptr; }
    // The document as a PDF value.
    const GAObject& GetObject() const { return object_; }
    bool operator==(const GADoc& other) const { return object_ == other.object_; }

    // Counts one more opener; an empty handle gets a new document.
    void LoadOrCreate();
    void Close() const;
    // See GADocImp::Save. Writes the time into the document's information.
    void Save(const GADocSaveParams& params);

    const GPathName& GetPathName() const;
    const GFileType* GetPathAttributes() const;
    bool SetPathAttributes(const GFileType& type) const;
    // Null when nothing is loaded.
    GAPDFFile* GetFile() const;
    GAObjectFactory* GetObjectFactory() const;
    GAObjectFactory& RequireObjectFactory() const;
    GAUndoManager& GetUndoManager() const;

    // See GAPermission.
    int32_t GetPermissions() const;
    void GetVersion(int32_t& major, int32_t& minor) const;
    GADict GetCatalog() const;
    // The null object when the document has none.
    GAObject GetInfo() const;
    bool HasInfo() const;
    GADict GetOrCreateInfo() const;
    void GetID(GBuffer& first, GBuffer& second) const;

    // Nested: the first push remembers the modified flag, the last pop restores it.
    void PushModifiedState() const;
    void PopModifiedState() const;

    // False when the document has no such date. A date that can't be read leaves out as it was.
    bool ReadCreationDate(GDateTime& out) const;
    void SetCreationDate(const GDateTime& date) const;
    // The next save through this handle keeps the date instead of writing the current time.
    void SetModDate(const GDateTime& date);

    // The offsets at which the file's revisions end, ascending; empty when the cross-reference can't tell.
    void GetRevisions(GArray<int64_t>& ends) const;
    // 0 for direct objects.
    int64_t GetObjectOffset(const GAObject& object) const;

    void Flatten(GATokenStack& tokens) const;

  private:
    GADocImp& RequireImp() const;

    GAObject object_;
    bool keepModDate_ = false;
};
