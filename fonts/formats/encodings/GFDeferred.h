#pragma once

#include <functional>
#include <utility>

// A value that is read when somebody first needs it. Most text is drawn without the CMaps that say what it means, and
// reading those costs more than the drawing.
template <class T>
class GFDeferred {
  public:
    GFDeferred() = default;
    GFDeferred(const T& value) : value_(value) {}
    explicit GFDeferred(std::function<T()> read) : read_(std::move(read)) {}

    // What the reading throws passes through, and the next call tries again.
    const T& Get() const {
        if (read_) value_ = read_();
        read_ = nullptr;
        return value_;
    }
    const T* operator->() const { return &Get(); }

  private:
    mutable T value_;
    mutable std::function<T()> read_;
};
