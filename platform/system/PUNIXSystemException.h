#pragma once

#include <cstdint>

#include "foundation/messages/GException.h"

// A call into the operating system failed: code 40074, the system's own text and its error number.
class PUNIXSystemException : public GCustomException {
  public:
    explicit PUNIXSystemException(int32_t errorNumber);

    int32_t GetErrorNumber() const { return errorNumber_; }

  private:
    int32_t errorNumber_;
};

// Throws for the current errno unless ok, or unless the failed call left errno at 0.
void PUNIXThrowIfFailed(bool ok);
