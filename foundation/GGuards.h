#pragma once

#include <csignal>
#include <cstdint>

#include "foundation/containers/GHashMap.h"

// The guards between numbers from a file and the program. Limits stand in GLimits.h.

// The nearest int32, fractions cut off; 0 for NaN.
constexpr int32_t GToInt32(double value) {
    if (value >= INT32_MAX) return INT32_MAX;
    if (value <= INT32_MIN) return INT32_MIN;
    return value == value ? static_cast<int32_t>(value) : 0;
}
constexpr int32_t GToInt32(int64_t value) {
    return value > INT32_MAX ? INT32_MAX : value < INT32_MIN ? INT32_MIN : static_cast<int32_t>(value);
}

// The value within low and high; low for NaN, which std::clamp lets through.
constexpr double GClamp(double value, double low, double high) {
    const double raised = value > low ? value : low;
    return raised < high ? raised : high;
}

// The bytes of one row of samples, rounded up. Throws GSimpleException 2452 for numbers that no row has.
int32_t GRowSize(int64_t columns, int64_t components, int64_t bitsPerComponent);

// Remembers what a walk along references has met, so that a chain that bites its tail ends. Key is a pointer or a
// number that names a thing.
template <class Key>
class GVisitedSet {
  public:
    // False when the key was there already.
    bool Add(const Key& key) {
        int32_t before = seen_.GetCount();
        seen_[key] = true;
        return seen_.GetCount() > before;
    }
    bool Contains(const Key& key) const { return seen_.Contains(key); }

  private:
    GHashMap<Key, bool> seen_;
};

// Counts one level of recursion for as long as it lives:
//
//     GDepthGuard guard(depth_, kMaxNestedForms);
//     if (!guard) return;
class GDepthGuard : GNonCopyable {
  public:
    GDepthGuard(int32_t& depth, int32_t limit) : depth_(depth), fits_(++depth <= limit) {}
    ~GDepthGuard() { --depth_; }
    explicit operator bool() const { return fits_; }

  private:
    int32_t& depth_;
    bool fits_;
};

// The work that a run may still do, for the thread that makes the object and for as long as it lives. Without one,
// nothing is limited. Whoever works tells it; when there is nothing left, this and every later call throws
// GSimpleException 2459, which is reported like any other failure and lets the picture so far be finished.
class GWorkBudget : GNonCopyable {
  public:
    GWorkBudget(int64_t operations, int64_t decodedBytes, int64_t pixels)
        : operations_(operations), decodedBytes_(decodedBytes), pixels_(pixels), outer_(current_) {
        current_ = this;
    }
    ~GWorkBudget() { current_ = outer_; }

    // Operators of page content, objects parsed, steps of calculators.
    static void SpendOperations(int64_t count = 1) {
        if (current_) Spend(current_->operations_, count);
    }
    // Objects of page content and subpaths, which are kept: they cost as much memory as the operations cost time.
    static void SpendContentObjects(int64_t count = 1) { SpendOperations(count * 8); }
    static void SpendDecodedBytes(int64_t count) {
        if (current_) Spend(current_->decodedBytes_, count);
    }
    // Pixels of images read, vertices of outlines.
    static void SpendPixels(int64_t count) {
        if (current_) Spend(current_->pixels_, count);
    }
    // Pixels that a colour or a picture is composited into: each costs as much as many pixels read.
    static void SpendPaintedPixels(int64_t count) { SpendPixels(count * 16); }
    // Whether any kind of work is used up.
    static bool IsSpent() {
        return !CanPaint() || (current_ && (current_->operations_ < 0 || current_->decodedBytes_ < 0));
    }
    // What was read before the work of reading was used up can still be painted.
    static bool CanPaint() { return !current_ || (current_->pixels_ >= 0 && !current_->isExhausted_); }
    // Takes away all that is left. A signal handler may call it, in the budget's thread.
    static void Exhaust() {
        if (current_) current_->isExhausted_ = 1;
    }

  private:
    static void Spend(int64_t& left, int64_t count) {
        left = count <= left ? left - count : -1;
        if (left < 0 || current_->isExhausted_) ThrowSpent();
    }
    [[noreturn]] static void ThrowSpent();

    static constinit inline thread_local GWorkBudget* current_ = nullptr;

    int64_t operations_;
    int64_t decodedBytes_;
    int64_t pixels_;
    volatile std::sig_atomic_t isExhausted_ = 0;
    GWorkBudget* outer_;
};
