#pragma once

#include <atomic>
#include <memory>

#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GStreamSource.h"

class GJPEGBlockMeans;

// Cleared whenever a JPEG decoder runs out of data before its image is complete. Who wants to know sets it before.
extern std::atomic<bool> GDCTInputComplete;

// Decodes baseline and progressive JPEG data into rows of interleaved 8-bit samples. colorTransform is the value of the
// PDF filter's ColorTransform, or -1 when it gives none; an Adobe marker in the data overrules it. Data that ends early
// still gives all rows; what libjpeg can't decode throws GSimpleException 2456, now and at every later Read.
class GDCTDecode : public GInStream {
  public:
    // What the JPEG data says of itself, whatever size it is decoded at.
    struct Info {
        int32_t width = 0;
        int32_t height = 0;
        int32_t components = 0;
        // The transform of the Adobe marker: 0 none, 1 YCbCr, 2 YCCK; -1 without such a marker.
        int32_t adobeTransform = -1;
    };

    GDCTDecode(GStreamSource source, int32_t colorTransform);
    ~GDCTDecode() override;

    // Reads the header if that hasn't happened yet.
    Info GetInfo();

    // Decodes at 1/2, 1/4 or 1/8 of the size, which costs far less than decoding it whole. Takes effect up to the first
    // Read, and stays set across Reset. Other values than 1, 2, 4 and 8 count as the next smaller of these. Reads the
    // header, since an image in several scans that is too large to be held is decoded at 1/8 in any case.
    void SetReduction(int32_t denominator);
    int32_t GetReduction() const { return reduction_; }
    // The size in which the rows are delivered: that of the JPEG divided by the reduction, rounded up.
    int32_t GetDeliveredWidth();
    int32_t GetDeliveredHeight();

    // Decodes again from the start up to this stream's position.
    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    void Reset() override;

  private:
    struct Decompressor;

    Decompressor& ReadHeader();
    void Start();
    std::unique_ptr<GJPEGBlockMeans> ReadBlockMeans();
    bool DecodeRows(GBuffer& out, int32_t wanted);
    bool AppendRowOfMeans(GBuffer& out);

    GStreamSource source_;
    int32_t colorTransform_;
    int32_t reduction_ = 1;
    bool started_ = false;
    std::unique_ptr<Decompressor> decompressor_;
    std::unique_ptr<GJPEGBlockMeans> means_;  // where these are the rows, libjpeg only reads the header
    int32_t nextRowOfMeans_ = 0;
    GDecoderOutput output_;
    int64_t delivered_ = 0;
};
