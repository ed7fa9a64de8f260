#pragma once

#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"

class GPrivateKeyImp : public GRefCount {
  public:
    // Encrypted when a pass phrase is given.
    virtual GBuffer GetPEM(const GBuffer& passPhrase) const = 0;
};

using GPrivateKey = GSharedObject<GPrivateKeyImp>;
