#include "colour/spaces/GOIndexedSpcFilterSource.h"

#include <algorithm>

#include "model/document/GOObjectFactory.h"
#include "model/resources/images/GOImageChainingFilter.h"
#include "model/resources/images/GOImageSamplePacker.h"
#include "pdf/objects/document/GADoc.h"

bool GOIndexedSpcFilterSource::ReadPixels(GArray<double>& out, int32_t count) {
    out.RemoveAll();
    count = std::min(count, count_ - next_);
    if (count <= 0) return false;
    const GArray<double>& colors = space_->GetColors();
    const int32_t components = colors.GetCount() / count_;
    out.AppendRange(colors.GetData() + next_ * components, count * components);
    next_ += count;
    return true;
}

GOColorSpaceResource* GOIndexedSpace::CreateFromImage(GOImageChainingFilter& filter) {
    filter.SetSource(std::make_unique<GOIndexedSpcFilterSource>(*this));
    GOColorSpaceResource& target = *filter.GetColorSpace();
    if (filter.KeepsSampleValues() && target.IsSameSpace(*GetBaseSpace())) return nullptr;

    constexpr int32_t kPixelsAtOnce = 1024;
    GOImageSamplePacker packer(target, 8);
    const int32_t components = filter.GetComponentCount();
    GArray<double> pixels, pixel;
    GBuffer lookup;
    while (filter.ReadPixels(pixels, kPixelsAtOnce)) {
        for (int32_t i = 0; i + components <= pixels.GetCount(); i += components) {
            pixel.RemoveAll();
            pixel.AppendRange(pixels.GetData() + i, components);
            lookup += packer.Pack(pixel);
        }
    }
    return GOObjectFactory::Get()->CreateIndexedSpace(GetPDFObject().GetDoc(), target,
                                                      lookup.GetLength() / components - 1, lookup);
}
