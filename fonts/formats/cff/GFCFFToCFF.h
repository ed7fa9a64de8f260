#pragma once

#include <memory>

#include "foundation/memory/GNonCopyable.h"

class GBuffer;
class GFCFFFont;
class GFReport;
class GInStream;

// Writes a font in memory as the bytes of a CFF file:
//
//     header | Names | Top DICTs | Strings | Global Subrs |
//     encodings | charsets | FDSelects | CharStrings | FDArrays | Private DICTs | local Subrs | trailing data
//
// Each object is written once, however many DICTs hold it. The offsets, all of one width, are filled in at the end.
class GFCFFToCFF : GNonCopyable {
  public:
    // Borrows the font, which may be written any number of times.
    explicit GFCFFToCFF(const GFCFFFont& font) : font_(font) {}

    // Both leave out as it was when they fail, and say why to the report, which may be null. A DICT that was read from
    // bytes can't be written while it has the offsets of its old file: 700315.
    bool Write(std::unique_ptr<GBuffer>& out, GFReport* report) const;
    bool CreateStream(std::unique_ptr<GInStream>& out, GFReport* report) const;

  private:
    const GFCFFFont& font_;
};
