#pragma once

#include <cstdint>

// A stack of 32 selection bits on which selecting visitors compute "and", "or" and "not" of their tests. Bit 0 is the
// top and says whether the object is selected. A pop repeats the deepest entry.
class GOSelectable {
  public:
    static constexpr int32_t GetMaxDepth() { return 32; }

    bool IsSelected() const { return stack_ & 1; }

    void Push(bool selected) { stack_ = (stack_ << 1) | int32_t(selected); }
    void Pop() { stack_ >>= 1; }
    void Dup() { stack_ = (stack_ << 1) | (stack_ & 1); }
    void Invert() { stack_ ^= 1; }
    void Clear() { stack_ = 0; }
    void CopyFrom(const GOSelectable& other) { stack_ = other.stack_; }

    void PopAnd() { ReplaceTwo((stack_ >> 1) & stack_ & 1); }
    void PopOr() { ReplaceTwo(((stack_ >> 1) | stack_) & 1); }
    void PopXor() { ReplaceTwo(((stack_ >> 1) ^ stack_) & 1); }

    // Rotates the `count` topmost entries: the `by` topmost go to the bottom of that window.
    int32_t Roll(int32_t count, int32_t by) {
        const uint32_t stack = uint32_t(stack_);
        const uint32_t window = (uint32_t(1) << (count & 31)) - 1;
        const uint32_t low = stack & window;
        const uint32_t wrapped = (low << ((count - by) & 31)) & window;
        stack_ = int32_t((stack & ~window) | (low >> (by & 31)) | wrapped);
        return int32_t(wrapped);
    }

  protected:
    ~GOSelectable() = default;

  private:
    void ReplaceTwo(int32_t top) { stack_ = ((stack_ >> 1) & ~1) | top; }

    int32_t stack_ = 0;
};
