#include "pdf/objects/filters/GANativeJPXDecodeStream.h"

#include <algorithm>
#include <bit>
#include <string_view>
#include <vector>

#include "filters/jpx/GJPXCost.h"
#include "filters/jpx/GJPXParser.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/messages/GLimitException.h"
#include "foundation/streams/GFilterOutput.h"
#include "foundation/streams/GPartBeforeDamage.h"
#include "pdf/objects/filters/GOpenJPEG.h"

namespace {

// Code streams begin with these two markers, whatever stands around them.
constexpr std::string_view kStartOfCodeStream = "\xff\x4f\xff\x51";
constexpr int32_t kMaxBits = 16;

// How often the image can be halved: as often as all of its components can.
int32_t CountLevels(opj_codec_t* codec, uint32_t components) {
    opj_codestream_info_v2_t* info = opj_get_cstr_info(codec);
    if (!info) return 0;
    uint32_t resolutions = OPJ_J2K_MAXRLVLS;
    for (uint32_t i = 0; i < components && info->m_default_tile_info.tccp_info; ++i) {
        resolutions = std::min(resolutions, info->m_default_tile_info.tccp_info[i].numresolutions);
    }
    opj_destroy_cstr_info(&info);
    return resolutions == 0 ? 0 : static_cast<int32_t>(resolutions) - 1;
}

// A header of a few bytes can claim any size. Takes what it asks for from the memory that is left for the image.
void Reserve(int64_t bytes, int64_t& left) {
    if (bytes > left) throw GLimitException();
    left -= bytes;
    GWorkBudget::SpendDecodedBytes(bytes);
}

// Each sample is there as the decoder's number and as one or two bytes of ours.
int64_t CountSampleBytes(const opj_image_t& picture, int32_t levels) {
    constexpr int64_t kSampleBytes = sizeof(OPJ_INT32) + 2;
    int64_t samples = 0;
    for (uint32_t i = 0; i < picture.numcomps; ++i) {
        const opj_image_comp_t& component = picture.comps[i];
        samples += ((int64_t{component.w} >> levels) + 1) * ((int64_t{component.h} >> levels) + 1);
    }
    return samples * kSampleBytes;
}

// levels: the wish, and what came of it. Null when the decoder fails.
GJPXPicture DecodePicture(GBuffer& codeStream, int64_t memoryLeft, bool isStrict, bool mayShrink, int32_t& levels) {
    Reserve(GEstimateJPXRecordBytes(codeStream), memoryLeft);
    GJPXMemory memory(codeStream);
    const GJPXStream stream = memory.Open(true);
    const GJPXCodec codec(opj_create_decompress(OPJ_CODEC_J2K));
    opj_dparameters_t parameters;
    opj_set_default_decoder_parameters(&parameters);
    if (!codec || !opj_setup_decoder(codec.get(), &parameters)) throw GMemoryException();

    opj_image_t* read = nullptr;
    const bool hasHeader = opj_read_header(stream.get(), codec.get(), &read);
    GJPXPicture picture(read);
    if (!hasHeader || !picture) return nullptr;
    if (picture->numcomps == 0) throw GSimpleException(kErrorInvalidData);
    const int32_t mostLevels = CountLevels(codec.get(), picture->numcomps);
    levels = std::min(levels, mostLevels);
    while (mayShrink && levels < mostLevels && CountSampleBytes(*picture, levels) > memoryLeft) ++levels;
    Reserve(CountSampleBytes(*picture, levels), memoryLeft);
    // Data that are cut off are taken as they are only where no resolution is left out: where it passes over packets,
    // OpenJPEG would go on behind the end of its memory.
    opj_decoder_set_strict_mode(codec.get(), isStrict || levels > 0);
    if (levels > 0 && (!opj_set_decoded_resolution_factor(codec.get(), static_cast<uint32_t>(levels)) ||
                       !opj_set_decode_area(codec.get(), picture.get(), 0, 0, 0, 0))) {
        return nullptr;
    }
    if (!opj_decode(codec.get(), stream.get(), picture.get())) return nullptr;
    opj_end_decompress(codec.get(), stream.get());
    const bool whole = std::all_of(picture->comps, picture->comps + picture->numcomps,
                                   [](const opj_image_comp_t& component) { return component.data && component.w; });
    return whole ? std::move(picture) : nullptr;
}

// Puts zeros, which stand for packets without data, and the marker of the end behind the first length bytes.
void EndCodeStream(GBuffer& codeStream, int32_t length, int32_t zeros) {
    codeStream.SetLength(length);
    uint8_t* const end = std::fill_n(GExtend(codeStream, zeros + 2), zeros, uint8_t{0});
    end[0] = 0xff;
    end[1] = 0xd9;
}

// Many images lack the marker of their end, so they all get one. Without it, the decoder would also go on behind its
// memory where a tile-part ends with its header. What it refuses for other damage is decoded again with lengths and
// counts left open: a small version, for which it must stay strict, with zeros in place of what is cut off; the full
// size, where these would show as grain, without them.
GJPXPicture DecodeTolerantly(GBuffer& codeStream, bool mayShrink, int32_t& levels) {
    const int32_t length = codeStream.GetLength();
    const int64_t memory = std::max(kMaxImageMemory, length * kMaxMemoryPerByte);
    EndCodeStream(codeStream, length, 0);
    GJPXPicture picture = DecodePicture(codeStream, memory, true, mayShrink, levels);
    if (picture) return picture;
    GLeaveJPXTilePartsOpen(codeStream);
    if (levels > 0) {
        EndCodeStream(codeStream, length, static_cast<int32_t>(std::min(int64_t{length} * 4, kMaxJPXFilling)));
        picture = DecodePicture(codeStream, memory, true, mayShrink, levels);
        if (picture) return picture;
        EndCodeStream(codeStream, length, 0);
        levels = 0;
    }
    picture = DecodePicture(codeStream, memory, false, mayShrink, levels);
    if (!picture) throw GSimpleException(kErrorInvalidData);
    return picture;
}

// One component, stretched to the size of the first and brought to its depth.
class Plane {
  public:
    Plane(const opj_image_comp_t& component, const opj_image_comp_t& first, int32_t bits)
        : component_(component),
          shift_(bits - static_cast<int32_t>(component.prec)),
          offset_(component.sgnd ? 1 << (component.prec - 1) : 0),
          highest_((1 << bits) - 1),
          columns_(component.w == first.w ? 0 : first.w),
          rows_(first.h) {}

    void SetRow(uint32_t y) { row_ = component_.data + int64_t{y} * component_.h / rows_ * component_.w; }
    uint32_t Get(uint32_t x) const {
        const int32_t value = row_[columns_ ? int64_t{x} * component_.w / columns_ : x] + offset_;
        return static_cast<uint32_t>(std::clamp(shift_ < 0 ? value >> -shift_ : value << shift_, 0, highest_));
    }

  private:
    const opj_image_comp_t& component_;
    int32_t shift_;
    int32_t offset_;
    int32_t highest_;
    uint32_t columns_;  // 0 when the widths agree
    uint32_t rows_;
    const OPJ_INT32* row_ = nullptr;
};

// Luminance and two colour differences, which PDF doesn't know as colours.
bool IsYCC(const GJPXHeader& header) {
    constexpr int32_t kYCC = 18;
    return header.colorSpecs && !header.colorSpecs->IsEmpty() && header.colorSpecs->GetFirst().method == 1 &&
           header.colorSpecs->GetFirst().enumeratedColorSpace == kYCC;
}

void ConvertYCCToRGB(uint32_t* pixel, uint32_t highest) {
    const double y = pixel[0], middle = (highest + 1) / 2;
    const double cb = pixel[1] - middle, cr = pixel[2] - middle;
    const auto store = [highest](double value) {
        return static_cast<uint32_t>(std::clamp(value + 0.5, 0.0, static_cast<double>(highest)));
    };
    pixel[0] = store(y + 1.402 * cr);
    pixel[1] = store(y - 0.344136 * cb - 0.714136 * cr);
    pixel[2] = store(y + 1.772 * cb);
}

// The index stands in the first component. A mapping tells which column of the palette a component has.
void LookUpColor(const GJPXHeader& header, std::vector<uint32_t>& pixel) {
    const int32_t entry = std::min<int32_t>(pixel[0], header.paletteEntries - 1) * header.paletteColumns;
    for (int32_t i = 0; i < header.paletteColumns; ++i) {
        const int32_t column = i < header.componentMappings.GetCount() ? header.componentMappings[i].paletteColumn : i;
        pixel[i] = header.paletteData[entry + column % header.paletteColumns] & ((1u << header.bitDepth) - 1);
    }
}

void PackSamples(const opj_image_t& picture, const GJPXHeader& header, bool appliesPalette, GBuffer& out) {
    const opj_image_comp_t& first = picture.comps[0];
    const int32_t bits = header.bitDepth;
    std::vector<Plane> planes;
    for (uint32_t i = 0; i < picture.numcomps; ++i) planes.emplace_back(picture.comps[i], first, bits);
    if (appliesPalette && planes.size() != 1) throw GSimpleException(kErrorInvalidData);
    std::vector<uint32_t> pixel(appliesPalette ? header.paletteColumns : planes.size());
    const bool isYCC = pixel.size() >= 3 && IsYCC(header);
    const int32_t rowSize = GRowSize(first.w, static_cast<int64_t>(pixel.size()), bits);
    for (uint32_t y = 0; y < first.h; ++y) {
        uint8_t* byte = GExtend(out, rowSize);
        uint32_t pending = 0;
        int32_t pendingBits = 0;
        for (Plane& plane : planes) plane.SetRow(y);
        for (uint32_t x = 0; x < first.w; ++x) {
            std::transform(planes.begin(), planes.end(), pixel.begin(),
                           [x](const Plane& plane) { return plane.Get(x); });
            if (appliesPalette) LookUpColor(header, pixel);
            if (isYCC) ConvertYCCToRGB(pixel.data(), (1u << bits) - 1);
            for (const uint32_t sample : pixel) {
                pending = pending << bits | sample;
                for (pendingBits += bits; pendingBits >= 8;) {
                    *byte++ = static_cast<uint8_t>(pending >> (pendingBits -= 8));
                }
            }
        }
        if (pendingBits > 0) *byte = static_cast<uint8_t>(pending << (8 - pendingBits));
    }
}

// The code stream alone, for files whose boxes can't be followed.
std::unique_ptr<GBuffer> FindCodeStream(GInStream& source) {
    auto data = std::make_unique<GBuffer>();
    GBuffer chunk;
    source.Reset();
    while (data->GetLength() < kMaxDataInMemory && source.Read(chunk, 1 << 20) > 0) *data += chunk;
    const size_t start = data->GetView().find(kStartOfCodeStream);
    if (start == std::string_view::npos) throw GSimpleException(kErrorInvalidData);
    data->Erase(0, static_cast<int32_t>(start));
    return data;
}

}  // namespace

GANativeJPXDecodeStream::GANativeJPXDecodeStream(GStreamSource encoded) {
    std::unique_ptr<GInStream> stream;
    GPartBeforeDamage source(*encoded);
    try {
        const GJPXParser parser(source, stream);
        if (parser.IsValid()) header_ = parser.GetHeader();
    } catch (const GSimpleException&) {
    }
    if (header_ && stream) {
        codeStream_ = std::make_shared<GBuffer>();
        stream->Read(*codeStream_, INT32_MAX);
    } else {
        if (!header_) header_ = GMakeShared<GJPXHeader>();
        codeStream_ = FindCodeStream(source);
    }
    failure_ = source.GetFailure();

    // What the boxes claim doesn't matter to the decoder. The sizes stand behind the marker, its length and a profile:
    // right, bottom, left and top edge, the tiles' size and place, the number of components and the first one's depth.
    const auto number = [this](int32_t place, int32_t size) {
        return static_cast<uint32_t>(GReadBigEndian(codeStream_->GetBytes() + place, size));
    };
    if (codeStream_->GetLength() < 43) throw GSimpleException(kErrorInvalidData);
    header_->width = number(8, 4) - number(16, 4);
    header_->height = number(12, 4) - number(20, 4);
    header_->components = static_cast<uint16_t>(number(40, 2));
    header_->bitDepth = static_cast<uint8_t>(std::min((number(42, 1) & 0x7f) + 1, uint32_t{kMaxBits}));
    if (header_->width - 1 >= kMaxImageSide || header_->height - 1 >= kMaxImageSide) {
        throw GSimpleException(kErrorInvalidData);
    }
}

void GANativeJPXDecodeStream::ApplyPalette() {
    const int32_t bytes = header_->paletteEntries * header_->paletteColumns;
    if (image_ || header_->components != 1 || header_->bitDepth > 8 || header_->paletteColumns > 4) return;
    if (bytes == 0 || header_->paletteData.GetLength() < bytes) return;
    header_->components = header_->paletteColumns;
    appliesPalette_ = true;
}

void GANativeJPXDecodeStream::SetReduction(int32_t denominator) {
    if (image_) return;
    levels_ = std::bit_width(static_cast<uint32_t>(std::max(denominator, 1))) - 1;
    mayShrink_ = true;
}

int32_t GANativeJPXDecodeStream::GetReduction() {
    return 1 << Decode().levels;
}

int32_t GANativeJPXDecodeStream::GetDeliveredWidth() {
    return Decode().width;
}

int32_t GANativeJPXDecodeStream::GetDeliveredHeight() {
    return Decode().height;
}

const GANativeJPXDecodeStream::Image& GANativeJPXDecodeStream::Decode() {
    if (image_) return *image_;
    // Given up after a failure, which would cost the same again.
    const std::shared_ptr<GBuffer> codeStream = std::move(codeStream_);
    if (!codeStream) throw GSimpleException(kErrorInvalidData);
    auto image = std::make_shared<Image>();
    image->levels = appliesPalette_ ? 0 : levels_;
    const GJPXPicture picture = DecodeTolerantly(*codeStream, mayShrink_ && !appliesPalette_, image->levels);
    image->width = static_cast<int32_t>(picture->comps[0].w);
    image->height = static_cast<int32_t>(picture->comps[0].h);
    PackSamples(*picture, *header_, appliesPalette_, image->samples);
    image_ = std::move(image);
    return *image_;
}

std::unique_ptr<GInStream> GANativeJPXDecodeStream::Clone() {
    Decode();
    return std::unique_ptr<GInStream>(new GANativeJPXDecodeStream(*this));
}

int32_t GANativeJPXDecodeStream::Read(GBuffer& out, int32_t max) {
    const GBuffer& samples = Decode().samples;
    const int64_t count = std::min<int64_t>(max, samples.GetLength() - position_);
    if (count <= 0) {
        out.SetLength(0);
        if (failure_) std::rethrow_exception(failure_);
        return -1;
    }
    out.AssignBytes(samples.GetData() + position_, static_cast<int32_t>(count));
    position_ += count;
    return static_cast<int32_t>(count);
}

int64_t GANativeJPXDecodeStream::Skip(int64_t count) {
    const int64_t skipped = std::clamp<int64_t>(count, 0, Decode().samples.GetLength() - position_);
    position_ += skipped;
    return skipped;
}
