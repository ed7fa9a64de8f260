#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/saving/GASaveEncryption.h"
#include "pdf/file/saving/GASaveTable.h"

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

// Writes single objects with their new numbers, encrypted where that is due.
class GAObjectWriter {
  public:
    GAObjectWriter(GANativeObjectFactory& factory, GASaveTable& table, const GASaveEncryption& encryption)
        : _factory(factory), _table(table), _encryption(encryption) {}

    // Throws 1000110 for an object that can't be read any more: without it the output wouldn't be the document.
    GAObject LoadObject(const GAObjectID& id);
    // Notes the place in the record.
    void WriteObject(GACountingOutStream& out, const GAObjectID& id);
    // A stream that exists in the output only. entries stand in its dictionary, plain is deflated.
    void WriteNewStream(GACountingOutStream& out, uint32_t number, const GBuffer& entries, const GBuffer& plain);

  private:
    GANativeObjectFactory& _factory;
    GASaveTable& _table;
    const GASaveEncryption& _encryption;
};
