#include "pdf/file/saving/GASaveGathering.h"

#include <algorithm>

#include "foundation/GLimits.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/bodies/GAArrayNativeImp.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GAProcessingStrategy.h"
#include "pdf/objects/walks/GAVGatherObjects.h"
#include "pdf/objects/walks/GAVisitor.h"

namespace {

bool IsSpecial(const GAObject& object) {
    static const GNameKey kNums("Nums"), kByteRange("ByteRange"), kType("Type");
    if (object.GetType() != GAType::Dict) return false;
    const GADict dict = object.ToDict();
    // A signature is written into the finished file, where its dictionary must stand as plain text.
    if (dict.Has(kNums) || dict.Has(kByteRange)) return true;
    const GAObject type = dict.Get(kType);
    if (type.GetType() != GAType::Name) return false;
    const GAName name = type.ToName();
    return name.EqualsText("Catalog") || name.EqualsText("Pages") || name.EqualsText("Page");
}

class GAVGatherSaveInfo : public GAVisitor {
  public:
    GAVGatherSaveInfo(const GANativeObjectFactory& factory, GAProcessingStrategy& strategy,
                      GAObjectCompression compression, GASaveTable& table, GAObjectHashes* hashes)
        : factory_(factory), strategy_(strategy), compression_(compression), table_(table), hashes_(hashes) {}

    void Enter(GNameKey key, const GAObject& value) {
        static const GNameKey kRoot("Root");
        if (strategy_.IsVisited(value)) return;
        isUnderRoot_ = key == kRoot;
        levels_ = {{key, 1}};
        value.Accept(*this, strategy_);
    }
    void KeepAlone(const GAObjectID& id) {
        if (GASaveRecord* const record = table_.Find(id)) record->isCompressed = false;
    }
    void KeepLengthsAlone() {
        for (const GAObjectID& id : lengths_) KeepAlone(id);
    }

    void VisitObject(const GAObject& object) override {
        static const GNameKey kFields("Fields"), kAnnots("Annots");
        if (!object.IsIndirect()) return;
        GAObjectNativeImp& imp = *object.GetImp()->AsNative();
        GASaveRecord& record = table_.Add(imp.GetID());
        record.isProtected = levels_.back().key == kFields || levels_.back().key == kAnnots;
        record.isCompressed = ShouldCompress(object, imp.GetID());
        if (hashes_) imp.HashUpdate((*hashes_)[imp.GetID()]);
    }
    void VisitStream(const GAStream& stream) override {
        static const GNameKey kLength("Length"), kFile("F");
        VisitObject(stream);
        levels_.emplace_back();
        // Its data may be out of reach.
        if (hashes_ && stream.GetDict().Has(kFile)) hashes_->Remove(stream.GetID());
        const GAObjectID length = stream.GetDict().GetReferenceID(kLength);
        if (!length.IsDirect()) lengths_.push_back(length);
    }
    void VisitStreamEnd(const GAStream&) override { levels_.pop_back(); }
    void VisitArray(const GAArray& array) override {
        static const GNameKey kKids("Kids");
        if (levels_.back().key == kKids && !array.IsInline()) {
            for (const GAObjectID& id : static_cast<GAArrayNativeImp*>(array.GetImp()->AsArray())->GetMissingObjects())
                table_.KeepReferencesTo(id);
        }
        Descend(array);
    }
    void VisitArrayEnd(const GAArray&) override { levels_.pop_back(); }
    void VisitDict(const GADict& dict) override { Descend(dict); }
    void VisitKey(GNameKey key) override { levels_.back().key = key; }
    void VisitDictEnd(const GADict&) override { levels_.pop_back(); }

  private:
    struct Level {
        // Under which the present value stands.
        GNameKey key;
        // Containers in one another, within one indirect object or the trailer.
        int32_t depth = 0;
    };

    void Descend(const GAObject& container) {
        const int32_t depth = container.IsIndirect() ? 1 : levels_.back().depth + 1;
        // The parser would refuse the whole object.
        if (depth > kMaxNestedObjects) throw GASimpleException(kGAErrorParser);
        VisitObject(container);
        levels_.push_back({GNameKey(), depth});
    }

    bool ShouldCompress(const GAObject& object, const GAObjectID& id) const {
        const bool isWanted = compression_ == GAObjectCompression::All    ? isUnderRoot_
                              : compression_ == GAObjectCompression::Keep ? factory_.TestObjectFlag4(id)
                                                                          : false;
        return isWanted && object.GetType() != GAType::Stream && !IsSpecial(object);
    }

    const GANativeObjectFactory& factory_;
    GAProcessingStrategy& strategy_;
    const GAObjectCompression compression_;
    GASaveTable& table_;
    GAObjectHashes* const hashes_;
    bool isUnderRoot_ = false;
    std::vector<Level> levels_;
    std::vector<GAObjectID> lengths_;
};

}  // namespace

GAObject GAGetTrailerEntry(const GATrailerEntries& trailer, GNameKey key) {
    const auto found = std::ranges::find(trailer, key, &GATrailerEntries::value_type::first);
    return found == trailer.end() ? GANull() : found->second;
}

void GAGatherObjects(GANativeObjectFactory& factory, const GATrailerEntries& trailer, GAProcessingStrategy& strategy,
                     GAObjectCompression compression, GASaveTable& table, GAObjectHashes* hashes) {
    static const GNameKey kRoot("Root"), kInfo("Info"), kEncrypt("Encrypt");
    GAVGatherSaveInfo gather(factory, strategy, compression, table, hashes);
    for (const bool isRoot : {true, false}) {
        for (const auto& [key, value] : trailer) {
            if ((key == kRoot) == isRoot) gather.Enter(key, value);
        }
    }
    gather.KeepLengthsAlone();
    for (const auto& [key, value] : trailer) {
        if (value.IsIndirect()) gather.KeepAlone(value.GetID());
        if (key != kInfo && key != kEncrypt) continue;
        for (const GAObjectID& id : GAGetReachableObjects(value)) gather.KeepAlone(id);
    }
}
