#pragma once

#include <memory>
#include <set>
#include <vector>

#include "foundation/containers/GHashMap.h"
#include "pdf/objects/bodies/GAObjectNativeImp.h"
#include "pdf/objects/values/GAObjectID.h"

class GADecryption;
class GADocNativeImp;
class GAObjectStream;
class GAXRef;
class GInStream;

// Reads objects of a file when they are asked for.
//
// Reading one object may need others: the length of a stream, the object stream that holds a member. A file can make
// these need one another, so an object that is being read already, or that too many others wait for, can't be read.
// What couldn't be read once isn't tried again: each try may cost a scan of the file or the decoding of a stream.
class GAObjectLoader {
  public:
    GAObjectLoader(GADocNativeImp& doc, GAXRef& xref, const GADecryption& decryption);
    ~GAObjectLoader();

    // The object with its identifier and document, decrypted; a direct one or one of another number where the file puts
    // that in its place; null when the file has no such object.
    GSharedObject<GAObjectNativeImp> Load(const GAObjectID& id);
    // Its number was given to a new object.
    void Forget(const GAObjectID& id) { missing_.Remove(id); }

    // Whether it was asked for in vain though the file should have it.
    bool IsUnreadable(const GAObjectID& id) const {
        const bool* const isUnreadable = missing_.Find(id);
        return isUnreadable && *isUnreadable;
    }
    // What was asked for in vain. A save forgets it first, so that it learns what its own walk has missed.
    void ForgetFailures();
    void NoteDeadReference(const GAObjectID& id) { dead_.insert(id); }
    // Their numbers must not be given to others in the same file.
    const std::set<GAObjectID>& GetDeadReferences() const { return dead_; }
    // Throws GASimpleException 1000110, with the object as its context, when the file seems to hold one of them.
    void CheckNothingIsLost() const;

  private:
    using Value = GSharedObject<GAObjectNativeImp>;
    struct DecodedStream {
        GAObjectID id;
        std::unique_ptr<GAObjectStream> stream;
    };

    bool IsListedWithoutPlace(const GAObjectID& id) const;
    Value Read(const GAObjectID& id);
    Value ReadAtOffset(const GAObjectID& id);
    // Null when the input doesn't hold the object.
    static Value Parse(GInStream& input, const GAObjectID& id, bool fromFile);
    Value ReadCompressed(const GAObjectID& id);
    GAObjectStream& GetObjectStream(const GAObjectID& id);

    GADocNativeImp& doc_;
    GAXRef& xref_;
    const GADecryption& decryption_;
    // Whether the object should be there and couldn't be parsed.
    GHashMap<GAObjectID, bool> missing_;
    std::set<GAObjectID> dead_;
    std::vector<GAObjectID> loading_;
    // The ones used last, newest first.
    std::vector<DecodedStream> streams_;
};
