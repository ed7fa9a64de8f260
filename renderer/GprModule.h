#pragma once

#include "foundation/messages/GException.h"

// Counted start and stop of the renderer with all it stands on. A failed start leaves nothing started and answers
// false.
bool GprInitialize();
void GprTerminate();
// The texts of the codes below. The start does it.
void GprRegisterMessages();

enum GprErrorCode : int32_t {
    kGprMissingGlyphs = 16000,
    kGprNestedTooDeeply = 16001,
    kGprMeshTooLarge = 16002,
    kGprCellsTooFar = 16003,
    kGprTooManyDashes = 16004,
};

class GprSimpleException : public GSimpleException {
  public:
    using GSimpleException::GSimpleException;
};
