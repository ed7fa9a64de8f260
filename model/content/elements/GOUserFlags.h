#pragma once

#include <cstdint>

// A word of flags whose meaning belongs to whoever works on the model, such as a selecting visitor.
class GOUserFlags {
  public:
    void SetFlags(int32_t mask) { flags_ |= mask; }
    void ClearFlags(int32_t mask) { flags_ &= ~mask; }
    int32_t GetFlags() const { return flags_; }

  protected:
    ~GOUserFlags() = default;

  private:
    int32_t flags_ = 0;
};
