#include "pdf/file/saving/GAMergeEquivalent.h"

#include "foundation/streams/GInStream.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAEquivalenceStrategy.h"
#include "platform/files/GCopyStream.h"

// Each object has a hash of its own content. That of the whole graph below it comes from the ends up: an object whose
// references are all accounted for is put into those that refer to it. Objects in a cycle are never accounted for, and
// stay apart. Objects with the same hash are then compared in full.

namespace {

// Made when a save first merges.
std::unique_ptr<GANativeOptiMergeStrategy>& GetInstalled() {
    static std::unique_ptr<GANativeOptiMergeStrategy> strategy;
    return strategy;
}

}  // namespace

GANativeOptiMergeStrategy::GANativeOptiMergeStrategy() {
    const auto exclude = [this](const char* key, const char* name) {
        exclusions_.emplace_back(GNameKey(key), GAName(GADoc::GetDefault(), GNameKey(name), GAStorage::Inline));
    };
    for (const char* const type : {"Page", "Pages", "Annot", "OCG"}) exclude("Type", type);
    for (const char* const subtype :
         {"Text",      "Link",     "FreeText",  "Line",        "Square",  "Circle",     "Highlight",
          "Underline", "Squiggly", "StrikeOut", "Stamp",       "Ink",     "Popup",      "FileAttachment",
          "Sound",     "Movie",    "Widget",    "PrinterMark", "TrapNet", "Polygon",    "PolyLine",
          "Caret",     "Screen",   "Watermark", "3D",          "Redact",  "Projection", "RichMedia"})
        exclude("Subtype", subtype);
}

GANativeOptiMergeStrategy& GANativeOptiMergeStrategy::GetDefault() {
    if (!GetInstalled()) SetDefault(std::make_unique<GANativeOptiMergeStrategy>());
    return *GetInstalled();
}

void GANativeOptiMergeStrategy::SetDefault(std::unique_ptr<GANativeOptiMergeStrategy> strategy) {
    GetInstalled() = std::move(strategy);
}

// A copy in memory outlives the saves of the value's document.
void GANativeOptiMergeStrategy::AddExclusion(GNameKey key, const GAObject& value) {
    GAObject copy = value;
    copy.CopyToDoc(GADoc::GetDefault(), true);
    exclusions_.emplace_back(key, copy);
}

bool GANativeOptiMergeStrategy::CanMerge(const GAObject& object) const {
    if (object.GetType() != GAType::Dict) return true;
    const GADict dict = object.ToDict();
    for (const auto& [key, excluded] : exclusions_) {
        if (dict.Has(key) && dict.Get(key).IsEquivalent(excluded)) return false;
    }
    return true;
}

namespace {

// Whether one object can stand for another without any change to the document's meaning.
class SameMeaning : public GADeepEquivalenceStrategy {
  public:
    SameMeaning() { SetCompareStorage(true); }

    bool IsEquivalentNumber(const GANumber& self, const GAObject& other) override {
        return GADeepEquivalenceStrategy::IsEquivalentNumber(self, other) &&
               self.GetReal() == other.ToNumber().GetReal();
    }
    // What leads to one layer doesn't lead to another of the same name.
    bool IsEquivalentDict(const GADict& self, const GAObject& other) override {
        if (self.IsIndirect() && self != other && !GANativeOptiMergeStrategy::GetDefault().CanMerge(self)) return false;
        return GADeepEquivalenceStrategy::IsEquivalentDict(self, other);
    }
    // Nothing is decoded: damaged data would fail the save, or look equal as far as it goes.
    bool IsEquivalentStream(const GAStream& self, const GAObject& other) override {
        if (self == other) return true;
        return other.GetType() == GAType::Stream &&
               GStreamsEqual(*self.GetStream(false), *other.ToStream().GetStream(false)) &&
               GADeepEquivalenceStrategy::IsEquivalentStream(self, other);
    }
};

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
            const bool canMerge = GANativeOptiMergeStrategy::GetDefault().CanMerge(factory_.LoadObject(id));
            const uint32_t hash = GAScrambleHash(canMerge ? hashes_.Find(id)->hash : id.Hash());
            for (const GAObjectID& user : *found) {
                GAHashAccumulator& content = *hashes_.Find(user);
                content.hash += hash;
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
            SameMeaning strategy;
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
