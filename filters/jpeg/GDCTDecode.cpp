#include "filters/jpeg/GDCTDecode.h"

#include "filters/jpeg/GJPEGBlockMeans.h"
#include "filters/jpeg/GJPEGErrors.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GLimitException.h"

std::atomic<bool> GDCTInputComplete = true;

namespace {
constexpr int32_t kInputBlock = 16384;
// Rows are decoded in batches of about this size.
constexpr int32_t kOutputBatch = 65536;
}  // namespace

struct GDCTDecode::Decompressor : GJPEGErrors {
    explicit Decompressor(GInStream& stream) : source(stream) {
        jpeg.err = &manager_;
        jpeg.client_data = this;
        Run([this] { jpeg_create_decompress(&jpeg); });
        input.init_source = [](j_decompress_ptr) {};
        input.term_source = [](j_decompress_ptr) {};
        input.resync_to_restart = jpeg_resync_to_restart;
        input.fill_input_buffer = [](j_decompress_ptr record) -> boolean {
            Get(record).Fill();
            return TRUE;
        };
        input.skip_input_data = [](j_decompress_ptr record, long count) { Get(record).Skip(count); };
        jpeg.src = &input;
        progress.progress_monitor = [](j_common_ptr record) {
            Get(reinterpret_cast<j_decompress_ptr>(record)).WatchScans();
        };
        jpeg.progress = &progress;
    }
    ~Decompressor() { jpeg_destroy_decompress(&jpeg); }

    static Decompressor& Get(j_decompress_ptr record) { return *static_cast<Decompressor*>(record->client_data); }

    // Before the first row comes out, all scans go through the whole image, with or without data. This is called for
    // each row of blocks.
    void WatchScans() {
        constexpr int64_t kBytesAsCostlyAsABlock = 16;
        if (jpeg.output_scanline > 0) return;
        if (jpeg.input_scan_number > kMaxJPEGScans) Leave();
        const int64_t blocks = int64_t{jpeg.MCUs_per_row} * jpeg.blocks_in_MCU;
        Guard([blocks] { GWorkBudget::SpendDecodedBytes(blocks * kBytesAsCostlyAsABlock); });
    }

    void Fill() {
        static constexpr JOCTET kEndOfImage[] = {0xff, JPEG_EOI};
        int32_t count = 0;
        Guard([&] { count = ended ? 0 : source.Read(block, kInputBlock); });
        if (count > 0) {
            input.next_input_byte = block.GetBytes();
            input.bytes_in_buffer = static_cast<size_t>(count);
            return;
        }
        ended = true;
        GDCTInputComplete = false;
        input.next_input_byte = kEndOfImage;
        input.bytes_in_buffer = sizeof kEndOfImage;
    }

    void Skip(long count) {
        if (count <= 0) return;
        while (count > static_cast<long>(input.bytes_in_buffer)) {
            count -= static_cast<long>(input.bytes_in_buffer);
            Fill();
        }
        input.next_input_byte += count;
        input.bytes_in_buffer -= static_cast<size_t>(count);
    }

    // libjpeg holds all coefficients of an image that comes in several scans.
    int64_t GetCoefficientBytes() {
        if (!jpeg_has_multiple_scans(&jpeg)) return 0;
        int64_t blocks = 0;
        for (int i = 0; i < jpeg.num_components; i++) {
            blocks += int64_t{jpeg.comp_info[i].width_in_blocks} * jpeg.comp_info[i].height_in_blocks;
        }
        return blocks * DCTSIZE2 * static_cast<int64_t>(sizeof(JCOEF));
    }

    GInStream& source;
    GBuffer block;
    bool ended = false;
    jpeg_decompress_struct jpeg{};
    jpeg_source_mgr input{};
    jpeg_progress_mgr progress{};
};

namespace {

void ChooseColorSpaces(jpeg_decompress_struct& jpeg, int32_t colorTransform) {
    if (jpeg.saw_Adobe_marker || colorTransform < -1 || colorTransform > 1) return;
    jpeg.jpeg_color_space = jpeg.out_color_space = JCS_UNKNOWN;
    if (colorTransform != 0 && jpeg.num_components == 3) {
        jpeg.jpeg_color_space = JCS_YCbCr;
        jpeg.out_color_space = JCS_RGB;
    } else if (colorTransform == 1 && jpeg.num_components == 4) {
        jpeg.jpeg_color_space = JCS_YCCK;
        jpeg.out_color_space = JCS_CMYK;
    }
}

// YCbCr becomes RGB. YCCK holds the opposites of cyan, magenta and yellow in the same way, and then black.
void ConvertFromYCC(uint8_t* pixel, int32_t count, int32_t components) {
    const int32_t flip = components == 4 ? 0xff : 0;
    for (; count > 0; --count, pixel += components) {
        const int32_t y = (pixel[0] << 16) + 0x8000, cb = pixel[1] - 128, cr = pixel[2] - 128;
        const auto toByte = [flip](int32_t value) {
            return static_cast<uint8_t>(std::clamp(value >> 16, 0, 255) ^ flip);
        };
        pixel[0] = toByte(y + 91881 * cr);
        pixel[1] = toByte(y - 22554 * cb - 46802 * cr);
        pixel[2] = toByte(y + 116130 * cb);
    }
}

}  // namespace

GDCTDecode::GDCTDecode(GStreamSource source, int32_t colorTransform)
    : source_(std::move(source)), colorTransform_(colorTransform) {}

GDCTDecode::~GDCTDecode() = default;

GDCTDecode::Decompressor& GDCTDecode::ReadHeader() {
    if (!decompressor_) decompressor_ = std::make_unique<Decompressor>(*source_);
    Decompressor& state = *decompressor_;
    state.Run([&] {
        if (state.jpeg.image_width != 0) return;
        jpeg_read_header(&state.jpeg, TRUE);
        ChooseColorSpaces(state.jpeg, colorTransform_);
    });
    return state;
}

GDCTDecode::Info GDCTDecode::GetInfo() {
    const jpeg_decompress_struct& jpeg = ReadHeader().jpeg;
    return {static_cast<int32_t>(jpeg.image_width), static_cast<int32_t>(jpeg.image_height), jpeg.num_components,
            jpeg.saw_Adobe_marker ? jpeg.Adobe_transform : -1};
}

void GDCTDecode::SetReduction(int32_t denominator) {
    if (started_) return;
    reduction_ = denominator >= 8 ? 8 : denominator >= 4 ? 4 : denominator >= 2 ? 2 : 1;
    if (ReadHeader().GetCoefficientBytes() > kMaxImageMemory) reduction_ = 8;
}

int32_t GDCTDecode::GetDeliveredWidth() {
    return (GetInfo().width + reduction_ - 1) / reduction_;
}

int32_t GDCTDecode::GetDeliveredHeight() {
    return (GetInfo().height + reduction_ - 1) / reduction_;
}

void GDCTDecode::Start() {
    Decompressor& state = ReadHeader();
    if (reduction_ == 8) means_ = ReadBlockMeans();
    if (means_) {
        started_ = true;
        return;
    }
    if (state.GetCoefficientBytes() > kMaxImageMemory) throw GLimitException();
    state.Run([&] {
        state.jpeg.scale_num = 1;
        state.jpeg.scale_denom = static_cast<unsigned>(reduction_);
        jpeg_start_decompress(&state.jpeg);
    });
    started_ = true;
}

// From a clone, so that libjpeg can go on where it stands if nothing comes of it.
std::unique_ptr<GJPEGBlockMeans> GDCTDecode::ReadBlockMeans() {
    const std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    source->Reset();
    auto means = GJPEGBlockMeans::Read(*source);
    const bool fits = means && means->GetWidth() == GetDeliveredWidth() && means->GetHeight() == GetDeliveredHeight() &&
                      means->GetComponentCount() == GetInfo().components;
    return fits ? std::move(means) : nullptr;
}

std::unique_ptr<GInStream> GDCTDecode::Clone() {
    std::unique_ptr<GInStream> source = source_->Clone();
    if (!source) return nullptr;
    source->Reset();
    auto clone = std::make_unique<GDCTDecode>(std::move(source), colorTransform_);
    clone->reduction_ = reduction_;
    clone->Skip(delivered_);
    return clone;
}

void GDCTDecode::Reset() {
    if (!decompressor_) return;
    decompressor_.reset();
    means_.reset();
    nextRowOfMeans_ = 0;
    source_->Reset();
    output_ = {};
    started_ = false;
    delivered_ = 0;
}

int32_t GDCTDecode::Read(GBuffer& out, int32_t max) {
    const int32_t count =
        output_.Read(out, max, [this, max](GBuffer& rows) { return DecodeRows(rows, max - rows.GetLength()); });
    if (count > 0) delivered_ += count;
    return count;
}

bool GDCTDecode::DecodeRows(GBuffer& out, int32_t wanted) {
    if (!started_) Start();
    if (means_) return AppendRowOfMeans(out);
    Decompressor& state = *decompressor_;
    jpeg_decompress_struct& jpeg = state.jpeg;
    const int32_t rowSize = static_cast<int32_t>(jpeg.output_width) * jpeg.output_components;
    const int32_t rest = static_cast<int32_t>(jpeg.output_height - jpeg.output_scanline);
    const int32_t count = std::min({(wanted - 1) / rowSize + 1, std::max(kOutputBatch / rowSize, 1), rest});
    if (count == 0) return false;

    const int32_t before = out.GetLength();
    uint8_t* const rows = GExtend(out, count * rowSize);
    int32_t done = 0;
    try {
        state.Run([&] {
            while (done < count) {
                JSAMPROW row = rows + done * rowSize;
                done += static_cast<int32_t>(jpeg_read_scanlines(&jpeg, &row, 1));
            }
        });
    } catch (...) {
        out.SetLength(before + done * rowSize);
        throw;
    }
    return true;
}

bool GDCTDecode::AppendRowOfMeans(GBuffer& out) {
    if (nextRowOfMeans_ == means_->GetHeight()) return false;
    const int32_t width = means_->GetWidth(), components = means_->GetComponentCount();
    uint8_t* const row = GExtend(out, width * components);
    means_->GetRow(nextRowOfMeans_++, row);
    const J_COLOR_SPACE space = decompressor_->jpeg.jpeg_color_space;
    if (space == JCS_YCbCr || space == JCS_YCCK) ConvertFromYCC(row, width, components);
    return true;
}
