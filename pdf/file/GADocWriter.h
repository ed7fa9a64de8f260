#pragma once

#include <cstdint>
#include <optional>

#include "foundation/GOutStream.h"
#include "pdf/file/GASaveEncryption.h"
#include "pdf/file/GASaveGathering.h"
#include "pdf/file/GASaveTable.h"
#include "pdf/file/GAXRefWriter.h"

class GADocNativeImp;

// Counts the bytes that go through it.
class GACountingOutStream : public GOutStream {
  public:
    GACountingOutStream(GOutStream& target, int64_t position) : _target(target), _position(position) {}
    int32_t Write(const GBuffer& bytes) override {
        const int32_t written = _target.Write(bytes);
        _position += written;
        return written;
    }
    int64_t GetPosition() const { return _position; }

  private:
    GOutStream& _target;
    int64_t _position;
};

// Writes a document as a new file, or what changed in it as a section to be appended to its file. Objects are loaded
// one by one, so that the document may be larger than memory, and the document itself isn't changed.
class GADocWriter {
  public:
    // previous is the offset of the newest cross-reference section of the file that is appended to; none for a new
    // file.
    GADocWriter(GADocNativeImp& doc, const GADocSaveParams& params, std::optional<int64_t> previous);

    // position is where out begins, counted from the file's header.
    void SaveDocument(GOutStream& out, int64_t position);
    // See GASaveEncryption.
    const std::optional<GBuffer>& GetNewPassword() const { return _encryption.GetNewPassword(); }

  private:
    class ObjectStream;

    void ReadTrailer();
    void MarkForIncrementalSave();
    void WriteHeader(GOutStream& out);
    // Answers whether there were any.
    bool WriteObjectStreams(GACountingOutStream& out);
    void WriteObjects(GACountingOutStream& out);
    void WriteObject(GACountingOutStream& out, const GAObjectID& id, GASaveRecord& record);
    GAObject LoadObject(const GAObjectID& id);

    GADocNativeImp& _doc;
    GANativeObjectFactory& _factory;
    const GADocSaveParams& _params;
    GASaveEncryption _encryption;
    GATrailerEntries _trailer;
    GASaveTable _table;
    GAXRefWriter _xref;
};
