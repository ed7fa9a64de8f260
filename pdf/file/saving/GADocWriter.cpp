#include "pdf/file/saving/GADocWriter.h"

#include <algorithm>
#include <iterator>

#include "foundation/signals/GProgress.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "pdf/file/GADocNativeImp.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/file/saving/GALinearizedWriter.h"
#include "pdf/file/saving/GAMergeEquivalent.h"
#include "pdf/objects/values/GAIndirectEntry.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"
#include "pdf/objects/walks/GACloneStrategy.h"

// The order of a file: object streams, all other objects with the document's metadata last, where programs that know no
// PDF look for them, and the cross-reference. A classic table can't name members of object streams, nor offsets of more
// than ten digits.

namespace {

GADict MakeIndirect(const GADict& direct) {
    const GADict object(direct.GetDoc(), GAStorage::Indirect);
    GAShallowCloneStrategy().CloneContents(direct, object, direct.GetDoc());
    return object;
}

}  // namespace

// Objects in the making of an object stream: a table of numbers and offsets, then the objects, each behind a separator.
class GADocWriter::ObjectStream {
  public:
    static constexpr int32_t kMostMembers = 100;
    static constexpr int32_t kMostBytes = 1048576;

    bool IsEmpty() const { return count_ == 0; }
    bool IsFull() const {
        return count_ == kMostMembers || int64_t{table_.GetLength()} + bodies_.GetLength() > kMostBytes;
    }
    // Answers the index of the object.
    int32_t Add(GAObjectNativeImp& object, GASaveTable& numbers) {
        const GAObjectID id = GASaveTable::GetNewID(&numbers, object.GetID());
        table_ += GBuffer(id.GetNumber()) + " " + GBuffer(bodies_.GetLength()) + " ";
        GMemoryOutStream out(bodies_);
        object.WriteTo(out, &numbers, nullptr);
        return count_++;
    }
    void Write(GACountingOutStream& out, uint32_t number, GAObjectWriter& writer) const {
        const GBuffer entries =
            GBuffer(" /Type /ObjStm /N ") + GBuffer(count_) + " /First " + GBuffer(table_.GetLength() + 1);
        writer.WriteNewStream(out, number, entries, table_ + bodies_);
    }

  private:
    GBuffer table_;
    GBuffer bodies_;
    int32_t count_ = 0;
};

GADocWriter::GADocWriter(GADocNativeImp& doc, const GADocSaveParams& params, std::optional<int64_t> previous)
    : doc_(doc),
      factory_(doc.GetNativeFactory()),
      params_(params),
      encryption_(factory_, params.security),
      table_(previous ? &doc.GetXRef() : nullptr),
      objects_(factory_, table_, encryption_),
      xref_(table_, previous ? &doc.GetXRef() : nullptr, previous.value_or(0)) {
    factory_.GetLoader().ForgetFailures();
    ReadTrailer();
}

// All entries but those that speak of the old file's cross-reference, which may be a stream.
void GADocWriter::ReadTrailer() {
    static const GNameKey kEncrypt("Encrypt");
    static const GNameKey kOfOldFile[] = {
        GNameKey("Size"),  GNameKey("Prev"),        GNameKey("XRefStm"),      GNameKey("Type"), GNameKey("W"),
        GNameKey("Index"), GNameKey("Filter"),      GNameKey("Length"),       GNameKey("F"),    GNameKey("FFilter"),
        GNameKey("DL"),    GNameKey("DecodeParms"), GNameKey("FDecodeParms"), kEncrypt};
    // Makes sure that there is one.
    factory_.GetCatalog();
    const GADict trailer = factory_.GetTrailer();
    GADictIterator entries(trailer);
    for (GNameKey key; entries.NextKey(key);) {
        if (std::ranges::find(kOfOldFile, key) != std::end(kOfOldFile)) continue;
        if (const GAObject value = trailer.Get(key); !value.IsNull()) trailer_.emplace_back(key, value);
    }
    if (!encryption_.GetEncryptDict().IsNull()) trailer_.emplace_back(kEncrypt, encryption_.GetEncryptDict());
}

void GADocWriter::SaveDocument(GOutStream& target, int64_t position, GAProcessingStrategy& strategy) {
    GACountingOutStream out(target, position);
    GAObjectHashes hashes;
    const bool merges = params_.flags & GADocSaveParams::kMergeEquivalent;
    const bool linearizes = (params_.flags & GADocSaveParams::kLinearize) && !table_.IsIncremental();
    const std::vector<GAObjectID> pages = linearizes ? PrepareToLinearize() : std::vector<GAObjectID>();
    {
        const GProgressStep step(0.2);
        const GAObjectCompression compression = pages.empty() ? params_.compression : GAObjectCompression::None;
        GAGatherObjects(factory_, trailer_, strategy, compression, table_, merges ? &hashes : nullptr);
    }
    // In a linearised file each page has a place of its own.
    for (const GAObjectID& page : pages) table_.Find(page)->isProtected = true;
    if (table_.IsIncremental()) {
        MarkForIncrementalSave();
    } else {
        factory_.GetLoader().CheckNothingIsLost();
        WriteHeader(out);
    }
    if (merges) {
        const GProgressStep step(0.4);
        for (const GAObjectID& id : encryption_.GetClearObjects()) hashes.Remove(id);
        GAMergeEquivalentObjects(factory_, table_, hashes);
    }
    const GProgressStep step(merges ? 0.4 : 0.8);
    if (!pages.empty()) return GALinearizedWriter(factory_, table_, objects_, trailer_, pages).Write(out);
    table_.AssignObjectNumbers();
    const bool hasObjectStreams = WriteObjectStreams(out);
    WriteObjects(out);
    xref_.AddRecords();
    const int64_t offset = out.GetPosition();
    const bool wantsTable = !table_.IsIncremental() || doc_.GetXRef().HasXRefTable();
    if (wantsTable && !hasObjectStreams && offset <= GAXRefWriter::kLargestTableOffset) {
        xref_.AddFreeEntries();
        xref_.WriteXRefTable(out, offset, trailer_);
    } else {
        xref_.WriteXRefStream(out, offset, trailer_);
    }
}

std::vector<GAObjectID> GADocWriter::PrepareToLinearize() {
    static const GNameKey kRoot("Root"), kPages("Pages"), kOutlines("Outlines");
    const GADict catalog = factory_.GetCatalog();
    if (catalog.IsDirect() && !doc_.IsWritable()) return {};
    GAMakeStreamLengthsDirect(trailer_);
    // That has met every object. What follows copies values, and a copy no longer refers to what can't be read.
    factory_.GetLoader().CheckNothingIsLost();
    if (doc_.IsWritable()) GAMakeEntryIndirect(catalog, kPages);
    const std::vector<GAObjectID> pages = GAFlattenPageTree(catalog);
    if (pages.empty()) return {};
    // Hints point at the outlines, and the catalog must be the first object. The document keeps the catalog that it
    // has, in case the save fails.
    const GADict outlines = GAAsDict(catalog.Get(kOutlines));
    if (outlines.IsSet() && outlines.IsDirect() && doc_.IsWritable()) catalog.Put(kOutlines, MakeIndirect(outlines));
    if (catalog.IsDirect())
        std::ranges::find(trailer_, kRoot, &GATrailerEntries::value_type::first)->second = MakeIndirect(catalog);
    return pages;
}

void GADocWriter::MarkForIncrementalSave() {
    for (auto& [id, record] : table_.GetRecords()) {
        record.keepsNumber = doc_.GetXRef().IsListedInUse(id);
        record.isProtected |= record.keepsNumber;
        record.isSkipped = record.keepsNumber && !factory_.IsChanged(id) && !encryption_.ChangesFor(id);
    }
    for (const GAObjectID& id : factory_.GetLoader().GetDeadReferences()) table_.ReserveNumber(id.GetNumber());
}

// Bytes above 127 in the second line tell programs that the file isn't text.
void GADocWriter::WriteHeader(GOutStream& out) {
    int32_t major, minor;
    doc_.GetVersion(major, minor);
    GBuffer header = GBuffer("%PDF-") + GBuffer(major) + "." + GBuffer(minor) + "\r%";
    for (int32_t byte = 0x80; byte <= 0xFC; byte += 4) header.AppendByte(static_cast<uint8_t>(byte));
    out.Write(header + "\r");
}

bool GADocWriter::WriteObjectStreams(GACountingOutStream& out) {
    bool hasAny = false;
    ObjectStream stream;
    uint32_t number = 0;
    const auto finish = [&] {
        out.Write("\r");
        xref_.AddInUse({number, 0}, out.GetPosition());
        stream.Write(out, number, objects_);
        stream = ObjectStream();
    };
    for (auto& [id, record] : table_.GetRecords()) {
        if (record.isSkipped || !record.isCompressed || record.newID.generation != 0) continue;
        hasAny = true;
        if (stream.IsEmpty()) {
            GAObjectID streamID = table_.NextFreeObjectNumber();
            while (streamID.generation != 0) streamID = table_.NextFreeObjectNumber();
            number = streamID.GetNumber();
        }
        record.objectStream = number;
        record.place = stream.Add(*objects_.LoadObject(id).GetImp()->AsNative(), table_);
        if (stream.IsFull()) finish();
    }
    if (!stream.IsEmpty()) finish();
    return hasAny;
}

void GADocWriter::WriteObjects(GACountingOutStream& out) {
    static const GNameKey kMetadata("Metadata");
    const GAObjectID metadata = factory_.GetCatalog().GetReferenceID(kMetadata);
    for (auto& [id, record] : table_.GetRecords()) {
        if (!record.isSkipped && record.objectStream == 0 && !(id == metadata)) objects_.WriteObject(out, id);
    }
    GASaveRecord* const last = table_.Find(metadata);
    if (last && !last->isSkipped && last->objectStream == 0) objects_.WriteObject(out, metadata);
    out.Write("\r");
}
