#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GBuffer.h"
#include "foundation/memory/GRefCount.h"
#include "foundation/streams/GInStream.h"

class GOColorSpaceResource;
class GOImageInterface;

// The samples of an image row by row, as they are stored: before Decode array, palette and colour key.
//
// Some codecs know better than the image's dictionary what they deliver, and are believed: the length of a row, the
// components and their depth, for JPEG 2000 also the colours. The dictionary has the say over the image's size: rows of
// another length are cut, or filled with their last pixel. Two codecs can deliver a smaller image at a fraction of the
// cost; who only needs a few pixels asks for that.
class GOImageRows {
  public:
    // reduction is the power of two, 1 or more, by which the image may be smaller. GetReduction tells what the codec
    // delivers: a larger image where it has no smaller one, a smaller one where it can't hold more. kWhole rules that
    // out. Throws GOSimpleException 1116000 and 1116001 for an image without size or colours, and what the codec throws
    // for data that it can't read at all.
    static constexpr int32_t kWhole = 0;
    GOImageRows(const GOImageInterface& image, int32_t reduction);
    ~GOImageRows();

    // Of the whole image.
    int32_t GetWidth() const { return width_; }
    int32_t GetHeight() const { return height_; }
    // Each pixel delivered stands for a square of so many pixels. Those at the right and bottom edge may be cut.
    int32_t GetReduction() const { return reduction_; }
    // How far a pixel's middle lies before that of its square, to the left and to the top, in pixels of the image. The
    // small images of JPEG 2000 consist of filtered pixels from one corner of each square.
    double GetLead() const { return lead_; }
    int32_t GetRowWidth() const { return (width_ + reduction_ - 1) / reduction_; }
    int32_t GetRowCount() const { return (height_ + reduction_ - 1) / reduction_; }
    int32_t GetComponentCount() const { return components_; }
    int32_t GetBitsPerComponent() const { return bits_; }
    // Null for a stencil.
    const GSharedObject<GOColorSpaceResource>& GetColorSpace() const { return space_; }

    // The next row, its pixels packed, valid until the next call. Null at the end of the image, or where its data end
    // or can't be decoded any further.
    const uint8_t* Read();
    // The pixels that the data had for the last row; the others are filled up.
    int32_t GetPixelsRead() const { return pixelsRead_; }
    void Reset();

  private:
    void Open(const GOImageInterface& image, int32_t reduction);
    void AskCodec(int32_t reduction);
    void ChooseColorSpace();
    bool ReadBlock();
    const uint8_t* FillUp(const uint8_t* row);

    std::unique_ptr<GInStream> stream_;
    GSharedObject<GOColorSpaceResource> space_;
    int32_t width_ = 0;
    int32_t height_ = 0;
    int32_t reduction_ = 1;
    double lead_ = 0;
    int32_t components_ = 0;  // 0 until it is known
    int32_t bits_ = 0;
    int32_t storedWidth_ = 0;  // pixels in a row of the data
    int32_t rowSize_ = 0;      // bytes of such a row

    GBuffer block_;  // some rows at a time
    int32_t position_ = 0;
    GBuffer row_;  // one that was too short
    int32_t rowsRead_ = 0;
    int32_t pixelsRead_ = 0;
};
