#pragma once

#include "foundation/messages/GException.h"

// Failures of colour conversion.
class GCException : public GSimpleException {
  public:
    using GSimpleException::GSimpleException;
};

class GCSimpleException : public GCException {
  public:
    using GCException::GCException;
};

enum GCErrorCode : int32_t {
    kGCInternalError = 1200000,
    kGCNoManagement = 1200001,
    kGCInvalidEngine = 1200002,
    kGCEngineNotAccessible = 1200003,
    kGCConversionFailed = 1200004,
    kGCNoXYZProfile = 1200005,
    kGCWrongInputCount = 1200006,
    kGCWrongDecodeCount = 1200007,
    kGCProfileNotRead = 1200008,
    kGCInvalidLibraryFile = 1200011,
    kGCEngineNotAvailable = 1200012,
};

void GCRegisterMessages();
