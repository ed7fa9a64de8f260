#include "model/document/metadata/GOXMPMetadataImp.h"

#include "foundation/GLimits.h"
#include "foundation/containers/GArray.h"
#include "foundation/streams/GInStream.h"
#include "model/document/errors/GOException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/values/GAValues.h"

void GONativeXMPMetadataImp::Write(const GADoc& doc, const GBuffer& packet) {
    const GADict dict(doc, GAStorage::Direct);
    dict.Put(GNameKey("Type"), GAName(doc, GNameKey("Metadata"), GAStorage::Direct));
    dict.Put(GNameKey("Subtype"), GAName(doc, GNameKey("XML"), GAStorage::Direct));
    const GAStream stream(doc, dict, packet, GArray<GAFilter>(), false);
    // Some readers tell a packet that isn't encrypted by this mark alone.
    const GNameKey key("Metadata");
    const GAObject old = doc.GetCatalog().Get(key);
    if (old.GetType() == GAType::Stream && GAStaysClear(old.ToStream().GetDict())) {
        stream.GetDict().Put(GNameKey("Filter"), GAName(doc, GNameKey("Crypt"), GAStorage::Direct));
    }
    doc.GetCatalog().Put(key, stream);
}

bool GONativeXMPMetadataImp::Read(const GADoc& doc, GBuffer& packet) {
    constexpr int32_t kPiece = 64 * 1024;
    packet.SetLength(0);
    const GAObject stream = doc.GetCatalog().Get(GNameKey("Metadata"));
    if (stream.GetType() != GAType::Stream) return false;
    const std::unique_ptr<GInStream> data = stream.ToStream().GetStream(true);
    for (GBuffer piece; data->Read(piece, kPiece) > 0;) {
        packet += piece;
        if (packet.GetLength() > kMaxXMPBytes) throw GOSimpleException(kGOXMPFailed);
    }
    return true;
}
