#pragma once

#include "pdf/objects/values/GAObject.h"

class GABool : public GAObject {
  public:
    GABool() = default;
    explicit GABool(GABoolImp* imp);
    GABool(const GADoc& doc, bool value, GAStorage storage);

    bool Get() const;

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};
