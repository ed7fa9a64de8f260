#pragma once

#include "foundation/memory/GNonCopyable.h"

class GADoc;
class GBuffer;

// Where a document keeps its XMP packet.
class GOXMPMetadataImp : GNonCopyable {
  public:
    virtual ~GOXMPMetadataImp() = default;

    virtual void Write(const GADoc& doc, const GBuffer& packet) = 0;
    // False, and no bytes, when the document has no packet. Throws when it has one that can't be had.
    virtual bool Read(const GADoc& doc, GBuffer& packet) = 0;
};

// In the catalog's Metadata stream, not encoded, so that programs that know nothing of PDF find it.
class GONativeXMPMetadataImp : public GOXMPMetadataImp {
  public:
    void Write(const GADoc& doc, const GBuffer& packet) override;
    // Throws 1119500 for more than kMaxXMPBytes.
    bool Read(const GADoc& doc, GBuffer& packet) override;
};
