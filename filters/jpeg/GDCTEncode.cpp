#include "filters/jpeg/GDCTEncode.h"

#include "filters/jpeg/GJPEGErrors.h"

struct GDCTEncode::Compressor : GJPEGErrors {
    Compressor() {
        jpeg.err = &manager_;
        jpeg.client_data = this;
        Run([this] { jpeg_create_compress(&jpeg); });
        target.init_destination = [](j_compress_ptr record) { Get(record).StartBlock(); };
        target.empty_output_buffer = [](j_compress_ptr record) -> boolean {
            // The whole block is full now, whatever the record says.
            Get(record).target.free_in_buffer = 0;
            Get(record).StoreBlock();
            return TRUE;
        };
        target.term_destination = [](j_compress_ptr record) { Get(record).StoreBlock(); };
        jpeg.dest = &target;
    }
    ~Compressor() { jpeg_destroy_compress(&jpeg); }

    static Compressor& Get(j_compress_ptr record) { return *static_cast<Compressor*>(record->client_data); }

    void StartBlock() {
        target.next_output_byte = block;
        target.free_in_buffer = sizeof block;
    }

    void StoreBlock() {
        Guard([this] { output.AppendBytes(block, static_cast<int32_t>(sizeof block - target.free_in_buffer)); });
        StartBlock();
    }

    void SetColorSpaces(int32_t components, int32_t colorTransform) {
        const bool toYCbCr = colorTransform != 0 && components == 3;
        const bool toYCCK = colorTransform == 1 && components == 4;
        jpeg.input_components = components;
        jpeg.in_color_space = toYCbCr ? JCS_RGB : toYCCK ? JCS_CMYK : JCS_UNKNOWN;
        jpeg_set_defaults(&jpeg);
        if (toYCbCr) jpeg_set_colorspace(&jpeg, JCS_YCbCr);
        if (toYCCK) jpeg_set_colorspace(&jpeg, JCS_YCCK);
        jpeg.write_JFIF_header = FALSE;
        jpeg.write_Adobe_marker = TRUE;
    }

    jpeg_compress_struct jpeg{};
    jpeg_destination_mgr target{};
    JOCTET block[4096];
    GBuffer output;
    bool finished = false;
};

GDCTEncode::GDCTEncode(GStreamSource source, int32_t width, int32_t height, int32_t components, int32_t colorTransform,
                       int32_t quality)
    : source_(std::move(source)),
      width_(width),
      height_(height),
      components_(components),
      colorTransform_(colorTransform),
      quality_(std::clamp(quality, 0, 95)) {}

GDCTEncode::~GDCTEncode() = default;

std::unique_ptr<GInStream> GDCTEncode::Clone() {
    return nullptr;
}

void GDCTEncode::Reset() {}

int32_t GDCTEncode::Read(GBuffer& out, int32_t max) {
    return output_.Read(out, max, [this](GBuffer& bytes) { return EncodeRow(bytes); });
}

void GDCTEncode::Start() {
    if (width_ <= 0 || height_ <= 0 || components_ <= 0) throw GSimpleException(kErrorJPEG);
    compressor_ = std::make_unique<Compressor>();
    Compressor& state = *compressor_;
    state.Run([&] {
        state.jpeg.image_width = static_cast<JDIMENSION>(width_);
        state.jpeg.image_height = static_cast<JDIMENSION>(height_);
        state.SetColorSpaces(components_, colorTransform_);
        jpeg_set_quality(&state.jpeg, quality_, TRUE);
        jpeg_start_compress(&state.jpeg, TRUE);
    });
}

bool GDCTEncode::EncodeRow(GBuffer& out) {
    if (!compressor_) Start();
    Compressor& state = *compressor_;
    if (state.finished) return false;
    if (state.jpeg.next_scanline < state.jpeg.image_height) {
        const int32_t rowSize = width_ * components_;
        if (source_->Read(row_, rowSize) != rowSize) throw GSimpleException(kErrorUnexpectedEnd);
        JSAMPROW row = reinterpret_cast<JSAMPROW>(row_.GetWritableData());
        state.Run([&] { jpeg_write_scanlines(&state.jpeg, &row, 1); });
    } else {
        state.Run([&] { jpeg_finish_compress(&state.jpeg); });
        state.finished = true;
    }
    out += state.output;
    state.output.SetLength(0);
    return true;
}
