#include "colour/management/engines/BCMEngineLink.h"

#include <algorithm>
#include <array>

#include "colour/management/engines/BCMLibrary.h"

namespace {

// What a transform without tables may cost in all before tables are made.
constexpr int64_t kColorsWithoutTables = 100'000;

constexpr int64_t kColorsAtOnce = 512;

// 0 for pixels that the engines don't take.
uint32_t FormatOf(BCMColorSpace space, int32_t bits, bool allowsManyInks) {
    const auto layout = static_cast<uint32_t>(BCMGetChannelCount(space) << 3 | bits / 8);
    switch (space) {
        case BCMColorSpace::XYZ:
            return COLORSPACE_SH(PT_XYZ) | layout;
        case BCMColorSpace::Lab:
            return COLORSPACE_SH(PT_Lab) | layout;
        case BCMColorSpace::RGB:
            return COLORSPACE_SH(PT_RGB) | layout;
        case BCMColorSpace::Gray:
            return COLORSPACE_SH(PT_GRAY) | layout;
        case BCMColorSpace::CMYK:
            return COLORSPACE_SH(PT_CMYK) | layout;
        case BCMColorSpace::Color5:
        case BCMColorSpace::Color6:
        case BCMColorSpace::Color7:
        case BCMColorSpace::Color8:
            return bits == 8 || allowsManyInks ? layout : 0;
        default:
            return 0;
    }
}

// Samples of 16 bits. White is 65535 in all spaces but XYZ, where 1 is 32768; a and b run from -128 to 127.
uint16_t Pack(double value) {
    return static_cast<uint16_t>(value > 0 ? std::min(value + 0.5, 65535.0) : 0);
}

void Pack(BCMColorSpace space, const double* in, int64_t samples, uint16_t* out) {
    if (space == BCMColorSpace::Lab) {
        for (int64_t i = 0; i < samples; i += 3) {
            out[i] = Pack(in[i] * 655.35);
            out[i + 1] = Pack((in[i + 1] + 128) * 257);
            out[i + 2] = Pack((in[i + 2] + 128) * 257);
        }
        return;
    }
    const double one = space == BCMColorSpace::XYZ ? 32768 : 65535;
    for (int64_t i = 0; i < samples; ++i) out[i] = Pack(in[i] * one);
}

void Unpack(BCMColorSpace space, const uint16_t* in, int64_t samples, double* out) {
    if (space == BCMColorSpace::Lab) {
        for (int64_t i = 0; i < samples; i += 3) {
            out[i] = in[i] / 655.35;
            out[i + 1] = in[i + 1] / 257.0 - 128;
            out[i + 2] = in[i + 2] / 257.0 - 128;
        }
        return;
    }
    const double unit = 1.0 / (space == BCMColorSpace::XYZ ? 32768 : 65535);
    for (int64_t i = 0; i < samples; ++i) out[i] = in[i] * unit;
}

}  // namespace

BCMEngineLink::BCMEngineLink(Recipe recipe, const char* failure) : recipe_(std::move(recipe)) {
    if (recipe_.profiles.size() == 2 && recipe_.bits == 16) {
        direct_ = BCMDirectTransform::Create(*recipe_.profiles[0], *recipe_.profiles[1], recipe_.intent,
                                             recipe_.blackPointCompensation);
        if (direct_) return;
    }
    Build(false);
    if (!transform_) throw BCMException(failure);
}

BCMEngineLink::~BCMEngineLink() {
    if (transform_) BCMCall().DeleteTransform(transform_);
}

// Leaves the transform as it is when the library refuses.
void BCMEngineLink::Build(bool optimised) {
    std::vector<cmsHPROFILE> handles;
    for (const auto& profile : recipe_.profiles) handles.push_back(profile->GetHandle());
    const uint32_t from = FormatOf(recipe_.spaces.front(), recipe_.bits, recipe_.allowsManyInks);
    const uint32_t to = FormatOf(recipe_.spaces.back(), recipe_.bits, recipe_.allowsManyInks);
    if (!from || !to) return;
    const uint32_t flags =
        (optimised ? 0 : cmsFLAGS_NOOPTIMIZE) | (recipe_.blackPointCompensation ? cmsFLAGS_BLACKPOINTCOMPENSATION : 0);
    BCMLibrary library;
    cmsHTRANSFORM transform = BCMCall().CreateMultiprofileTransformTHR(library.GetContext(), handles.data(),
                                                                       static_cast<uint32_t>(handles.size()), from, to,
                                                                       static_cast<uint32_t>(recipe_.intent), flags);
    if (!transform) return;
    if (transform_) BCMCall().DeleteTransform(transform_);
    transform_ = transform;
    optimised_ = optimised;
}

void BCMEngineLink::CountColors(int64_t count) {
    converted_ += count;
    if (optimised_ || converted_ < kColorsWithoutTables) return;
    Build(true);
    optimised_ = true;
}

bool BCMEngineLink::MatchColors(int64_t count, const double* input, double* output) {
    if (recipe_.bits != 16) throw BCMException("MbitsPerSample should be 16 if 8 try other match color function");
    if (direct_) return direct_->Convert(count, input, output), true;
    CountColors(count);
    const int64_t inputs = GetChannelCount(0), outputs = GetChannelCount(GetProfileCount() - 1);
    BCMLibrary library;
    std::array<uint16_t, 8 * kColorsAtOnce> from, to;
    while (count > 0 && !library.HasFailed()) {
        const int64_t now = std::min(count, kColorsAtOnce);
        Pack(recipe_.spaces.front(), input, now * inputs, from.data());
        BCMCall().DoTransform(transform_, from.data(), to.data(), static_cast<uint32_t>(now));
        Unpack(recipe_.spaces.back(), to.data(), now * outputs, output);
        input += now * inputs, output += now * outputs, count -= now;
    }
    return !library.HasFailed();
}

bool BCMEngineLink::MatchBitmap(int64_t count, const uint8_t* input, uint8_t* output) {
    if (recipe_.bits == 16 && recipe_.allowsManyInks &&
        std::max(GetChannelCount(0), GetChannelCount(GetProfileCount() - 1)) > 4) {
        throw BCMException("unable to get bitmap color space");
    }
    const bool isMatched = TransformBitmap(count, input, output);
    if (!isMatched && recipe_.bitmapFailure) throw BCMException(recipe_.bitmapFailure);
    return isMatched;
}

bool BCMEngineLink::TransformBitmap(int64_t count, const uint8_t* input, uint8_t* output) {
    if (!transform_) Build(false);
    if (!transform_ || count > UINT32_MAX) return false;
    CountColors(count);
    BCMLibrary library;
    BCMCall().DoTransform(transform_, input, output, static_cast<uint32_t>(count));
    return !library.HasFailed();
}
