#include "report/store/GrCopies.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "foundation/messages/GException.h"
#include "model/content/forms/GOXObjectResource.h"
#include "model/document/GOObjectFactory.h"
#include "pdf/objects/document/GADocMessages.h"
#include "pdf/objects/values/GAStream.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "pdf/objects/walks/GAHashingStrategy.h"
#include "report/store/GrReadStep.h"
#include "report/store/GrReportDatabase.h"

namespace {

// The data tell. The entry of an encrypted stream counts other bytes than that of its copy.
class SameButForLength : public GADeepEquivalenceStrategy {
  public:
    bool ShouldCompareEntry(GNameKey key, const GAObject&) override { return key != length_; }

  private:
    const GNameKey length_{"Length"};
};

}  // namespace

GrCopies::GrCopies(GrReportDatabase& database) : database_(database) {
    for (int32_t id : {GASignalReleaseCaches, GASignalDidUndo, GASignalDidRedo}) Subscribe(id);
}

// Closing tells other documents to take over the stream data that they still read from here.
GrCopies::~GrCopies() {
    Unsubscribe(GASignalReleaseCaches);
    targets_.clear();
    keptFor_.clear();
    keptByHash_.clear();
    if (!document_.IsSet()) return;
    try {
        if (GOObjectFactory* factory = GOObjectFactory::Get()) factory->ReleaseDocumentObjects(document_);
        document_.Close();
    } catch (const GException&) {
    }
}

void GrCopies::OnMessage(int32_t, const GADoc& doc) {
    std::erase_if(targets_, [&](const auto& entry) {
        return entry.first == doc.GetObject() || entry.second.sources.Contains(doc);
    });
    keptFor_.erase(doc.GetObject());
    database_.GetConfigurationPool().ForgetStoredObjects(doc);
}

const GADoc& GrCopies::GetDocument() {
    if (!document_.IsSet()) document_.LoadOrCreate();
    return document_;
}

GADeepCloneStrategy& GrCopies::GetCloneStrategy(const GADoc& target) {
    return targets_[target.GetObject()].strategy;
}

// After a failure the strategy knows of clones that are half filled.
template <class Work>
void GrCopies::Copy(const GADoc& source, const GADoc& target, Work&& work) {
    Target& known = targets_[target.GetObject()];
    known.sources.AppendIfAbsent(source);
    try {
        work(known.strategy);
    } catch (...) {
        targets_.erase(target.GetObject());
        throw;
    }
}

GAObject GrCopies::CopyInto(const GADoc& target, const GAObject& object) {
    GAObject copy = object;
    if (!object.IsNull() && !object.IsInline() && object.GetDoc() != target) {
        Copy(object.GetDoc(), target, [&](GACloneStrategy& strategy) { copy.Clone(strategy, target); });
    }
    copy.CopyToDoc(target, false);
    return copy;
}

GADict GrCopies::Keep(const GADict& dict) {
    const GADoc& own = GetDocument();
    if (dict.IsIndirect()) return CopyInto(own, dict).ToDict();
    const GADict kept(own, GAStorage::Indirect);
    GADictIterator entries(dict);
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) kept.Put(key, CopyInto(own, value));
    return kept;
}

GSharedObject<GOResource> GrCopies::Keep(GOResource& resource) {
    const GAObject& object = resource.GetPDFObject();
    if (object.IsInline()) return FindOrCopy(resource);
    GSharedObject<GOResource>& kept = keptFor_[object.GetDoc().GetObject()][object];
    if (!kept) kept = FindOrCopy(resource);
    return kept;
}

GSharedObject<GOResource> GrCopies::FindOrCopy(GOResource& resource) {
    constexpr int32_t kHashedDepth = 4;
    const GAObject object = resource.GetPDFObject();
    const int32_t hash = GACachingHashingStrategy(kHashedDepth).Hash(object);
    for (auto [known, end] = keptByHash_.equal_range(hash); known != end; ++known) {
        SameButForLength strategy;
        if (known->second->GetPDFObject().GetImp()->IsEquivalent(object, strategy)) return known->second;
        GrReadStep::SpendCollision();
    }
    const GAObject copy = CopyInto(GetDocument(), object);
    GOObjectFactory& factory = *GOObjectFactory::Get();
    const GSharedObject<GOResource> kept = resource.IsKindOf(GOType::ColorSpaceResource)
                                               ? factory.GetColorSpace(copy, true)
                                               : resource.CreateFromPDFObject(copy);
    if (kept) keptByHash_.emplace(hash, kept);
    return kept;
}
