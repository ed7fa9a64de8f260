#include "renderer/GprRenderedImageByteStream.h"

#include <algorithm>

#include "colour/spaces/GOColorSpaceResource.h"
#include "renderer/GprRenderedImage.h"

GprRenderedImageByteStream::GprRenderedImageByteStream(GprRenderedImage& image)
    : image_(image), processCount_(image.GetColorSpace()->GetComponentCount()) {
    image.GetColorantMap();
}

void GprRenderedImageByteStream::Reset() {
    position_ = 0;
    pending_.SetLength(0);
}

void GprRenderedImageByteStream::FillSamples(int64_t first, int64_t end) {
    image_.ReadSamples(first, end, samples_);
}

int32_t GprRenderedImageByteStream::Read(GBuffer& out, int32_t max) {
    const int64_t perPixel = GetBytesPerPixel();
    const int64_t wanted = (int64_t{max} - pending_.GetLength() + perPixel - 1) / perPixel;
    const int64_t end = std::min(position_ + std::max<int64_t>(wanted, 0), image_.GetPixelCount());
    // A failure here leaves everything as it was, so that the same bytes can be asked for again.
    GBuffer fresh;
    if (end > position_) {
        FillSamples(position_, end);
        AppendBytes(fresh);
    }
    position_ = end;
    out.SetLength(0);
    out.Swap(pending_);
    pending_.SetLength(0);
    out += fresh;
    if (out.GetLength() > max) {
        pending_ = out.Substring(max);
        out.SetLength(max);
    }
    return out.IsEmpty() ? -1 : out.GetLength();
}

GprRenderedImageOutputPreviewStream::GprRenderedImageOutputPreviewStream(GprRenderedImage& image)
    : GprRenderedImageByteStream(image), folder_(*image.GetColorantMap(), image.GetColorSpace()) {}

std::unique_ptr<GInStream> GprRenderedImageOutputPreviewStream::Clone() {
    return std::make_unique<GprRenderedImageOutputPreviewStream>(*this);
}

void GprRenderedImageOutputPreviewStream::AppendBytes(GBuffer& out) {
    const std::vector<double>* process = &samples_;
    std::vector<double> folded;
    if (image_.GetColorantMap()->GetSpotCount() > 0) {
        folder_.FoldSpotChannels(samples_, folded);
        image_.NoteSpentBudget();
        process = &folded;
    }
    const int32_t start = out.GetLength();
    out.SetLength(start + static_cast<int32_t>(process->size()));
    char* bytes = out.GetWritableData() + start;
    // Fractions are cut off, so a level that arithmetic has left a hair too low would fall to the next.
    constexpr double kHair = 1.0 / 64;
    for (double value : *process) {
        *bytes++ = static_cast<char>(static_cast<uint8_t>(value >= 1 ? 255 : value > 0 ? value * 255 + kHair : 0));
    }
}
