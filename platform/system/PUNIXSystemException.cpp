#include "platform/system/PUNIXSystemException.h"

#include <cerrno>
#include <system_error>

#include "foundation/text/GString.h"

static constexpr int32_t kUNIXSystemError = 40074;

PUNIXSystemException::PUNIXSystemException(int32_t errorNumber)
    : GCustomException(kUNIXSystemError, GString(std::generic_category().message(errorNumber).c_str())),
      errorNumber_(errorNumber) {}

void PUNIXThrowIfFailed(bool ok) {
    if (!ok && errno != 0) throw PUNIXSystemException(errno);
}
