#pragma once

#include "foundation/geometry/GMatrix.h"
#include "foundation/memory/GFastAllocatable.h"
#include "foundation/memory/GRefCount.h"

class GOCloneStrategy;

// The current transformation matrix, shared by graphics states and elements until one of them changes it.
class GOMatrixState : public GRefCount, public GFastAllocatable {
  public:
    GOMatrixState() = default;
    explicit GOMatrixState(const GMatrix& value) : matrix(value) {}

    GSharedObject<GOMatrixState> Clone(GOCloneStrategy&) const {
        return GSharedObject<GOMatrixState>(new GOMatrixState(matrix));
    }

    GMatrix matrix;
};
