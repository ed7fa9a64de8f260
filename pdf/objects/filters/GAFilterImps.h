#pragma once

#include "filters/bilevel/GCCITTParameters.h"
#include "foundation/memory/GBuffer.h"
#include "pdf/objects/filters/GAFilter.h"

// The nine kinds of filters. Every Create gives a new description; CreateFromParams starts with the defaults and reads
// a DecodeParms dictionary. Setters that take a GAFilter expect one of their own kind.

class GAASCIIHexFilterImp : public GAFilterImp {
  public:
    static GAFilter Create() { return GAFilter(new GAASCIIHexFilterImp); }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::ASCIIHex; }
    bool IsGeneric() const override { return true; }
    GAASCIIHexFilterImp* AsASCIIHex() override { return this; }
};

class GAASCII85FilterImp : public GAFilterImp {
  public:
    static GAFilter Create() { return GAFilter(new GAASCII85FilterImp); }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::ASCII85; }
    bool IsGeneric() const override { return true; }
    GAASCII85FilterImp* AsASCII85() override { return this; }
};

class GARunLengthFilterImp : public GAFilterImp {
  public:
    static GAFilter Create() { return GAFilter(new GARunLengthFilterImp); }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::RunLength; }
    bool IsGeneric() const override { return false; }
    GARunLengthFilterImp* AsRunLength() override { return this; }
};

class GACCITTFilterImp : public GAFilterImp {
  public:
    static GAFilter Create(int32_t k, bool endOfLine, bool encodedByteAlign, int32_t columns, int32_t rows,
                           bool endOfBlock, bool blackIs1, int32_t damagedRowsBeforeError);
    static GAFilter CreateFromParams(const GADict& decodeParms);
    static void SetColumns(const GAFilter& filter, int32_t columns) {
        filter.GetImp()->AsCCITT()->parameters_.Columns = columns;
    }
    static void SetRows(const GAFilter& filter, int32_t rows) { filter.GetImp()->AsCCITT()->parameters_.Rows = rows; }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::CCITT; }
    bool IsGeneric() const override { return false; }
    void WriteParams(const GADict& decodeParms) const override;
    void ReadParams(const GADict& decodeParms) override;
    GACCITTFilterImp* AsCCITT() override { return this; }

  private:
    GCCITTParameters parameters_;
};

class GADCTFilterImp : public GAFilterImp {
  public:
    // A colour transform of -1 leaves the choice to the codec.
    static GAFilter Create(int32_t colorTransform, int32_t width, int32_t height, int32_t components, int32_t quality);

    int32_t GetQuality() const { return quality_; }
    int32_t GetColorTransform(bool forDecoding) const {
        return forDecoding ? decodingColorTransform_ : encodingColorTransform_;
    }
    void SetColorTransform(int32_t value, bool forDecoding) {
        (forDecoding ? decodingColorTransform_ : encodingColorTransform_) = value;
    }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::DCT; }
    bool IsGeneric() const override { return false; }
    void WriteParams(const GADict& decodeParms) const override;
    void WriteAllParams(const GADict& dict) const override;
    void ReadParams(const GADict& decodeParms) override;
    GADCTFilterImp* AsDCT() override { return this; }

  private:
    int32_t decodingColorTransform_ = -1;
    int32_t encodingColorTransform_ = -1;
    int32_t components_ = 0;
    int32_t width_ = 0;
    int32_t height_ = 0;
    int32_t quality_ = 0;
};

class GAFlateFilterImp : public GAFilterImp {
  public:
    // 1, 1, 1, 8 is plain Flate.
    static GAFilter Create(int32_t predictor, int32_t columns, int32_t colors, int32_t bitsPerComponent);
    static GAFilter CreateFromParams(const GADict& decodeParms);
    static void SetColumns(const GAFilter& filter, int32_t columns) { filter.GetImp()->AsFlate()->columns_ = columns; }
    static void SetColors(const GAFilter& filter, int32_t colors) { filter.GetImp()->AsFlate()->colors_ = colors; }
    static void SetBitsPerComponent(const GAFilter& filter, int32_t bits) {
        filter.GetImp()->AsFlate()->bitsPerComponent_ = bits;
    }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::Flate; }
    bool IsGeneric() const override { return true; }
    void WriteParams(const GADict& decodeParms) const override;
    void ReadParams(const GADict& decodeParms) override;
    GAFlateFilterImp* AsFlate() override { return this; }

  private:
    int32_t predictor_ = 1;
    int32_t colors_ = 1;
    int32_t bitsPerComponent_ = 8;
    int32_t columns_ = 1;
};

class GALZWFilterImp : public GAFilterImp {
  public:
    static GAFilter Create(int32_t predictor, int32_t colors, int32_t bitsPerComponent, int32_t columns,
                           int32_t earlyChange);
    static GAFilter CreateFromParams(const GADict& decodeParms);

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::LZW; }
    bool IsGeneric() const override { return true; }
    void WriteParams(const GADict& decodeParms) const override;
    void ReadParams(const GADict& decodeParms) override;
    GALZWFilterImp* AsLZW() override { return this; }

  private:
    int32_t predictor_ = 1;
    int32_t colors_ = 1;
    int32_t bitsPerComponent_ = 8;
    int32_t columns_ = 1;
    int32_t earlyChange_ = 1;
};

class GAJBIG2FilterImp : public GAFilterImp {
  public:
    static GAFilter Create() { return GAFilter(new GAJBIG2FilterImp); }

    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::JBIG2; }
    bool IsGeneric() const override { return false; }
    void WriteParams(const GADict& decodeParms) const override;
    // Reads the global segments into memory; GAExWrongObjectType when they are no stream.
    void ReadParams(const GADict& decodeParms) override;
    GAJBIG2FilterImp* AsJBIG2() override { return this; }

  private:
    GBuffer globals_;
};

class GAJPXFilterImp : public GAFilterImp {
  public:
    static GAFilter Create(const int32_t size[2], int32_t components, int32_t bitsPerComponent, double rate,
                           bool lossless);

    void SetSize(const int32_t size[2]);
    void SetColors(int32_t components) { components_ = components; }
    void SetBitsPerComponent(int32_t bits) { bitsPerComponent_ = bits; }
    // An enumerated colour space of JPEG 2000, 0 for the profile, or -1 for none.
    void SetColorSpace(int32_t code, const GBuffer& iccProfile);

    // After NewDecodeStream the filter describes the image that it decodes.
    std::unique_ptr<GInStream> NewEncodeStream(GStreamSource source) override;
    std::unique_ptr<GInStream> NewDecodeStream(GStreamSource source) override;
    GAFilterKind GetKind() const override { return GAFilterKind::JPX; }
    bool IsGeneric() const override { return false; }
    void WriteAllParams(const GADict& dict) const override;
    GAJPXFilterImp* AsJPX() override { return this; }

  private:
    int32_t width_ = 0;
    int32_t height_ = 0;
    int32_t components_ = -1;
    int32_t bitsPerComponent_ = 8;
    int32_t colorSpace_ = -1;
    GBuffer iccProfile_;
    double rate_ = 1;
    bool lossless_ = true;
};
