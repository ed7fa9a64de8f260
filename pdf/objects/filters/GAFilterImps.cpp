#include "pdf/objects/filters/GAFilterImps.h"

#include <algorithm>

#include "filters/bilevel/GCCITTDecode.h"
#include "filters/bilevel/GCCITTEncode.h"
#include "filters/bilevel/GJBIG2Decode.h"
#include "filters/general/GASCII85Decode.h"
#include "filters/general/GASCII85Encode.h"
#include "filters/general/GFlateDecode.h"
#include "filters/general/GFlateEncode.h"
#include "filters/general/GLZWDecode.h"
#include "filters/general/GPNGEncode.h"
#include "filters/general/GPNGOptiDecode.h"
#include "filters/general/GRunLengthDecode.h"
#include "filters/general/GRunLengthEncode.h"
#include "filters/general/GTIFFPredictor.h"
#include "filters/jpeg/GDCTDecode.h"
#include "filters/jpeg/GDCTEncode.h"
#include "foundation/containers/GArray.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GHexDecode.h"
#include "foundation/streams/GHexEncode.h"
#include "foundation/streams/GMemoryInStream.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/filters/GANativeJPXDecodeStream.h"
#include "pdf/objects/filters/GANativeJPXEncodeStream.h"
#include "pdf/objects/values/GALenientReading.h"
#include "pdf/objects/values/GAValues.h"

namespace {

constexpr int32_t kFlateLevel = 6;

// The values of "Predictor".
enum Predictor : int32_t { kNoPredictor = 1, kTIFF = 2, kPNGNone = 10, kPNGOptimum = 15 };

void Read(const GADict& params, GNameKey key, int32_t& number) {
    number = GAAsInt(params.Get(key), number);
}

void Read(const GADict& params, GNameKey key, bool& flag) {
    flag = GAAsBool(params.Get(key), flag);
}

// New values are inline where their dictionary is, else direct.
GAStorage GetStorageIn(const GADict& dict) {
    return dict.IsInline() ? GAStorage::Inline : GAStorage::Direct;
}

void Write(const GADict& params, const char* key, double value) {
    params.Put(GNameKey(key), GANumber(params.GetDoc(), value, GetStorageIn(params)));
}

void WriteIfNot(int32_t standard, const GADict& params, const char* key, int32_t value) {
    if (value != standard) Write(params, key, value);
}

void WriteFlagIfNot(bool standard, const GADict& params, const char* key, bool value) {
    if (value != standard) params.Put(GNameKey(key), GABool(params.GetDoc(), value, GetStorageIn(params)));
}

std::unique_ptr<GInStream> UndoPredictor(std::unique_ptr<GInStream> source, int32_t predictor, int32_t columns,
                                         int32_t colors, int32_t bitsPerComponent) {
    if (predictor == kNoPredictor) return source;
    if (predictor == kTIFF)
        return std::make_unique<GTIFFPred2Decode>(std::move(source), columns, colors, bitsPerComponent);
    if (predictor >= kPNGNone && predictor <= kPNGOptimum)
        return std::make_unique<GPNGOptiDecode>(std::move(source), columns, colors, bitsPerComponent);
    throw GSimpleException(kErrorInvalidData);
}

void ReadPredictor(const GADict& params, int32_t& predictor, int32_t& columns, int32_t& colors, int32_t& bits) {
    static const GNameKey kPredictor("Predictor"), kColors("Colors"), kBits("BitsPerComponent"), kColumns("Columns");
    Read(params, kPredictor, predictor);
    if (predictor < kTIFF) return;
    Read(params, kColors, colors);
    Read(params, kBits, bits);
    Read(params, kColumns, columns);
}

void WritePredictor(const GADict& params, int32_t predictor, int32_t columns, int32_t colors, int32_t bits) {
    if (predictor == kNoPredictor) return;
    Write(params, "Predictor", predictor);
    WriteIfNot(1, params, "Colors", colors);
    WriteIfNot(8, params, "BitsPerComponent", bits);
    WriteIfNot(1, params, "Columns", columns);
}

// There are no encoders for LZW and JBIG2. Their data becomes Flate, as their filters do in GADocFactory::SetFilters.
std::unique_ptr<GInStream> EncodeAsFlate(GStreamSource source) {
    return std::make_unique<GFlateEncode>(std::move(source), kFlateLevel);
}

}  // namespace

GAFilterKind GAFilterKindFromName(const GBuffer& name) {
    const std::string_view text = name.GetView();
    const char second = text.size() > 1 ? text[1] : '\0';
    switch (text.empty() ? '\0' : text[0]) {
        case 'A':
            if (second == 'H') return GAFilterKind::ASCIIHex;
            return second != '8' && text.size() > 5 && text[5] == 'H' ? GAFilterKind::ASCIIHex : GAFilterKind::ASCII85;
        case 'C':
            return GAFilterKind::CCITT;
        case 'D':
            return GAFilterKind::DCT;
        case 'F':
            return GAFilterKind::Flate;
        case 'L':
            return GAFilterKind::LZW;
        case 'R':
            return GAFilterKind::RunLength;
        case 'J':
            return second == 'B' ? GAFilterKind::JBIG2 : second == 'P' ? GAFilterKind::JPX : GAFilterKind::Unknown;
        default:
            return GAFilterKind::Unknown;
    }
}

const GBuffer& GAFilterNameFromKind(GAFilterKind kind) {
    static const GBuffer names[] = {"ASCIIHexDecode", "ASCII85Decode",   "CCITTFaxDecode", "DCTDecode", "FlateDecode",
                                    "LZWDecode",      "RunLengthDecode", "JBIG2Decode",    "JPXDecode"};
    return names[static_cast<int32_t>(kind)];
}

void GAFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
}

std::unique_ptr<GInStream> GAASCIIHexFilterImp::NewEncodeStream(GStreamSource source) {
    return std::make_unique<GHexEncode>(std::move(source), true);
}

std::unique_ptr<GInStream> GAASCIIHexFilterImp::NewDecodeStream(GStreamSource source) {
    return std::make_unique<GHexDecode>(std::move(source));
}

std::unique_ptr<GInStream> GAASCII85FilterImp::NewEncodeStream(GStreamSource source) {
    return std::make_unique<GASCII85Encode>(std::move(source));
}

std::unique_ptr<GInStream> GAASCII85FilterImp::NewDecodeStream(GStreamSource source) {
    return std::make_unique<GASCII85Decode>(std::move(source));
}

std::unique_ptr<GInStream> GARunLengthFilterImp::NewEncodeStream(GStreamSource source) {
    return std::make_unique<GRunLengthEncode>(std::move(source));
}

std::unique_ptr<GInStream> GARunLengthFilterImp::NewDecodeStream(GStreamSource source) {
    return std::make_unique<GRunLengthDecode>(std::move(source));
}

GAFilter GACCITTFilterImp::Create(int32_t k, bool endOfLine, bool encodedByteAlign, int32_t columns, int32_t rows,
                                  bool endOfBlock, bool blackIs1, int32_t damagedRowsBeforeError) {
    auto* const filter = new GACCITTFilterImp;
    filter->parameters_ = {k, endOfLine, encodedByteAlign, columns, rows, endOfBlock, blackIs1, damagedRowsBeforeError};
    return GAFilter(filter);
}

GAFilter GACCITTFilterImp::CreateFromParams(const GADict& decodeParms) {
    GAFilter filter(new GACCITTFilterImp);
    filter.ReadParams(decodeParms);
    return filter;
}

std::unique_ptr<GInStream> GACCITTFilterImp::NewEncodeStream(GStreamSource source) {
    return std::make_unique<GCCITTEncode>(std::move(source), parameters_);
}

std::unique_ptr<GInStream> GACCITTFilterImp::NewDecodeStream(GStreamSource source) {
    return std::make_unique<GCCITTDecode>(std::move(source), parameters_);
}

void GACCITTFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WriteIfNot(0, decodeParms, "K", parameters_.K);
    WriteFlagIfNot(false, decodeParms, "EndOfLine", parameters_.EndOfLine);
    WriteFlagIfNot(false, decodeParms, "EncodedByteAlign", parameters_.EncodedByteAlign);
    WriteIfNot(1728, decodeParms, "Columns", parameters_.Columns);
    WriteIfNot(0, decodeParms, "Rows", parameters_.Rows);
    WriteFlagIfNot(true, decodeParms, "EndOfBlock", parameters_.EndOfBlock);
    WriteFlagIfNot(false, decodeParms, "BlackIs1", parameters_.BlackIs1);
    WriteIfNot(0, decodeParms, "DamagedRowsBeforeError", parameters_.DamagedRowsBeforeError);
}

void GACCITTFilterImp::ReadParams(const GADict& decodeParms) {
    static const GNameKey kK("K"), kEndOfLine("EndOfLine"), kEncodedByteAlign("EncodedByteAlign"), kColumns("Columns"),
        kRows("Rows"), kEndOfBlock("EndOfBlock"), kBlackIs1("BlackIs1"), kDamagedRows("DamagedRowsBeforeError");
    Read(decodeParms, kK, parameters_.K);
    Read(decodeParms, kEndOfLine, parameters_.EndOfLine);
    Read(decodeParms, kEncodedByteAlign, parameters_.EncodedByteAlign);
    Read(decodeParms, kColumns, parameters_.Columns);
    Read(decodeParms, kRows, parameters_.Rows);
    Read(decodeParms, kEndOfBlock, parameters_.EndOfBlock);
    Read(decodeParms, kBlackIs1, parameters_.BlackIs1);
    Read(decodeParms, kDamagedRows, parameters_.DamagedRowsBeforeError);
}

GAFilter GADCTFilterImp::Create(int32_t colorTransform, int32_t width, int32_t height, int32_t components,
                                int32_t quality) {
    auto* const filter = new GADCTFilterImp;
    filter->decodingColorTransform_ = filter->encodingColorTransform_ = colorTransform;
    filter->width_ = width;
    filter->height_ = height;
    filter->components_ = components;
    filter->quality_ = quality;
    return GAFilter(filter);
}

std::unique_ptr<GInStream> GADCTFilterImp::NewEncodeStream(GStreamSource source) {
    return std::make_unique<GDCTEncode>(std::move(source), width_, height_, components_, encodingColorTransform_,
                                        quality_);
}

std::unique_ptr<GInStream> GADCTFilterImp::NewDecodeStream(GStreamSource source) {
    return std::make_unique<GDCTDecode>(std::move(source), decodingColorTransform_);
}

void GADCTFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WriteIfNot(-1, decodeParms, "ColorTransform", decodingColorTransform_);
}

void GADCTFilterImp::WriteAllParams(const GADict& dict) const {
    dict.Clear();
    Write(dict, "Colors", components_);
    Write(dict, "Rows", height_);
    Write(dict, "Columns", width_);
    const int32_t quality = std::clamp(quality_, 1, 95);
    Write(dict, "QFactor", quality < 50 ? 50.0 / quality : 2 - 0.02 * quality);
}

void GADCTFilterImp::ReadParams(const GADict& decodeParms) {
    static const GNameKey kColorTransform("ColorTransform");
    int32_t value = -1;
    Read(decodeParms, kColorTransform, value);
    if (value == 0 || value == 1) decodingColorTransform_ = value;
}

GAFilter GAFlateFilterImp::Create(int32_t predictor, int32_t columns, int32_t colors, int32_t bitsPerComponent) {
    auto* const filter = new GAFlateFilterImp;
    filter->predictor_ = predictor;
    filter->columns_ = columns;
    filter->colors_ = colors;
    filter->bitsPerComponent_ = bitsPerComponent;
    return GAFilter(filter);
}

GAFilter GAFlateFilterImp::CreateFromParams(const GADict& decodeParms) {
    GAFilter filter(new GAFlateFilterImp);
    filter.ReadParams(decodeParms);
    return filter;
}

std::unique_ptr<GInStream> GAFlateFilterImp::NewEncodeStream(GStreamSource source) {
    // Choosing the best filter for each row is not offered; the parameters written afterwards must say so.
    if (predictor_ == kPNGOptimum) predictor_ = kNoPredictor;
    if (predictor_ == kNoPredictor) return EncodeAsFlate(std::move(source));
    if (predictor_ == kTIFF)
        return EncodeAsFlate(
            std::make_unique<GTIFFPred2Encode>(std::move(source), columns_, colors_, bitsPerComponent_));
    if (predictor_ < kPNGNone || predictor_ > kPNGOptimum) throw GSimpleException(kErrorInvalidData);
    const auto filter = static_cast<GPNGFilter>(predictor_ - kPNGNone);
    return EncodeAsFlate(std::make_unique<GPNGEncode>(filter, std::move(source), columns_, colors_, bitsPerComponent_));
}

std::unique_ptr<GInStream> GAFlateFilterImp::NewDecodeStream(GStreamSource source) {
    return UndoPredictor(std::make_unique<GFlateDecode>(std::move(source)), predictor_, columns_, colors_,
                         bitsPerComponent_);
}

void GAFlateFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WritePredictor(decodeParms, predictor_, columns_, colors_, bitsPerComponent_);
}

void GAFlateFilterImp::ReadParams(const GADict& decodeParms) {
    ReadPredictor(decodeParms, predictor_, columns_, colors_, bitsPerComponent_);
}

GAFilter GALZWFilterImp::Create(int32_t predictor, int32_t colors, int32_t bitsPerComponent, int32_t columns,
                                int32_t earlyChange) {
    auto* const filter = new GALZWFilterImp;
    filter->predictor_ = predictor;
    filter->colors_ = colors;
    filter->bitsPerComponent_ = bitsPerComponent;
    filter->columns_ = columns;
    filter->earlyChange_ = earlyChange;
    return GAFilter(filter);
}

GAFilter GALZWFilterImp::CreateFromParams(const GADict& decodeParms) {
    GAFilter filter(new GALZWFilterImp);
    filter.ReadParams(decodeParms);
    return filter;
}

std::unique_ptr<GInStream> GALZWFilterImp::NewEncodeStream(GStreamSource source) {
    return EncodeAsFlate(std::move(source));
}

std::unique_ptr<GInStream> GALZWFilterImp::NewDecodeStream(GStreamSource source) {
    return UndoPredictor(std::make_unique<GLZWDecode>(std::move(source), earlyChange_ != 0), predictor_, columns_,
                         colors_, bitsPerComponent_);
}

void GALZWFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WritePredictor(decodeParms, predictor_, columns_, colors_, bitsPerComponent_);
    WriteIfNot(1, decodeParms, "EarlyChange", earlyChange_);
}

void GALZWFilterImp::ReadParams(const GADict& decodeParms) {
    static const GNameKey kEarlyChange("EarlyChange");
    ReadPredictor(decodeParms, predictor_, columns_, colors_, bitsPerComponent_);
    Read(decodeParms, kEarlyChange, earlyChange_);
}

std::unique_ptr<GInStream> GAJBIG2FilterImp::NewEncodeStream(GStreamSource source) {
    return EncodeAsFlate(std::move(source));
}

std::unique_ptr<GInStream> GAJBIG2FilterImp::NewDecodeStream(GStreamSource source) {
    if (globals_.IsEmpty()) return std::make_unique<GJBIG2Decode>(std::move(source));
    return std::make_unique<GJBIG2Decode>(std::move(source), std::make_unique<GMemoryInStream>(GBuffer(globals_)));
}

void GAJBIG2FilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    if (globals_.IsEmpty()) return;
    const GADict dict(decodeParms.GetDoc(), GAStorage::Direct);
    decodeParms.Put(GNameKey("JBIG2Globals"), GAStream(decodeParms.GetDoc(), dict, globals_, {}, false));
}

void GAJBIG2FilterImp::ReadParams(const GADict& decodeParms) {
    static const GNameKey kGlobals("JBIG2Globals");
    // Globals are no images. A stream that names itself as its globals would be opened for ever.
    static thread_local bool opening = false;
    if (!decodeParms.Has(kGlobals) || opening) return;
    struct Guard {
        Guard() { opening = true; }
        ~Guard() { opening = false; }
    } const guard;
    GAReadUpToDamage(*decodeParms.GetStream(kGlobals).GetStream(true), globals_);
}

GAFilter GAJPXFilterImp::Create(const int32_t size[2], int32_t components, int32_t bitsPerComponent, double rate,
                                bool lossless) {
    auto* const filter = new GAJPXFilterImp;
    filter->SetSize(size);
    filter->components_ = components;
    filter->bitsPerComponent_ = bitsPerComponent;
    filter->rate_ = rate;
    filter->lossless_ = lossless;
    return GAFilter(filter);
}

void GAJPXFilterImp::SetSize(const int32_t size[2]) {
    width_ = size[0];
    height_ = size[1];
}

void GAJPXFilterImp::SetColorSpace(int32_t code, const GBuffer& iccProfile) {
    colorSpace_ = code;
    iccProfile_ = iccProfile;
}

std::unique_ptr<GInStream> GAJPXFilterImp::NewEncodeStream(GStreamSource source) {
    if (width_ < 1 || height_ < 1 || components_ < 1 || bitsPerComponent_ < 1) {
        throw GSimpleException(kErrorInvalidDataToEncode);
    }
    GJPXHeader header;
    header.width = static_cast<uint32_t>(width_);
    header.height = static_cast<uint32_t>(height_);
    header.components = static_cast<uint16_t>(components_);
    header.bitDepth = static_cast<uint8_t>(bitsPerComponent_);
    header.SetColorSpecs(colorSpace_, iccProfile_);
    GJPXEncodeParams params;
    params.Init(rate_);
    params.lossy = !lossless_;
    return std::make_unique<GANativeJPXEncodeStream>(std::move(source), header, params);
}

std::unique_ptr<GInStream> GAJPXFilterImp::NewDecodeStream(GStreamSource source) {
    auto stream = std::make_unique<GANativeJPXDecodeStream>(std::move(source));
    const GJPXHeader& header = *stream->GetHeader();
    width_ = static_cast<int32_t>(header.width);
    height_ = static_cast<int32_t>(header.height);
    components_ = header.components;
    bitsPerComponent_ = header.bitDepth;
    colorSpace_ = header.GetEnumeratedColorSpace();
    iccProfile_ = colorSpace_ == 0 ? header.GetICCProfile() : GBuffer();
    rate_ = 1;
    lossless_ = true;
    return stream;
}

void GAJPXFilterImp::WriteAllParams(const GADict& dict) const {
    const GADoc doc = dict.GetDoc();
    const GAStorage storage = GetStorageIn(dict);
    dict.Clear();
    dict.Put(GNameKey("ColorTransform"), GABool(doc, false, storage));
    dict.Put(GNameKey("EncodeLosslessly"), GABool(doc, lossless_, storage));
    Write(dict, "Quality", lossless_ ? 100 : std::max(static_cast<int32_t>(rate_ * 30), 1));
    Write(dict, "ResProgressionSize", 5);
    Write(dict, "Width", width_);
    Write(dict, "Height", height_);
    Write(dict, "Colors", components_);
    Write(dict, "BitsPerComponent", bitsPerComponent_);
    Write(dict, "TileHeight", 256);
    Write(dict, "TileWidth", 256);

    // The enumerated colour spaces of JPEG 2000: CMYK, CIELab, sRGB and grey.
    const bool isEnumerated = colorSpace_ == 12 || colorSpace_ == 14 || colorSpace_ == 16 || colorSpace_ == 17;
    const int32_t byComponents = components_ == 2 || components_ == 4 ? 12 : components_ == 3 ? 16 : 17;
    const GADict method(doc, storage);
    Write(method, "Method", isEnumerated ? colorSpace_ : byComponents);
    const GAArray colorSpace(doc, storage);
    colorSpace.Append(method);
    dict.Put(GNameKey("ColorSpace"), colorSpace);
}
