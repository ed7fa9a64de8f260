#pragma once

#include "foundation/messages/GException.h"

// Data that may be sound, but that a limit keeps from being decoded.
class GLimitException : public GSimpleException {
  public:
    GLimitException() : GSimpleException(2465) {}
};
