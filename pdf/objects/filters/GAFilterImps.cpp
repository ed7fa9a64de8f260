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
#include "pdf/objects/values/GAValues.h"

namespace {

constexpr int32_t kFlateLevel = 6;

// The values of "Predictor".
enum Predictor : int32_t { kNoPredictor = 1, kTIFF = 2, kPNGNone = 10, kPNGOptimum = 15 };

void Read(const GADict& params, GNameKey key, int32_t& number) {
    const GAObject value = params.Get(key);
    if (value.GetType() == GAType::Number) number = value.ToNumber().GetInt();
}

void Read(const GADict& params, GNameKey key, bool& flag) {
    const GAObject value = params.Get(key);
    if (value.GetType() == GAType::Bool) flag = value.ToBool().Get();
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
    filter->_parameters = {k, endOfLine, encodedByteAlign, columns, rows, endOfBlock, blackIs1, damagedRowsBeforeError};
    return GAFilter(filter);
}

GAFilter GACCITTFilterImp::CreateFromParams(const GADict& decodeParms) {
    GAFilter filter(new GACCITTFilterImp);
    filter.ReadParams(decodeParms);
    return filter;
}

std::unique_ptr<GInStream> GACCITTFilterImp::NewEncodeStream(GStreamSource source) {
    return std::make_unique<GCCITTEncode>(std::move(source), _parameters);
}

std::unique_ptr<GInStream> GACCITTFilterImp::NewDecodeStream(GStreamSource source) {
    return std::make_unique<GCCITTDecode>(std::move(source), _parameters);
}

void GACCITTFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WriteIfNot(0, decodeParms, "K", _parameters.K);
    WriteFlagIfNot(false, decodeParms, "EndOfLine", _parameters.EndOfLine);
    WriteFlagIfNot(false, decodeParms, "EncodedByteAlign", _parameters.EncodedByteAlign);
    WriteIfNot(1728, decodeParms, "Columns", _parameters.Columns);
    WriteIfNot(0, decodeParms, "Rows", _parameters.Rows);
    WriteFlagIfNot(true, decodeParms, "EndOfBlock", _parameters.EndOfBlock);
    WriteFlagIfNot(false, decodeParms, "BlackIs1", _parameters.BlackIs1);
    WriteIfNot(0, decodeParms, "DamagedRowsBeforeError", _parameters.DamagedRowsBeforeError);
}

void GACCITTFilterImp::ReadParams(const GADict& decodeParms) {
    static const GNameKey kK("K"), kEndOfLine("EndOfLine"), kEncodedByteAlign("EncodedByteAlign"), kColumns("Columns"),
        kRows("Rows"), kEndOfBlock("EndOfBlock"), kBlackIs1("BlackIs1"), kDamagedRows("DamagedRowsBeforeError");
    Read(decodeParms, kK, _parameters.K);
    Read(decodeParms, kEndOfLine, _parameters.EndOfLine);
    Read(decodeParms, kEncodedByteAlign, _parameters.EncodedByteAlign);
    Read(decodeParms, kColumns, _parameters.Columns);
    Read(decodeParms, kRows, _parameters.Rows);
    Read(decodeParms, kEndOfBlock, _parameters.EndOfBlock);
    Read(decodeParms, kBlackIs1, _parameters.BlackIs1);
    Read(decodeParms, kDamagedRows, _parameters.DamagedRowsBeforeError);
}

GAFilter GADCTFilterImp::Create(int32_t colorTransform, int32_t width, int32_t height, int32_t components,
                                int32_t quality) {
    auto* const filter = new GADCTFilterImp;
    filter->_decodingColorTransform = filter->_encodingColorTransform = colorTransform;
    filter->_width = width;
    filter->_height = height;
    filter->_components = components;
    filter->_quality = quality;
    return GAFilter(filter);
}

std::unique_ptr<GInStream> GADCTFilterImp::NewEncodeStream(GStreamSource source) {
    return std::make_unique<GDCTEncode>(std::move(source), _width, _height, _components, _encodingColorTransform,
                                        _quality);
}

std::unique_ptr<GInStream> GADCTFilterImp::NewDecodeStream(GStreamSource source) {
    return std::make_unique<GDCTDecode>(std::move(source), _decodingColorTransform);
}

void GADCTFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WriteIfNot(-1, decodeParms, "ColorTransform", _decodingColorTransform);
}

void GADCTFilterImp::WriteAllParams(const GADict& dict) const {
    dict.Clear();
    Write(dict, "Colors", _components);
    Write(dict, "Rows", _height);
    Write(dict, "Columns", _width);
    const int32_t quality = std::clamp(_quality, 1, 95);
    Write(dict, "QFactor", quality < 50 ? 50.0 / quality : 2 - 0.02 * quality);
}

void GADCTFilterImp::ReadParams(const GADict& decodeParms) {
    static const GNameKey kColorTransform("ColorTransform");
    int32_t value = -1;
    Read(decodeParms, kColorTransform, value);
    if (value == 0 || value == 1) _decodingColorTransform = value;
}

GAFilter GAFlateFilterImp::Create(int32_t predictor, int32_t columns, int32_t colors, int32_t bitsPerComponent) {
    auto* const filter = new GAFlateFilterImp;
    filter->_predictor = predictor;
    filter->_columns = columns;
    filter->_colors = colors;
    filter->_bitsPerComponent = bitsPerComponent;
    return GAFilter(filter);
}

GAFilter GAFlateFilterImp::CreateFromParams(const GADict& decodeParms) {
    GAFilter filter(new GAFlateFilterImp);
    filter.ReadParams(decodeParms);
    return filter;
}

std::unique_ptr<GInStream> GAFlateFilterImp::NewEncodeStream(GStreamSource source) {
    // Choosing the best filter for each row is not offered; the parameters written afterwards must say so.
    if (_predictor == kPNGOptimum) _predictor = kNoPredictor;
    if (_predictor == kNoPredictor) return EncodeAsFlate(std::move(source));
    if (_predictor == kTIFF)
        return EncodeAsFlate(
            std::make_unique<GTIFFPred2Encode>(std::move(source), _columns, _colors, _bitsPerComponent));
    if (_predictor < kPNGNone || _predictor > kPNGOptimum) throw GSimpleException(kErrorInvalidData);
    const auto filter = static_cast<GPNGFilter>(_predictor - kPNGNone);
    return EncodeAsFlate(std::make_unique<GPNGEncode>(filter, std::move(source), _columns, _colors, _bitsPerComponent));
}

std::unique_ptr<GInStream> GAFlateFilterImp::NewDecodeStream(GStreamSource source) {
    return UndoPredictor(std::make_unique<GFlateDecode>(std::move(source)), _predictor, _columns, _colors,
                         _bitsPerComponent);
}

void GAFlateFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WritePredictor(decodeParms, _predictor, _columns, _colors, _bitsPerComponent);
}

void GAFlateFilterImp::ReadParams(const GADict& decodeParms) {
    ReadPredictor(decodeParms, _predictor, _columns, _colors, _bitsPerComponent);
}

GAFilter GALZWFilterImp::Create(int32_t predictor, int32_t colors, int32_t bitsPerComponent, int32_t columns,
                                int32_t earlyChange) {
    auto* const filter = new GALZWFilterImp;
    filter->_predictor = predictor;
    filter->_colors = colors;
    filter->_bitsPerComponent = bitsPerComponent;
    filter->_columns = columns;
    filter->_earlyChange = earlyChange;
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
    return UndoPredictor(std::make_unique<GLZWDecode>(std::move(source), _earlyChange != 0), _predictor, _columns,
                         _colors, _bitsPerComponent);
}

void GALZWFilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    WritePredictor(decodeParms, _predictor, _columns, _colors, _bitsPerComponent);
    WriteIfNot(1, decodeParms, "EarlyChange", _earlyChange);
}

void GALZWFilterImp::ReadParams(const GADict& decodeParms) {
    static const GNameKey kEarlyChange("EarlyChange");
    ReadPredictor(decodeParms, _predictor, _columns, _colors, _bitsPerComponent);
    Read(decodeParms, kEarlyChange, _earlyChange);
}

std::unique_ptr<GInStream> GAJBIG2FilterImp::NewEncodeStream(GStreamSource source) {
    return EncodeAsFlate(std::move(source));
}

std::unique_ptr<GInStream> GAJBIG2FilterImp::NewDecodeStream(GStreamSource source) {
    if (_globals.IsEmpty()) return std::make_unique<GJBIG2Decode>(std::move(source));
    return std::make_unique<GJBIG2Decode>(std::move(source), std::make_unique<GMemoryInStream>(GBuffer(_globals)));
}

void GAJBIG2FilterImp::WriteParams(const GADict& decodeParms) const {
    decodeParms.Clear();
    if (_globals.IsEmpty()) return;
    const GADict dict(decodeParms.GetDoc(), GAStorage::Direct);
    decodeParms.Put(GNameKey("JBIG2Globals"), GAStream(decodeParms.GetDoc(), dict, _globals, {}, false));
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
    decodeParms.GetStream(kGlobals).GetData(_globals);
}

GAFilter GAJPXFilterImp::Create(const int32_t size[2], int32_t components, int32_t bitsPerComponent, double rate,
                                bool lossless) {
    auto* const filter = new GAJPXFilterImp;
    filter->SetSize(size);
    filter->_components = components;
    filter->_bitsPerComponent = bitsPerComponent;
    filter->_rate = rate;
    filter->_lossless = lossless;
    return GAFilter(filter);
}

void GAJPXFilterImp::SetSize(const int32_t size[2]) {
    _width = size[0];
    _height = size[1];
}

void GAJPXFilterImp::SetColorSpace(int32_t code, const GBuffer& iccProfile) {
    _colorSpace = code;
    _iccProfile = iccProfile;
}

std::unique_ptr<GInStream> GAJPXFilterImp::NewEncodeStream(GStreamSource source) {
    if (_width < 1 || _height < 1 || _components < 1 || _bitsPerComponent < 1) {
        throw GSimpleException(kErrorInvalidDataToEncode);
    }
    GJPXHeader header;
    header.width = static_cast<uint32_t>(_width);
    header.height = static_cast<uint32_t>(_height);
    header.components = static_cast<uint16_t>(_components);
    header.bitDepth = static_cast<uint8_t>(_bitsPerComponent);
    header.SetColorSpecs(_colorSpace, _iccProfile);
    GJPXEncodeParams params;
    params.Init(_rate);
    params.lossy = !_lossless;
    return std::make_unique<GANativeJPXEncodeStream>(std::move(source), header, params);
}

std::unique_ptr<GInStream> GAJPXFilterImp::NewDecodeStream(GStreamSource source) {
    auto stream = std::make_unique<GANativeJPXDecodeStream>(std::move(source));
    const GJPXHeader& header = *stream->GetHeader();
    _width = static_cast<int32_t>(header.width);
    _height = static_cast<int32_t>(header.height);
    _components = header.components;
    _bitsPerComponent = header.bitDepth;
    _colorSpace = header.GetEnumeratedColorSpace();
    _iccProfile = _colorSpace == 0 ? header.GetICCProfile() : GBuffer();
    _rate = 1;
    _lossless = true;
    return stream;
}

void GAJPXFilterImp::WriteAllParams(const GADict& dict) const {
    const GADoc doc = dict.GetDoc();
    const GAStorage storage = GetStorageIn(dict);
    dict.Clear();
    dict.Put(GNameKey("ColorTransform"), GABool(doc, false, storage));
    dict.Put(GNameKey("EncodeLosslessly"), GABool(doc, _lossless, storage));
    Write(dict, "Quality", _lossless ? 100 : std::max(static_cast<int32_t>(_rate * 30), 1));
    Write(dict, "ResProgressionSize", 5);
    Write(dict, "Width", _width);
    Write(dict, "Height", _height);
    Write(dict, "Colors", _components);
    Write(dict, "BitsPerComponent", _bitsPerComponent);
    Write(dict, "TileHeight", 256);
    Write(dict, "TileWidth", 256);

    // The enumerated colour spaces of JPEG 2000: CMYK, CIELab, sRGB and grey.
    const bool isEnumerated = _colorSpace == 12 || _colorSpace == 14 || _colorSpace == 16 || _colorSpace == 17;
    const int32_t byComponents = _components == 2 || _components == 4 ? 12 : _components == 3 ? 16 : 17;
    const GADict method(doc, storage);
    Write(method, "Method", isEnumerated ? _colorSpace : byComponents);
    const GAArray colorSpace(doc, storage);
    colorSpace.Append(method);
    dict.Put(GNameKey("ColorSpace"), colorSpace);
}
