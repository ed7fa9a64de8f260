#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"
#include "foundation/memory/GBuffer.h"

// The login session.
class GSessionInfo {
  public:
    virtual ~GSessionInfo() = default;

    virtual int32_t GetSessionID() const = 0;
    virtual void GetSessionIDs(GArray<int32_t>& ids) const = 0;
    // What the names of the session's shared objects begin with.
    virtual GBuffer GetSessionPrefix() const = 0;
};

// This platform has only one, with the id -1 and no prefix.
class PUNIXSessionInfo : public GSessionInfo {
  public:
    static const GSessionInfo& GetInstance() {
        static const PUNIXSessionInfo instance;
        return instance;
    }

    int32_t GetSessionID() const override { return -1; }
    void GetSessionIDs(GArray<int32_t>& ids) const override { ids = {GetSessionID()}; }
    GBuffer GetSessionPrefix() const override { return {}; }
};
