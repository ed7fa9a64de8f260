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
#include "pdf/objects/bodies/GADictNativeImp.h"
#include "pdf/objects/values/GAValues.h"

// The order of a file: object streams, all other objects with the document's metadata last, where programs that know no
// PDF look for them, and the cross-reference. A classic table can't name members of object streams, nor offsets of more
// than ten digits.

namespace {

constexpr int64_t kLargestTableOffset = 9999999999;

}  // namespace

// Objects in the making of an object stream: a table of numbers and offsets, then the objects, each behind a separator.
class GADocWriter::ObjectStream {
  public:
    static constexpr int32_t kMostMembers = 100;
    static constexpr int32_t kMostBytes = 1048576;

    bool IsEmpty() const { return _count == 0; }
    bool IsFull() const {
        return _count == kMostMembers || int64_t{_table.GetLength()} + _bodies.GetLength() > kMostBytes;
    }
    // Answers the index of the object.
    int32_t Add(GAObjectNativeImp& object, GASaveTable& numbers) {
        const GAObjectID id = GASaveTable::GetNewID(&numbers, object.GetID());
        _table += GBuffer(id.GetNumber()) + " " + GBuffer(_bodies.GetLength()) + " ";
        GMemoryOutStream out(_bodies);
        object.WriteTo(out, &numbers, nullptr);
        return _count++;
    }
    void Write(GACountingOutStream& out, uint32_t number, GAObjectWriter& writer) const {
        const GBuffer entries =
            GBuffer(" /Type /ObjStm /N ") + GBuffer(_count) + " /First " + GBuffer(_table.GetLength() + 1);
        writer.WriteNewStream(out, number, entries, _table + _bodies);
    }

  private:
    GBuffer _table;
    GBuffer _bodies;
    int32_t _count = 0;
};

GADocWriter::GADocWriter(GADocNativeImp& doc, const GADocSaveParams& params, std::optional<int64_t> previous)
    : _doc(doc),
      _factory(doc.GetNativeFactory()),
      _params(params),
      _encryption(_factory, params.security),
      _table(previous ? &doc.GetXRef() : nullptr),
      _objects(_factory, _table, _encryption),
      _xref(_table, previous ? &doc.GetXRef() : nullptr, previous.value_or(0)) {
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
    _factory.GetCatalog();
    GADictIterator entries(_factory.GetTrailer());
    GNameKey key;
    for (GAObject value; entries.Next(key, value);) {
        if (!value.IsNull() && std::ranges::find(kOfOldFile, key) == std::end(kOfOldFile))
            _trailer.emplace_back(key, value);
    }
    if (!_encryption.GetEncryptDict().IsNull()) _trailer.emplace_back(kEncrypt, _encryption.GetEncryptDict());
}

void GADocWriter::SaveDocument(GOutStream& target, int64_t position) {
    GACountingOutStream out(target, position);
    GAObjectHashes hashes;
    const bool merges = _params.flags & GADocSaveParams::kMergeEquivalent;
    const bool linearizes = (_params.flags & GADocSaveParams::kLinearize) && !_table.IsIncremental();
    const std::vector<GAObjectID> pages =
        linearizes ? GAFlattenPageTree(_factory.GetCatalog()) : std::vector<GAObjectID>();
    if (!pages.empty()) GAMakeStreamLengthsDirect(_trailer);
    {
        const GProgressStep step(0.2);
        const GAObjectCompression compression = pages.empty() ? _params.compression : GAObjectCompression::None;
        GAGatherObjects(_factory, _trailer, compression, _table, merges ? &hashes : nullptr);
    }
    if (_table.IsIncremental()) {
        MarkForIncrementalSave();
    } else {
        WriteHeader(out);
    }
    if (merges) {
        const GProgressStep step(0.4);
        GAMergeEquivalentObjects(_factory, _table, hashes);
    }
    const GProgressStep step(merges ? 0.4 : 0.8);
    if (!pages.empty()) return GALinearizedWriter(_factory, _table, _objects, _trailer, pages).Write(out);
    _table.AssignObjectNumbers();
    const bool hasObjectStreams = WriteObjectStreams(out);
    WriteObjects(out);
    const int64_t offset = out.GetPosition();
    const bool wantsTable = !_table.IsIncremental() || _doc.GetXRef().HasXRefTable();
    if (wantsTable && !hasObjectStreams && offset <= kLargestTableOffset) {
        _xref.WriteXRefTable(out, offset, _trailer);
    } else {
        _xref.WriteXRefStream(out, offset, _trailer);
    }
}

void GADocWriter::MarkForIncrementalSave() {
    for (auto& [id, record] : _table.GetRecords()) {
        record.keepsNumber = _doc.GetXRef().IsListedInUse(id);
        record.isProtected |= record.keepsNumber;
        record.isSkipped = record.keepsNumber && !_factory.IsChanged(id);
    }
    for (const auto& [id, missing] : _factory.GetMissingObjects()) _table.ReserveNumber(id.GetNumber());
}

// Bytes above 127 in the second line tell programs that the file isn't text.
void GADocWriter::WriteHeader(GOutStream& out) {
    int32_t major, minor;
    _doc.GetVersion(major, minor);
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
        _xref.AddObjectStream(number, out.GetPosition());
        stream.Write(out, number, _objects);
        stream = ObjectStream();
    };
    for (auto& [id, record] : _table.GetRecords()) {
        if (record.isSkipped || !record.isCompressed || record.newID.generation != 0) continue;
        hasAny = true;
        if (stream.IsEmpty()) {
            GAObjectID streamID = _table.NextFreeObjectNumber();
            while (streamID.generation != 0) streamID = _table.NextFreeObjectNumber();
            number = streamID.GetNumber();
        }
        record.objectStream = number;
        record.place = stream.Add(*_objects.LoadObject(id).GetImp()->AsNative(), _table);
        if (stream.IsFull()) finish();
    }
    if (!stream.IsEmpty()) finish();
    return hasAny;
}

void GADocWriter::WriteObjects(GACountingOutStream& out) {
    static const GNameKey kMetadata("Metadata");
    const GAObjectID metadata =
        static_cast<GADictNativeImp*>(_factory.GetCatalog().GetImp()->AsDict())->GetReferenceID(kMetadata);
    for (auto& [id, record] : _table.GetRecords()) {
        if (!record.isSkipped && record.objectStream == 0 && !(id == metadata)) _objects.WriteObject(out, id);
    }
    GASaveRecord* const last = _table.Find(metadata);
    if (last && !last->isSkipped && last->objectStream == 0) _objects.WriteObject(out, metadata);
    out.Write("\r");
}
