#include "pdf/file/saving/GAMergeEquivalent.h"

#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"

// Each object has a hash of its own content. That of the whole graph below it comes from the ends up: an object whose
// references are all accounted for is put into those that refer to it. Objects in a cycle are never accounted for, and
// stay apart. Objects with the same hash are then compared in full.

const GANativeOptiMergeStrategy& GANativeOptiMergeStrategy::GetDefault() {
    static const GANativeOptiMergeStrategy strategy = [] {
        GANativeOptiMergeStrategy made;
        for (const char* const type : {"Page", "Pages", "Annot", "OCG"})
            made.AddExclusion(GNameKey("Type"), GNameKey(type));
        for (const char* const subtype :
             {"Text",      "Link",     "FreeText",  "Line",        "Square",  "Circle",     "Highlight",
              "Underline", "Squiggly", "StrikeOut", "Stamp",       "Ink",     "Popup",      "FileAttachment",
              "Sound",     "Movie",    "Widget",    "PrinterMark", "TrapNet", "Polygon",    "PolyLine",
              "Caret",     "Screen",   "Watermark", "3D",          "Redact",  "Projection", "RichMedia"})
            made.AddExclusion(GNameKey("Subtype"), GNameKey(subtype));
        return made;
    }();
    return strategy;
}

bool GANativeOptiMergeStrategy::CanMerge(const GAObject& object) const {
    if (object.GetType() != GAType::Dict) return true;
    const GADict dict = object.ToDict();
    for (const auto& [key, name] : exclusions_) {
        const GAObject value = dict.Get(key);
        if (value.GetType() == GAType::Name && value.ToName().GetKey() == name) return false;
    }
    return true;
}

namespace {

class Merger {
  public:
    Merger(GANativeObjectFactory& factory, GASaveTable& table, GAObjectHashes& hashes)
        : factory_(factory), table_(table), hashes_(hashes) {}

    void CompleteHashes() {
        GHashMap<GAObjectID, std::vector<GAObjectID>> users;
        std::vector<GAObjectID> complete;
        for (const auto& [id, content] : hashes_) {
            for (const GAObjectID& reference : content.references) users[reference].push_back(id);
            if (content.references.empty()) complete.push_back(id);
        }
        GHashMap<GAObjectID, size_t> counted;
        while (!complete.empty()) {
            const GAObjectID id = complete.back();
            complete.pop_back();
            const std::vector<GAObjectID>* const found = users.Find(id);
            if (!found) continue;
            for (const GAObjectID& user : *found) {
                GAHashAccumulator& content = *hashes_.Find(user);
                content.hash ^= hashes_.Find(id)->hash;
                if (++counted[user] < content.references.size()) continue;
                content.references.clear();
                complete.push_back(user);
            }
        }
    }

    // Those that must stay come first, so that others can be merged into them.
    void MergeRecords() {
        for (const bool isProtected : {true, false}) {
            for (auto& [id, record] : table_.GetRecords()) {
                if (record.isProtected == isProtected) Merge(id, record);
            }
        }
    }

  private:
    void Merge(const GAObjectID& id, GASaveRecord& record) {
        const GAHashAccumulator* const content = hashes_.Find(id);
        if (!content || !content->references.empty()) return;
        const GAObject object = factory_.LoadObject(id);
        if (!GANativeOptiMergeStrategy::GetDefault().CanMerge(object)) return;
        std::vector<GAObjectID>& candidates = byHash_[content->hash];
        for (size_t i = record.isProtected ? 0 : candidates.size(); i-- > 0;) {
            GADeepEquivalenceStrategy strategy;
            strategy.SetCompareStorage(true);
            if (!object.GetImp()->IsEquivalent(factory_.LoadObject(candidates[i]), strategy)) continue;
            record.mergedInto = candidates[i];
            record.isSkipped = true;
            return;
        }
        candidates.push_back(id);
    }

    GANativeObjectFactory& factory_;
    GASaveTable& table_;
    GAObjectHashes& hashes_;
    GHashMap<uint32_t, std::vector<GAObjectID>> byHash_;
};

}  // namespace

void GAMergeEquivalentObjects(GANativeObjectFactory& factory, GASaveTable& table, GAObjectHashes& hashes) {
    Merger merger(factory, table, hashes);
    merger.CompleteHashes();
    merger.MergeRecords();
}
