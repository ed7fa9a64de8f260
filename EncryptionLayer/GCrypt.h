#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/messages/GLocalizedString.h"

// Counted start and stop of keys, certificates and signatures.
bool GCryptInitialize();
void GCryptTerminate();

enum GCryptError : int32_t {
    kCryptUnsupportedPrivateKey = 10002,
    kCryptUnsupportedAlgorithm = 10003,
    kCryptDecodingError = 10004,
    kCryptEncodingError = 10007,
};

// A failure of this layer; the detail, when there is one, stands in parentheses after the full message.
class GCryptException : public GException {
  public:
    explicit GCryptException(int32_t code, const GBuffer& detail = {}) : GException(code), detail_(detail) {}

    GLocalizedString GetFullMessage() const override;

  private:
    GBuffer detail_;
};
