#pragma once

#include <cstdint>
#include <vector>

#include "pdf/objects/values/GAObject.h"
#include "pdf/objects/values/GAObjectID.h"

class GADocNativeImp;
class GANativeIndirectReference;
class GANativeObjectFactory;
class GAObjectNativeImp;
class GASaveTable;
class GAStandardSecurityHandler;
class GOutStream;

// So that equal parts of a hash don't cancel one another.
inline uint32_t GAScrambleHash(uint32_t hash) {
    hash = (hash + 1) * 2654435761u;
    return hash ^ hash >> 15;
}

// What the merge of equal objects at a save knows of an object's content.
struct GAHashAccumulator {
    uint32_t hash = 0;
    // Met on the way; their own content isn't hashed.
    std::vector<GAObjectID> references;

    // A value of a container, with a hash of its key or index. Objects of one hash are compared with each other, so all
    // squares [0 0 n n] mustn't have the same.
    void Add(uint32_t place, GAObjectNativeImp& value);
};

// Leads values to their document until that is deleted or reads its file anew, as after a save. Handles to values don't
// keep a document alive, and may outlive it.
class GADocLink : public GRefCount {
  public:
    explicit GADocLink(GADocNativeImp& doc) : doc_(&doc) {}
    GADocNativeImp* GetDoc() const { return doc_; }
    void Cut() { doc_ = nullptr; }
    // Cut, or its document is closed.
    bool IsDead() const;

  private:
    GADocNativeImp* doc_;
};

// Base of all values that belong to a file.
//
// A container holds direct values themselves, and indirect ones as GANativeIndirectReference. A direct value knows the
// number of the indirect object that contains it: that object is marked when the value changes, and its key decrypts
// the value. A value fresh from the parser gets its identifier (SetIdWord), then its document (AttachToDoc), then is
// decrypted (Decrypt); containers pass each of these on to their direct contents.
//
// Where a document is needed and there is none, GAExLowLevelNative 1000102 is thrown.
class GAObjectNativeImp : public GAObjectImp {
  public:
    bool IsValid() const override;
    GAStorage GetStorage() const override { return id_.IsDirect() ? GAStorage::Direct : GAStorage::Indirect; }
    bool IsCompressed() const override;
    bool IsInXRefStream() const override;
    void SetCompressed(bool compressed) override;
    // 1000101 for a direct value.
    int32_t GetObjectNumber() const override;
    int32_t GetGeneration() const override;
    GADoc GetDoc() const override;
    int32_t GetUseCount() const override;
    GAObjectNativeImp* AsNative() override { return this; }
    virtual GANativeIndirectReference* AsReference() { return nullptr; }

    const GAObjectID& GetID() const { return id_; }
    // Null until the value is attached, and after its document has gone.
    GADocNativeImp* GetOwner() const { return owner_ ? owner_->GetDoc() : nullptr; }
    const GSharedObject<GADocLink>& GetOwnerLink() const { return owner_; }
    bool IsDead() const { return owner_ && owner_->IsDead(); }
    GANativeObjectFactory& GetObjectFactory() const;
    int64_t GetByteOffset() const;

    // What a container stores for this value: a new reference, or the value itself, which then belongs to the
    // container. 1000103 when it belongs to one already.
    virtual GAObject PrepareForContainer(const GAObjectID& container);
    virtual void ClearContainer();
    // Releases the contents, so that cycles end.
    virtual void DetachFromDoc() {}
    virtual void SetIdWord(const GAObjectID& id) { id_ = id; }
    // Takes the number and generation and keeps the flags.
    virtual void SetObjectNumber(const GAObjectID& id);
    virtual void AttachToDoc(const GSharedObject<GADocLink>& doc) { owner_ = doc; }
    virtual void Decrypt(const GAStandardSecurityHandler&) {}

    // Marks the indirect object that holds the value, and the document.
    virtual void MarkDirty();
    void ClearChanged() { id_.word &= ~GAObjectID::kChanged; }
    // Whether nobody outside holds the value or a direct one inside.
    virtual bool IsUnshared() const;

    virtual void HashUpdate(GAHashAccumulator& accumulator) = 0;
    // An indirect object with its header and end, any other as its value. Both tables may be null. The number of bytes.
    virtual int64_t WriteObject(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption);
    virtual int64_t WriteTo(GOutStream& out, GASaveTable* numbers, const GAStandardSecurityHandler* encryption) = 0;

  protected:
    // As the parser makes values: direct, in no container.
    GAObjectNativeImp() = default;
    explicit GAObjectNativeImp(const GAObjectID& id) : id_(id) {}

  private:
    GAObjectID id_;
    GSharedObject<GADocLink> owner_;
};
