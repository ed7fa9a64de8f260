// PDF files need this old cipher, and OpenSSL offers it without its legacy provider only here.
#define OPENSSL_SUPPRESS_DEPRECATED

#include "filters/ciphers/GRC4EnDeCrypt.h"

#include "foundation/messages/GException.h"

GRC4EnDeCrypt::GRC4EnDeCrypt(GStreamSource source, const GBuffer& key)
    : source_(std::move(source)), key_(key.GetData(), key.GetLength()) {
    if (key_.IsEmpty()) throw GSimpleException(kErrorInvalidData);
    SetKey();
}

void GRC4EnDeCrypt::SetKey() {
    RC4_set_key(&cipher_, key_.GetLength(), key_.GetBytes());
}

std::unique_ptr<GInStream> GRC4EnDeCrypt::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    auto clone = std::make_unique<GRC4EnDeCrypt>(std::move(source), key_);
    clone->cipher_ = cipher_;
    return clone;
}

int32_t GRC4EnDeCrypt::Read(GBuffer& out, int32_t max) {
    out.SetLength(0);
    const int32_t count = source_->Read(out, max);
    if (count > 0) {
        uint8_t* bytes = reinterpret_cast<uint8_t*>(out.GetWritableData());
        RC4(&cipher_, static_cast<size_t>(count), bytes, bytes);
    }
    return count;
}

void GRC4EnDeCrypt::Reset() {
    source_->Reset();
    SetKey();
}
