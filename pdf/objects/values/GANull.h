#pragma once

#include "pdf/objects/values/GAObject.h"

// There is one null object in the process. It stands for every missing value and every object that a file lacks.
class GANull : public GAObject {
  public:
    GANull() : GAObject(GetShared()) {}
    explicit GANull(GANullImp* imp);

    // Made on first use and never freed, so that values may outlive the layer.
    static GAObjectImp* GetShared();

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};
