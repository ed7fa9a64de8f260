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

// Texts of failures that have no code of their own. All but the first take a file's path.
enum GCryptMessage : uint32_t {
    kCryptMessageWithReason = 10050,
    kCryptMessageCouldNotOpen = 10051,
    kCryptMessageNoStructure = 10052,
    kCryptMessageParsing = 10053,
    kCryptMessageNoPrivateKey = 10055,
    kCryptMessageNoCertificate = 10057,
};

// A failure of this layer; the detail, when there is one, stands in parentheses after the full message.
class GCryptException : public GException {
  public:
    explicit GCryptException(int32_t code, const GBuffer& detail = {}) : GException(code), detail_(detail) {}

    GLocalizedString GetFullMessage() const override;

  private:
    GBuffer detail_;
};
