#pragma once

#include "filters/jpx/GJPXHeader.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GStreamSource.h"

// A raw image as a JP2 file. The source has the layout of a PDF image with the size, components and depth of the
// header; samples of more than 8 bits take two bytes, the high one first. All is encoded at construction, which throws
// GSimpleException 2462 for a source that ends early and for what JPEG 2000 can't hold.
class GANativeJPXEncodeStream : public GInStream {
  public:
    GANativeJPXEncodeStream(GStreamSource source, const GJPXHeader& header, const GJPXEncodeParams& params);

    std::unique_ptr<GInStream> Clone() override { return file_->Clone(); }
    int32_t Read(GBuffer& out, int32_t max) override { return file_->Read(out, max); }
    int64_t Skip(int64_t count) override { return file_->Skip(count); }
    void Reset() override { file_->Reset(); }

  private:
    std::unique_ptr<GMemoryInStream> file_;
};
