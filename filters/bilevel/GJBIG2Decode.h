#pragma once

#include <exception>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GStreamSource.h"

// Decodes the one page of an embedded JBIG2 stream into rows of 1-bit samples, 0 for black. The page is decoded by the
// first Read. Damaged data gives whatever could be decoded, none gives an empty stream. Can't be cloned.
class GJBIG2Decode : public GInStream {
  public:
    explicit GJBIG2Decode(GStreamSource source);
    // globals holds the segments that several streams share.
    GJBIG2Decode(GStreamSource source, GStreamSource globals);

    // The pixels of a row, whatever the image is said to have; 0 without a page.
    int32_t GetWidth();

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    void Decode();

    GStreamSource source_;
    GStreamSource globals_;
    GBuffer page_;
    int32_t width_ = 0;
    int32_t position_ = 0;
    bool decoded_ = false;
    std::exception_ptr failure_;  // of the source
};
