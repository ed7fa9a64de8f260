#pragma once

#include <cstdint>
#include <memory>

#include "pdf/objects/values/GADict.h"
#include "pdf/objects/values/GAObjectID.h"

template <class T>
class GArray;
class GAXRefOriginal;
class GBuffer;
class GInStream;
class GOutStream;

// Where each indirect object of a document lies and in which state it is. Identifiers that it doesn't list answer
// false, 0 or the empty identifier.
class GAXRef {
  public:
    virtual ~GAXRef() = default;

    // The largest generation listed for a number.
    virtual uint16_t GetGeneration(uint32_t number) const = 0;
    // From the start of the file.
    virtual int64_t GetByteOffset(const GAObjectID& id) const = 0;
    // The uncompressed object with the lowest offset.
    virtual GAObjectID GetFirstObject() const = 0;
    virtual uint32_t GetMaxObjectNumber() const = 0;
    virtual uint32_t GetOriginalMaxObjectNumber() const = 0;

    virtual bool IsInUse(const GAObjectID& id) const = 0;
    // As the file has it, without numbers that were given away since.
    virtual bool IsListedInUse(const GAObjectID& id) const = 0;
    virtual bool IsChanged(const GAObjectID& id) const = 0;
    virtual bool IsCompressed(const GAObjectID& id) const = 0;
    virtual bool IsInXRefStream(const GAObjectID& id) const = 0;
    virtual GAObjectID GetObjectStreamOf(const GAObjectID& id) const = 0;

    // The text of an object, from "n g obj" on; null when it isn't in use. fromFile tells whether it comes from the PDF
    // file, where it may be encrypted, or from the temporary store.
    virtual std::unique_ptr<GInStream> OpenObjectStream(const GAObjectID& id, bool& fromFile) = 0;
    virtual std::unique_ptr<GInStream> OpenTrailerStream() = 0;
    // To write an object into the temporary store, or over a key's text in it. Read-only documents throw GAExLowLevel
    // 1000104.
    virtual std::unique_ptr<GOutStream> OpenObjectOutStream(const GAObjectID& id) = 0;
    virtual std::unique_ptr<GOutStream> OpenPatchStream(const GAObjectID& id, const GBuffer& key) = 0;

    // A number for a new object.
    virtual GAObjectID ReserveObjectNumber() = 0;
    virtual bool ReleaseObjectNumber(const GAObjectID& id) = 0;

    virtual void GetFreeObjects(GArray<GAObjectID>& out) const = 0;
    virtual void GetObjectStreams(GArray<GAObjectID>& out) const = 0;
    virtual void GetXRefStreams(GArray<GAObjectID>& out) const = 0;
    virtual bool HasXRefTable() const = 0;
    // The offsets at which the file's revisions end, ascending.
    virtual const GArray<int64_t>& GetRevisions() const = 0;
    // Empty when the file has none.
    virtual const GADict& GetTrailer() const = 0;
    // What the file says.
    virtual GAXRefOriginal* GetOriginal() = 0;
};
