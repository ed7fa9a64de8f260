#pragma once

#include <cstdint>
#include <utility>
#include <vector>

#include "foundation/GGuards.h"
#include "model/resources/images/GOImageSamples.h"

// The rows of an image on their way to the page: straight from the file, or from memory.
class GprImageSource {
  public:
    using Form = GOImageSamples::Form;

    virtual ~GprImageSource() = default;

    // As GOImageSamples gives them, and null where the data have ended. There is no way back: a row that has been
    // passed is answered by the last one.
    const uint8_t* GetRow(int32_t index) {
        for (; rowsRead_ <= index && (row_ || rowsRead_ == 0); ++rowsRead_) {
            row_ = Read();
            // Bits are counted, not looked at.
            GWorkBudget::SpendPixels(GetRowWidth() / (form == Form::Bits ? 8 : 1));
        }
        return row_;
    }

    int32_t GetRowWidth() const { return (width + reduction - 1) / reduction; }
    int32_t GetRowCount() const { return (height + reduction - 1) / reduction; }
    int32_t GetComponentCount() const { return static_cast<int32_t>(ranges.size()); }
    int32_t GetHighestSample() const { return form == Form::Bits ? 1 : form == Form::Bytes ? 0xff : 0xffff; }

    // Of the whole image, and what one delivered pixel has of it; see GOImageRows.
    int32_t width = 0;
    int32_t height = 0;
    int32_t reduction = 1;
    double lead = 0;

    GSharedObject<GOColorSpaceResource> space;  // null for a stencil
    Form form = Form::Bytes;
    std::vector<std::pair<double, double>> ranges;  // what the lowest and the highest sample of each component mean
    // The last component is the share of the pixel that shows, from 0 to 1: by a colour key, or by the image's mask.
    bool hasAlpha = false;
    bool hasMask = false;

  private:
    virtual const uint8_t* Read() = 0;

    const uint8_t* row_ = nullptr;
    int32_t rowsRead_ = 0;
};

// What hides parts of an image while it is read.
struct GprImageMasking {
    GArray<int32_t> colorKey;  // empty, or two numbers for each component
    bool joinsMask = false;    // where the image's Mask or SMask fits; never for an image that is a mask itself
};
