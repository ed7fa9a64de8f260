#include "pdf/file/saving/GAObjectWriter.h"

#include "filters/general/GFlateEncode.h"
#include "foundation/streams/GMemoryInStream.h"
#include "pdf/file/GANativeObjectFactory.h"
#include "pdf/objects/GAException.h"
#include "platform/files/GCopyStream.h"

GAObject GAObjectWriter::LoadObject(const GAObjectID& id) {
    const GAObject object = factory_.LoadObject(id);
    if (object.IsNull()) throw GAExLowLevelNative(kGAErrorParser);
    return object;
}

void GAObjectWriter::WriteObject(GACountingOutStream& out, const GAObjectID& id) {
    // An object begins with a line end.
    table_.Find(id)->place = out.GetPosition() + 1;
    LoadObject(id).GetImp()->AsNative()->WriteObject(out, &table_, encryption_.GetCryptHandlerFor(id));
}

void GAObjectWriter::WriteNewStream(GACountingOutStream& out, uint32_t number, const GBuffer& entries,
                                    const GBuffer& plain) {
    GMemoryInStream source(plain);
    std::unique_ptr<GInStream> encoder = std::make_unique<GFlateEncode>(source, 6);
    if (const GAStandardSecurityHandler* const handler = encryption_.GetCryptHandlerFor({}))
        encoder = handler->NewEncryptStream(std::move(encoder), static_cast<int32_t>(number), 0);
    GBuffer data;
    GReadWholeStream(*encoder, data);
    out.Write(GBuffer(number) + " 0 obj\r<<" + entries + " /Filter /FlateDecode /Length " + GBuffer(data.GetLength()) +
              "\r>>\rstream\n");
    out.Write(data);
    out.Write("\rendstream\rendobj");
}
