#include "pdf/objects/filters/GANativeJPXEncodeStream.h"

#include <vector>

#include "filters/bits/GImageBitExpander.h"
#include "foundation/GGuards.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "pdf/objects/filters/GOpenJPEG.h"

namespace {

constexpr int32_t kTileSide = 256;
constexpr int32_t kCodeBlockSide = 8;
constexpr int32_t kPrecinctSide = 32768;
constexpr int32_t kRGB = 16;

GJPXPicture NewPicture(const GJPXHeader& header) {
    opj_image_cmptparm_t component{};
    component.dx = component.dy = 1;
    component.w = header.width;
    component.h = header.height;
    component.prec = header.bitDepth;
    std::vector<opj_image_cmptparm_t> components(header.components, component);
    GJPXPicture picture(opj_image_create(header.components, components.data(), OPJ_CLRSPC_UNSPECIFIED));
    if (!picture) throw GMemoryException();
    picture->x1 = header.width;
    picture->y1 = header.height;
    return picture;
}

void ReadPicture(GInStream& samples, const GJPXHeader& header, opj_image_t& picture) {
    const int32_t bytesPerSample = (header.bitDepth + 7) / 8;
    const int32_t rowSize = GRowSize(header.width, header.components, 8 * bytesPerSample);
    GBuffer row;
    size_t pixel = 0;
    for (uint32_t y = 0; y < header.height; ++y) {
        if (samples.Read(row, rowSize) != rowSize) throw GSimpleException(kErrorInvalidDataToEncode);
        const uint8_t* byte = row.GetBytes();
        for (uint32_t x = 0; x < header.width; ++x, ++pixel) {
            for (uint32_t i = 0; i < header.components; ++i, byte += bytesPerSample) {
                picture.comps[i].data[pixel] = bytesPerSample == 1 ? *byte : *byte << 8 | byte[1];
            }
        }
    }
}

opj_cparameters_t MakeParameters(const GJPXHeader& header, const GJPXEncodeParams& params) {
    opj_cparameters_t parameters;
    opj_set_default_encoder_parameters(&parameters);
    parameters.tile_size_on = OPJ_TRUE;
    parameters.cp_tdx = parameters.cp_tdy = kTileSide;
    parameters.cblockw_init = parameters.cblockh_init = kCodeBlockSide;
    parameters.csty |= 1;
    parameters.res_spec = 1;
    parameters.prcw_init[0] = parameters.prch_init[0] = kPrecinctSide;
    parameters.tcp_numlayers = 1;
    parameters.cp_disto_alloc = 1;
    parameters.tcp_mct = header.components >= 3 && header.GetEnumeratedColorSpace() == kRGB;
    parameters.irreversible = params.lossy && header.bitDepth <= 8;
    parameters.tcp_rates[0] = params.lossy ? static_cast<float>(100 / (params.rate * 17.5 + 2.5)) : 1;
    return parameters;
}

}  // namespace

GANativeJPXEncodeStream::GANativeJPXEncodeStream(GStreamSource source, const GJPXHeader& header,
                                                 const GJPXEncodeParams& params) {
    const int32_t size[2] = {GToInt32(int64_t{header.width}), GToInt32(int64_t{header.height})};
    const GJPXPicture picture = NewPicture(header);
    if (header.bitDepth < 8) {
        GImageBitExpander samples(*source, size, header.components, header.bitDepth);
        ReadPicture(samples, header, *picture);
    } else {
        ReadPicture(*source, header, *picture);
    }

    GBuffer codeStream;
    GJPXMemory memory(codeStream);
    const GJPXStream stream = memory.Open(false);
    const GJPXCodec codec(opj_create_compress(OPJ_CODEC_J2K));
    opj_cparameters_t parameters = MakeParameters(header, params);
    if (!codec || !opj_setup_encoder(codec.get(), &parameters, picture.get()) ||
        !opj_start_compress(codec.get(), picture.get(), stream.get()) || !opj_encode(codec.get(), stream.get()) ||
        !opj_end_compress(codec.get(), stream.get())) {
        throw GSimpleException(kErrorInvalidDataToEncode);
    }
    GBuffer file;
    GMemoryOutStream out(file);
    WriteJP2Header(header, out);
    out.Write(codeStream);
    file_ = std::make_unique<GMemoryInStream>(std::move(file));
}
