#pragma once

#include <cstdint>
#include <optional>

#include "pdf/file/saving/GAObjectWriter.h"
#include "pdf/file/saving/GASaveGathering.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/file/saving/GAXRefWriter.h"

class GADocNativeImp;

// Writes a document as a new file, or what changed in it as a section to be appended to its file. Objects are loaded
// one by one, so that the document may be larger than memory. Only a linearised save changes the document: pages get
// what they inherit, and streams a direct "Length" and the outlines an object of their own, and that stays when the
// save fails.
class GADocWriter {
  public:
    // previous is the offset of the newest cross-reference section of the file that is appended to; none for a new
    // file.
    GADocWriter(GADocNativeImp& doc, const GADocSaveParams& params, std::optional<int64_t> previous);

    // position is where out begins, counted from the file's header. The strategy leads to what is written.
    void SaveDocument(GOutStream& out, int64_t position, GAProcessingStrategy& strategy);
    // See GASaveEncryption.
    const std::optional<GBuffer>& GetNewPassword() const { return encryption_.GetNewPassword(); }

  private:
    class ObjectStream;

    void ReadTrailer();
    // The pages; none when the document can't be linearised.
    std::vector<GAObjectID> PrepareToLinearize();
    void MarkForIncrementalSave();
    void WriteHeader(GOutStream& out);
    // Answers whether there were any.
    bool WriteObjectStreams(GACountingOutStream& out);
    void WriteObjects(GACountingOutStream& out);

    GADocNativeImp& doc_;
    GANativeObjectFactory& factory_;
    const GADocSaveParams& params_;
    GASaveEncryption encryption_;
    GATrailerEntries trailer_;
    GASaveTable table_;
    GAObjectWriter objects_;
    GAXRefWriter xref_;
};
