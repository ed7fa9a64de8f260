#pragma once

#include <unordered_map>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "foundation/signals/GSignal.h"
#include "model/document/resources/GOResource.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/values/GADict.h"
#include "pdf/objects/walks/GACloneStrategy.h"

class GrReportDatabase;

// A database's own document, and the copies between it and others.
//
// A save or a close takes all objects of a document away. So whatever a database wants to last is copied into its own
// document, which is never saved and is closed with the database, and other documents get copies of that. Which copy
// stands for which object is remembered until the source or the target saves, closes or undoes.
class GrCopies : GReceiver<GADoc> {
  public:
    explicit GrCopies(GrReportDatabase& database);
    ~GrCopies() override;

    // Made on first use.
    const GADoc& GetDocument();
    GADeepCloneStrategy& GetCloneStrategy(const GADoc& target);

    // The object as one that target can store. What is indirect is copied once for each target.
    GAObject CopyInto(const GADoc& target, const GAObject& object);
    // After a change of something that may have been copied: the next copies are new ones.
    void ForgetClones() { targets_.clear(); }

    // An indirect dictionary of the own document with these entries.
    GADict Keep(const GADict& dict);
    // A colour space or external object that lasts; the same one for all that are equivalent.
    GSharedObject<GOResource> Keep(GOResource& resource);

  private:
    template <class T>
    using ByObject = std::unordered_map<GAObject, T, GAObjectIdentityHash>;
    struct Target {
        GADeepCloneStrategy strategy;
        GArray<GADoc> sources;
    };

    void OnMessage(int32_t id, const GADoc& doc) override;
    template <class Work>
    void Copy(const GADoc& source, const GADoc& target, Work&& work);
    GSharedObject<GOResource> FindOrCopy(GOResource& resource);

    GrReportDatabase& database_;
    GADoc document_;
    ByObject<Target> targets_;                               // by document
    ByObject<ByObject<GSharedObject<GOResource>>> keptFor_;  // by document, then by object
    std::unordered_multimap<int32_t, GSharedObject<GOResource>> keptByHash_;
};
