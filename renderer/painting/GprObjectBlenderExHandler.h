#pragma once

#include "foundation/GGuards.h"
#include "model/document/errors/GOExceptionHandler.h"

// Lets every failure pass: the first element that can't be painted ends the page. Only when the work of the run is used
// up, the picture stays as it is so far.
class GprObjectBlenderExHandler : public GODefaultExHandler {
  public:
    void HandleCurrent() override { HandleException(); }
    void HandleException() override {
        if (!GWorkBudget::IsSpent()) throw;
    }
    void HandleCurrentException() override { HandleException(); }
};
