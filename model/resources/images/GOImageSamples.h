#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "foundation/containers/GArray.h"
#include "model/resources/images/GOImageRows.h"

class GOIndexedSpace;

// An image's samples in a form that can be averaged: palettes are looked up, a colour key has become one more
// component, and what is left between a sample and its meaning is linear. So whoever shrinks an image adds up small
// integers, and gives only the sums their meaning.
class GOImageSamples {
  public:
    enum class Form {
        Bits,   // one sample for each pixel, eight in a byte, from which all components follow
        Bytes,  // the components of each pixel side by side
        Words,
    };

    // colorKey holds two numbers for each component, or nothing. With decode off, components run from 0 to 1 whatever
    // the image says, and indices stay indices. reduction as for GOImageRows; images whose samples can't be averaged
    // before they are looked at are delivered whole.
    GOImageSamples(const GOImageInterface& image, const GArray<int32_t>& colorKey, bool decode, int32_t reduction);

    const GOImageRows& GetRows() const { return rows_; }
    // What the components are of; that of its colours for a palette. Null for a stencil.
    const GSharedObject<GOColorSpaceResource>& GetColorSpace() const { return space_; }
    // With the one that a colour key adds at the end: 0 for its colours, 1 for all others.
    int32_t GetComponentCount() const { return static_cast<int32_t>(ranges_.size()); }
    // What the lowest and the highest sample stand for.
    const std::pair<double, double>& GetRange(int32_t component) const {
        return ranges_[static_cast<size_t>(component)];
    }

    Form GetForm() const { return form_; }
    int32_t GetHighestSample() const { return form_ == Form::Bits ? 1 : form_ == Form::Bytes ? 0xff : 0xffff; }
    // Bytes, or words in the machine's order. Valid until the next call; null at the end.
    const uint8_t* Read();
    void Reset() { rows_.Reset(); }

  private:
    void SetColorKey(const GArray<int32_t>& colorKey);
    void SetUpRanges(const GArray<double>& decode, bool natural);
    void SetUpPalette(const GOIndexedSpace& indexed, const GArray<double>& decode);
    void SetUpBits();
    template <class Raw>
    bool IsKeyed(const Raw* pixel) const;
    template <class Raw>
    void Make(const Raw* raw);
    uint8_t Scale(uint8_t raw) const { return scaled_[raw]; }
    uint16_t Scale(uint16_t raw) const {
        return static_cast<uint16_t>((raw * 0xffffu + static_cast<uint32_t>(highestRaw_) / 2) /
                                     static_cast<uint32_t>(highestRaw_));
    }

    GOImageRows rows_;
    GSharedObject<GOColorSpaceResource> space_;
    Form form_ = Form::Bytes;
    bool direct_ = false;  // rows are delivered as they are stored
    int32_t colors_ = 1;   // components without the colour key's
    int32_t highestRaw_ = 0;
    std::vector<std::pair<double, double>> ranges_;
    std::vector<std::pair<int32_t, int32_t>> colorKey_;  // lowest and highest raw sample of each component
    std::vector<uint8_t> palette_;                       // the components for every raw sample
    uint8_t scaled_[256] = {};
    std::vector<uint8_t> raw_, made_;  // a row before and after
    std::vector<uint16_t> rawWords_;
};
