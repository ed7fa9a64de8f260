#include "colour/spaces/patterns/GOShadingVertices.h"

#include "colour/spaces/patterns/GOMeshes.h"
#include "filters/bits/GBitWriter.h"
#include "foundation/streams/GInStream.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/values/GAValues.h"

int32_t GOShadingVertexBase::Layout::GetPointCount(uint32_t flag) const {
    if (type < 6) return 1;
    const int32_t whole = type == 6 ? 12 : 16;
    return flag == 0 ? whole : flag < 4 ? whole - 4 : 0;
}

int32_t GOShadingVertexBase::Layout::GetColorCount(uint32_t flag) const {
    if (type < 6) return 1;
    return flag == 0 ? 4 : flag < 4 ? 2 : 0;
}

bool GOShadingVertexBase::Read(GBitReader& reader) {
    if (!reader.HasBits(1)) return false;
    bool complete = reader.Read(layout_.bitsPerFlag, flag_);
    coordinates_.SetCount(2 * layout_.GetPointCount(flag_));
    for (uint32_t& coordinate : coordinates_) complete = reader.Read(layout_.bitsPerCoordinate, coordinate) && complete;
    colors_.SetCount(layout_.GetColorCount(flag_));
    for (Samples& color : colors_) {
        color.SetCount(layout_.components);
        for (uint32_t& sample : color) complete = reader.Read(layout_.bitsPerComponent, sample) && complete;
    }
    reader.AlignToByte();
    return complete;
}

void GOShadingVertexBase::GetColors(GArray<GOColor>& colors) const {
    for (const Samples& samples : colors_) {
        GArray<double> components;
        for (uint32_t sample : samples) components.Append(sample);
        decoder_.Decode(components);
        colors.Append(GOColor(space_.Get(), std::make_unique<GOColorNValue>(components)));
    }
}

void GOShadingVertexBase::SetColors(const GArray<GArray<double>>& colors, GOColorSpaceResource& target) {
    GODecodeRanges ranges;
    layout_.components = target.GetDefaultDecode(ranges);
    layout_.bitsPerComponent = GetConvertedWidth(layout_.bitsPerComponent);
    const GArray<double> decode = GOFlattenRanges(ranges);
    decoder_ = GSampleDecoder(decode, layout_.bitsPerComponent);
    space_ = &target;
    const GSampleEncoder encoder(decode, layout_.bitsPerComponent);
    colors_.SetCount(colors.GetCount());
    for (int32_t i = 0; i < colors.GetCount(); ++i) encoder.Encode(colors[i], colors_[i]);
}

void GOShadingVertexBase::Write(GBitWriter& writer) const {
    writer.Write(flag_, layout_.bitsPerFlag);
    for (uint32_t coordinate : coordinates_) writer.Write(coordinate, layout_.bitsPerCoordinate);
    for (const Samples& color : colors_) {
        for (uint32_t sample : color) writer.Write(sample, layout_.bitsPerComponent);
    }
    writer.AlignToByte();
}

GOShadingVertexReader::GOShadingVertexReader(GOShadingImp& shading)
    : space_(shading.GetColorSpace()), data_(shading.GetPDFObject().ToStream().GetStream(true)), reader_(data_.get()) {
    const int32_t type = shading.GetShadingType();
    const GAStream stream = shading.GetPDFObject().ToStream();
    const GOMeshWidths widths = GOReadMeshWidths(stream.GetDict(), type != 5);
    layout_ = {type, widths.flag, widths.coordinate, widths.component, space_->GetComponentCount()};
    const GArray<double> decode = GOReadNumbers(stream.GetDict().GetArray(GNameKey("Decode")));
    if (decode.GetCount() < 4 + 2 * int64_t{layout_.components}) throw GAExWrongObjectType();
    ranges_.AppendRange(decode.GetData() + 4, 2 * layout_.components);
}

GOShadingVertexReader::~GOShadingVertexReader() = default;

std::unique_ptr<GOShadingVertexBase> GOShadingVertexReader::ReadNext() {
    auto element = std::make_unique<GOShadingVertexBase>(layout_, ranges_, *space_);
    return element->Read(reader_) ? std::move(element) : nullptr;
}

void GOShadingVertexReader::ForEach(GOShadingVertexOperator& operation) {
    while (const auto element = ReadNext()) operation.Apply(*element);
}
