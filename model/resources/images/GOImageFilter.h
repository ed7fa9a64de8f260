#pragma once

#include <cstdint>

#include "foundation/containers/GArray.h"

class GOColorSpaceResource;

// Delivers the pixels of an image one after the other, with the components of each side by side and in the ranges of
// their colour space.
class GOImageFilter {
  public:
    virtual ~GOImageFilter() = default;

    // Answers the width.
    virtual int32_t GetSize(int32_t& width, int32_t& height) const = 0;
    virtual int32_t GetComponentCount() const = 0;
    virtual int32_t GetBitsPerComponent() const = 0;
    // Lent; null where the samples are no colours.
    virtual GOColorSpaceResource* GetColorSpace() const = 0;
    virtual bool IsImageMask() const = 0;

    // Replaces out by the next pixels, at most count. False when there are none left.
    virtual bool ReadPixels(GArray<double>& out, int32_t count) = 0;
    // Back to the first pixel.
    virtual void Reset() = 0;
    // False for filters that change the values of samples.
    virtual bool KeepsSampleValues() const = 0;
};
