#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "foundation/containers/GHashMap.h"
#include "pdf/file/reading/GADecryption.h"
#include "pdf/file/reading/GAObjectLoader.h"
#include "pdf/objects/document/GAObjectFactory.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAObjectID.h"

class GAStreamCopies;
class GAStreamNativeImp;

// The object factory of a document over a PDF file. It holds every object of the file that is in memory, loads objects
// when they are asked for, and forgets them again when there are too many.
//
// Loading and creation run a pass now and then that frees what nobody holds. So everything here hands out handles: a
// bare pointer to a loaded object is good until the next call only.
class GANativeObjectFactory : public GAObjectFactory {
  public:
    explicit GANativeObjectFactory(GADocNativeImp& doc);
    ~GANativeObjectFactory() override;

    GAArray NewArray(GAStorage storage) override;
    GABool NewBool(bool value, GAStorage storage) override;
    GADict NewDict(GAStorage storage) override;
    GAName NewName(GNameKey name, GAStorage storage) override;
    GANumber NewNumber(double value, GAStorage storage) override;
    GAString NewString(const GBuffer& bytes, GAStorage storage) override;
    GAString NewTextString(const GString& text, GAStorage storage) override;
    GAStream NewStream(const GADict& dict, GInStream& data, bool encoded, const GArray<GAFilter>& filters) override;
    // A stream whose data is read from the original until one of the two documents changes.
    GAStream CopyStream(GAStreamNativeImp& original, GACloneStrategy& strategy);

    // The object, or the null object when the file has none that can be read.
    GAObject LoadObject(const GAObjectID& id);
    GAObject ReloadObject(const GAObjectID& id) override;
    bool IsUnreadable(const GAObjectID& id) const override { return loader_.IsUnreadable(id); }
    // Number 0 counts as loaded.
    bool IsLoaded(const GAObjectID& id) const;
    // Whether the object differs from what the file holds.
    bool IsChanged(const GAObjectID& id) const;
    // Those that nobody holds and that can be read again as they are.
    void ReleaseLoadedObjects() override;
    GAObject FindEquivalentObject(const GAObject& object) override;

    // Called by whoever refers to an indirect object and by those who stop. Direct and unloaded ones are ignored.
    void AddObjectReference(const GAObjectID& id);
    void RemoveObjectReference(const GAObjectID& id);
    // -1 for objects that weren't created here.
    int32_t GetUseCount(const GAObjectNativeImp& object) const;

    // Whether the object lies in an object stream, and whether a cross-reference stream lists it.
    bool TestObjectFlag4(const GAObjectID& id) const;
    bool TestObjectFlag8(const GAObjectID& id) const;
    // Overrides both answers until the next save.
    void SetObjectFlag(const GAObjectID& id, bool compressed);

    uint16_t GetGeneration(uint32_t number) const;
    int64_t GetByteOffset(const GAObjectID& id) override;
    int64_t GetByteOffsetInRevision(const GAObjectID& id, int32_t revision);
    void GetRevisionEnds(GArray<int64_t>& ends) const;
    void GetRevisionXRefs(GArray<GAXRefOriginal*>& xrefs) override;

    // The first call sets up decryption with the document's password. An empty dictionary when the file has none.
    GADict GetTrailer();
    // In a writable document an absent catalog is made. GAExWrongObjectType when there is none.
    GADict GetCatalog();
    // The null object unless the file's first object is a linearisation dictionary.
    GAObject GetLinearizationDict();

    // Null when the document isn't encrypted.
    const GAStandardSecurityHandler* GetSecurityHandler() const { return decryption_.GetHandler(); }
    GADecryption& GetDecryption() { return decryption_; }
    // A wrong password throws GAExLowLevel 1000123 and leaves the old handler at work.
    void Authenticate(const GBuffer& password);

    // Knows what was asked for in vain.
    GAObjectLoader& GetLoader() { return loader_; }

  private:
    friend class GAStreamCopies;
    using Object = GSharedObject<GAObjectNativeImp>;
    class LowMemoryReceiver;
    class ReleaseReceiver;
    // Low memory is signalled from within an allocation, where no table may change.
    class Busy;

    // New direct ones belong to no container yet.
    static constexpr GAObjectID kNewDirect{GAObjectID::kDirect | GAObjectID::kNew | GAObjectID::kChanged, 0};

    template <class Imp, class... Value>
    Imp* Make(GAStorage storage, const Value&... value);
    GAObjectID ReserveObjectNumber();
    // Enters an object that was made with a reserved identifier.
    void Register(const Object& object);
    void Forget(const GAObjectID& id);

    void Housekeeping();
    void FreeMemory();
    void ReleasePending();
    void ReleasePending(const Object& object);
    void DropOrSwapOut();
    void SwapOut(const Object& object);

    GAXRefOriginal& GetRevisionXRef(int32_t index);

    GADocNativeImp& doc_;
    GAXRef& xref_;
    GADecryption decryption_;
    GAObjectLoader loader_;
    GADict trailer_;
    GHashMap<GAObjectID, Object> loaded_;
    // Of the indirect objects that were created here: how many containers refer to each.
    GHashMap<const GAObjectNativeImp*, int32_t> useCounts_;
    GHashMap<GAObjectID, bool> compressed_;
    std::vector<std::unique_ptr<GAXRefOriginal>> revisions_;
    std::unique_ptr<GAStreamCopies> copies_;
    std::unique_ptr<LowMemoryReceiver> lowMemory_;
    std::unique_ptr<ReleaseReceiver> release_;
    int32_t sinceLightPass_ = 0;
    int32_t sinceFullPass_ = 0;
    int32_t busy_ = 0;
};
