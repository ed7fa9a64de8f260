#include "EncryptionLayer/GSecretBuffer.h"

#include <openssl/crypto.h>

GSecretBuffer::~GSecretBuffer() {
    if (!bytes_.IsEmpty()) OPENSSL_cleanse(bytes_.GetWritableData(), bytes_.GetLength());
}
