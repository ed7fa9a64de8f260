#pragma once

#include <cstdint>

#include "foundation/encodings/GCharCode.h"

// Two codes of equal length, the lowest and the highest of a range. Bounds of unequal length, as damaged CMaps have
// them, make an empty range, which holds nothing.
class GCharCodeRange {
  public:
    GCharCodeRange() = default;
    GCharCodeRange(uint32_t low, uint32_t high, int32_t length) : low_(low, length), high_(high, length) {}
    GCharCodeRange(const GBuffer& low, const GBuffer& high);

    void Set(const void* low, const void* high, int32_t length);
    // The first bound that is set fixes the length; the other one is 0 until it is set. A bound of another length
    // empties the range.
    void SetLow(const GCharCode& low) { SetBound(low_, high_, low); }
    void SetHigh(const GCharCode& high) { SetBound(high_, low_, high); }
    void SetLow(const void* bytes, int32_t length);
    void SetHigh(const void* bytes, int32_t length);
    void SetLow(const GBuffer& low);
    void SetHigh(const GBuffer& high);

    // The length of each code.
    int32_t GetLength() const { return low_.GetLength(); }
    const GCharCode& GetLow() const { return low_; }
    const GCharCode& GetHigh() const { return high_; }
    void GetLow(GCharCode& low) const { low = low_; }
    void GetHigh(GCharCode& high) const { high = high_; }
    // The number of codes between the bounds, both counted, as numbers; 0 for codes longer than 4 bytes.
    int32_t GetSize() const;

    friend bool operator==(const GCharCodeRange&, const GCharCodeRange&) = default;

  private:
    void SetBound(GCharCode& bound, GCharCode& other, const GCharCode& code);

    GCharCode low_;
    GCharCode high_;
};
