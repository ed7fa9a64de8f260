#pragma once

#include <cstdint>

// A number that no other object of the process has.
class GUniqueID {
  public:
    int32_t GetValue() const { return value_; }

  private:
    friend void GNewUniqueID(GUniqueID& id);
    int32_t value_ = 0;
};

void GNewUniqueID(GUniqueID& id);
