#pragma once

#include <cstdint>
#include <cstring>
#include <memory>
#include <utility>

class GBuffer;

// One character code as fonts and CMaps define them: up to 255 bytes, most significant first. Codes of up to 7 bytes
// lie inside the object; a page makes and compares one for every character that it shows.
class GCharCode {
  public:
    GCharCode() = default;
    explicit GCharCode(uint8_t byte) : length_(1) { bytes_[0] = byte; }
    explicit GCharCode(uint16_t unit) { SetUnicode(unit); }
    GCharCode(uint32_t value, int32_t length) { SetValue(value, length); }
    GCharCode(const GCharCode& other) { *this = other; }
    GCharCode(GCharCode&& other) noexcept { Swap(other); }
    GCharCode& operator=(const GCharCode& other) {
        if (this != &other) Assign(other.GetBytes(), other.length_);
        return *this;
    }
    GCharCode& operator=(GCharCode&& other) noexcept {
        Swap(other);
        return *this;
    }
    GCharCode& operator=(uint8_t byte) { return *this = GCharCode(byte); }

    int32_t GetLength() const { return length_; }
    bool IsEmpty() const { return length_ == 0; }
    const uint8_t* GetBytes() const { return long_ ? long_.get() : bytes_; }
    // The bytes as a number; 0 for more than 4 of them.
    uint32_t GetValue() const {
        uint32_t value = 0;
        if (length_ <= 4) {
            for (int32_t i = 0; i < length_; ++i) value = value << 8 | bytes_[i];
        }
        return value;
    }
    int32_t Difference(const GCharCode& other) const { return static_cast<int32_t>(GetValue() - other.GetValue()); }
    int32_t Hash() const { return static_cast<int32_t>(GetValue()); }

    void Clear() { *this = GCharCode(); }
    // Lengths outside 0 to 255 leave the code empty.
    void Assign(const void* bytes, int32_t length);
    void Assign(const GBuffer& bytes);
    // From 16-bit units in the machine's order.
    void AssignSwapped(const GBuffer& units);
    // The low bytes of a value; a length other than 0 to 4 changes nothing.
    void SetValue(uint32_t value, int32_t length);
    void SetUnicode(uint16_t unit) { SetValue(unit, 2); }
    // Wraps within the length of the code.
    GCharCode& operator+=(int32_t delta) {
        SetValue(GetValue() + static_cast<uint32_t>(delta), length_ <= 4 ? length_ : -1);
        return *this;
    }

    void ToBuffer(GBuffer& out) const;
    // As 16-bit units in the machine's order.
    void ToUnicodeBuffer(GBuffer& out) const;

    friend bool operator==(const GCharCode& a, const GCharCode& b) {
        return a.length_ == b.length_ && std::memcmp(a.GetBytes(), b.GetBytes(), a.length_) == 0;
    }
    // A shorter code comes first, whatever its bytes.
    friend bool operator<(const GCharCode& a, const GCharCode& b) { return Compare(a, b) < 0; }
    friend bool operator<=(const GCharCode& a, const GCharCode& b) { return Compare(a, b) <= 0; }
    friend bool operator>(const GCharCode& a, const GCharCode& b) { return Compare(a, b) > 0; }
    friend bool operator>=(const GCharCode& a, const GCharCode& b) { return Compare(a, b) >= 0; }

  private:
    static int32_t Compare(const GCharCode& a, const GCharCode& b) {
        if (a.length_ != b.length_) return a.length_ - b.length_;
        return std::memcmp(a.GetBytes(), b.GetBytes(), a.length_);
    }
    void Swap(GCharCode& other) noexcept {
        std::swap(length_, other.length_);
        std::swap(bytes_, other.bytes_);
        std::swap(long_, other.long_);
    }

    uint8_t length_ = 0;
    uint8_t bytes_[7] = {};
    std::unique_ptr<uint8_t[]> long_;  // the bytes of a code that is longer than that
};
