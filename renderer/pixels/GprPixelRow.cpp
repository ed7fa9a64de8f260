#include "renderer/pixels/GprPixelRow.h"

#include "colour/spaces/GOColorSpaceResource.h"
#include "renderer/inks/GprColorContext.h"
#include "renderer/inks/GprColorantMap.h"

GprPixelRow::GprPixelRow() = default;
GprPixelRow::~GprPixelRow() = default;

void GprPixelRow::Prepare(int32_t from, int32_t to, const GprColorContext& context) {
    x0 = from, x1 = to;
    space = context.space;
    colorants = context.colorants;
    isOutputSpace = context.isOutputSpace;
    processCount = space->GetComponentCount();
    spotCount = colorants->GetSpotCount();
    samples.resize(Channels() * Width());
    shape.resize(Width());
    opacity.resize(Width());
}

void GprPixelRow::RemoveBackdrop(const GprPixelRow& backdrop) {
    const size_t channels = Channels();
    for (size_t i = 0; i < Width(); ++i) {
        const double alpha = shape[i] * opacity[i];
        const double below = backdrop.shape[i] * backdrop.opacity[i];
        if (alpha == 0 || alpha == 1 || below == 0) continue;
        const double weight = below / alpha - below;
        for (size_t j = i * channels; j < (i + 1) * channels; ++j) {
            samples[j] += (samples[j] - backdrop.samples[j]) * weight;
        }
    }
}
