#pragma once

#include "pdf/objects/values/GAObject.h"

// Integers and reals are both held as a double.
class GANumber : public GAObject {
  public:
    GANumber() = default;
    explicit GANumber(GANumberImp* imp);
    GANumber(const GADoc& doc, double value, GAStorage storage);

    double GetReal() const;
    // Truncated toward zero; the most negative integer when the value doesn't fit.
    int32_t GetInt() const;
    int64_t GetInt64() const;
    bool IsInteger() const;

    int32_t Hash(GAHashingStrategy& strategy) const;
    void Flatten(GATokenStack& tokens) const;
};
