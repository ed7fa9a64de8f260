#include "foundation/streams/GText2BinStream.h"

#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

GText2BinStream::GText2BinStream(std::unique_ptr<GOutStream> sink, GEncoding* encoding)
    : sink_(std::move(sink)), encoding_(encoding) {
    if (encoding != GUnicodeEncoding::GetGlobal()) return;
    uint16_t mark = 0xFEFF;
    sink_->Write(GBuffer::Borrow(&mark, 2));
}

void GText2BinStream::WriteText(const GString& text) {
    sink_->Write(text.EncodeToBuffer(encoding_));
}

void GText2BinStream::Flush() {
    sink_->Flush();
}
