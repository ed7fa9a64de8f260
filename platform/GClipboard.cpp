#include "platform/GClipboard.h"

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"

static std::unique_ptr<GClipboard> global;

GString PMacXClipboard::GetText() const {
    if (!utf16_.IsEmpty()) return GString(utf16_, GUnicodeEncoding::GetGlobal(), true);
    return GString(bytes_, GPlatformEncoding::GetSystem(), true);
}

void PMacXClipboard::SetText(const GString& text) {
    utf16_ = text.EncodeToBuffer(GUnicodeEncoding::GetGlobal());
    GConvertLineEnds16(utf16_);
    bytes_ = GString(utf16_, GUnicodeEncoding::GetGlobal(), true).EncodeToBuffer(GPlatformEncoding::GetSystem());
}

void PMacXClipboard::SetBytes(const GBuffer& bytes) {
    utf16_ = GBuffer();
    bytes_ = bytes;
}

GClipboard* GClipboard::GetGlobal() {
    return global.get();
}

void GClipboard::Install(std::unique_ptr<GClipboard> clipboard) {
    global = std::move(clipboard);
}
