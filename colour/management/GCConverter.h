#pragma once

#include "foundation/containers/GArray.h"
#include "foundation/memory/GRefCount.h"

class GFunction;

// Turns colours of one space into as many of another. The colours lie one after the other, each with the components of
// its space. A converter is shared and keeps nothing between two conversions that the next could notice.
//
// Transfer functions are none, one for all components, or four; single ones may be null. They, undercolour removal and
// black generation are borrowed and may be ignored.
class GCConverter : public GRefCount {
  public:
    using Functions = GArray<GFunction*>;

    // Throws GCSimpleException 1200006 when the input isn't a whole number of colours. The output is replaced and is
    // another array than the input.
    virtual void Convert(const GArray<double>& input, const Functions& transfer, GFunction* undercolorRemoval,
                         GFunction* blackGeneration, GArray<double>& output) = 0;

    // False when running it would change nothing.
    virtual bool AcceptsTransfer(const Functions&) const { return true; }
};

using GCConverterRef = GSharedObject<GCConverter>;

// Throws 1200006 unless the values are whole colours.
void GCCheckInputCount(const GArray<double>& input, int32_t components);
