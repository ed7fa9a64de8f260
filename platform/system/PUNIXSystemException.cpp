#include "platform/system/PUNIXSystemException.h"

#include <cerrno>
#include <system_error>

#include "foundation/text/GString.h"
#include "platform/GPlatformErrors.h"

PUNIXSystemException::PUNIXSystemException(int32_t errorNumber)
    : GCustomException(kErrorUNIXSystem, GString(std::generic_category().message(errorNumber).c_str())),
      errorNumber_(errorNumber) {}

void PUNIXThrowIfFailed(bool ok) {
    if (!ok && errno != 0) throw PUNIXSystemException(errno);
}
