#pragma once

// Base of objects that can't be copied.
class GNonCopyable {
  public:
    GNonCopyable(const GNonCopyable&) = delete;
    GNonCopyable& operator=(const GNonCopyable&) = delete;

  protected:
    GNonCopyable() = default;
    ~GNonCopyable() = default;
};
