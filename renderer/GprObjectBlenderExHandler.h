#pragma once

#include "model/document/GOExceptionHandler.h"

// Lets every failure pass: the first element that can't be painted ends the page.
class GprObjectBlenderExHandler : public GODefaultExHandler {
  public:
    void HandleCurrent() override { throw; }
    void HandleException() override { throw; }
    void HandleCurrentException() override { throw; }
};
