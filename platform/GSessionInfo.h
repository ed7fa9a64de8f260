#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"

// The login session. This platform has only one, with the id -1 and no prefix for the names of shared objects.
class GSessionInfo {
  public:
    static int32_t GetSessionID() { return -1; }
    static void GetSessionIDs(GArray<int32_t>& ids) { ids = {GetSessionID()}; }
    static GBuffer GetSessionPrefix() { return {}; }
};
