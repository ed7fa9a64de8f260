#pragma once

#include <cstdint>

#include "visitors/GOVisitorBase.h"

// The base of selecting visitors: they look at everything, and push the answer to their question onto the selection
// stack of every object they meet.
class GOVSelect : public GOVisitorBase {
  public:
    GOVSelect();

    void VisitObject(GOObject& object) override;

  protected:
    virtual bool IsSelected(GOObject& object) = 0;
};

// Selects without looking at the object.
class GOVSelectOperator : public GOVSelect {
  public:
    enum Operation : int32_t { kSelectAll = 1 };

    // Throws GSimpleException 2450 for an operation that there isn't.
    explicit GOVSelectOperator(int32_t operation);

  protected:
    bool IsSelected(GOObject&) override { return true; }
};
