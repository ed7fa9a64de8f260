#pragma once

#include <cstdint>
#include <cstring>

#include "foundation/memory/GBuffer.h"

// The UTF-16 units of a buffer, which may lie at any address. An odd last byte is no unit.
class GUnits16 {
  public:
    explicit GUnits16(const GBuffer& buffer) : data_(buffer.GetData()), count_(buffer.GetLength() / 2) {}

    int32_t GetCount() const { return count_; }
    uint16_t operator[](int32_t index) const {
        uint16_t unit;
        std::memcpy(&unit, data_ + 2 * static_cast<int64_t>(index), 2);
        return unit;
    }

  private:
    const char* data_;
    int32_t count_;
};
