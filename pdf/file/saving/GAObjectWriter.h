#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/saving/GASaveEncryption.h"
#include "pdf/file/saving/GASaveTable.h"

// Counts the bytes that go through it.
class GACountingOutStream : public GOutStream {
  public:
    GACountingOutStream(GOutStream& target, int64_t position) : target_(target), position_(position) {}
    int32_t Write(const GBuffer& bytes) override {
        const int32_t written = target_.Write(bytes);
        position_ += written;
        return written;
    }
    int64_t GetPosition() const { return position_; }

  private:
    GOutStream& target_;
    int64_t position_;
};

// Writes single objects with their new numbers, encrypted where that is due.
class GAObjectWriter {
  public:
    GAObjectWriter(GANativeObjectFactory& factory, GASaveTable& table, const GASaveEncryption& encryption)
        : factory_(factory), table_(table), encryption_(encryption) {}

    // Throws 1000110 for an object that can't be read any more: without it the output wouldn't be the document.
    GAObject LoadObject(const GAObjectID& id);
    // Notes the place in the record.
    void WriteObject(GACountingOutStream& out, const GAObjectID& id);
    // A stream that exists in the output only. entries stand in its dictionary, plain is deflated.
    void WriteNewStream(GACountingOutStream& out, uint32_t number, const GBuffer& entries, const GBuffer& plain);

  private:
    GANativeObjectFactory& factory_;
    GASaveTable& table_;
    const GASaveEncryption& encryption_;
};
