#include "model/resources/images/GOImageRows.h"

#include <algorithm>

#include "colour/spaces/GOColorSpaceResource.h"
#include "filters/bilevel/GCCITTDecode.h"
#include "filters/bilevel/GJBIG2Decode.h"
#include "filters/jpeg/GDCTDecode.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"
#include "foundation/messages/GDataDamage.h"
#include "foundation/messages/GLimitException.h"
#include "foundation/streams/GMemoryInStream.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/errors/GOException.h"
#include "model/document/errors/GOExceptionHandler.h"
#include "model/resources/images/GOImageInterface.h"
#include "pdf/objects/document/GADocFactory.h"
#include "pdf/objects/filters/GAFilter.h"
#include "pdf/objects/filters/GANativeJPXDecodeStream.h"

namespace {

constexpr int32_t kBlockSize = 65536;

// The space of colours that are told by their number alone; null for numbers that have none.
GOColorSpaceResource* GetDeviceSpace(int32_t components) {
    GOObjectFactory& factory = *GOObjectFactory::Get();
    return components == 1   ? factory.GetDeviceGray()
           : components == 3 ? factory.GetDeviceRGB()
           : components == 4 ? factory.GetDeviceCMYK()
                             : nullptr;
}

// A channel more may hold opacities.
int32_t WithoutAlpha(int32_t components) {
    return components == 2 || components == 5 ? components - 1 : components;
}

GOColorSpaceResource* GetJPXSpace(const GJPXHeader& header) {
    const GADoc& doc = GADoc::GetDefault();
    const int32_t components = WithoutAlpha(header.components);
    switch (header.GetEnumeratedColorSpace()) {
        case 0:
            try {
                GMemoryInStream profile(header.GetICCProfile());
                const std::vector ranges(static_cast<size_t>(components), std::pair(0.0, 1.0));
                return GOObjectFactory::Get()->CreateICCBasedSpace(doc, profile, components, ranges);
            } catch (const GException&) {
                return GetDeviceSpace(components);
            }
        case 12:
            return GetDeviceSpace(4);
        case 14:
            return GOObjectFactory::Get()->CreateLabSpace(doc);
        case 16:
            return GetDeviceSpace(3);
        case 17:
            return GetDeviceSpace(1);
        default:
            return GetDeviceSpace(components);
    }
}

}  // namespace

GOImageRows::GOImageRows(const GOImageInterface& image, int32_t reduction) {
    image.GetSize(width_, height_);
    if (width_ > kMaxImageSide || height_ > kMaxImageSide) throw GOSimpleException(kGOImageWithoutSize);
    if (!image.IsImageMask()) space_ = image.GetColorSpace();
    bits_ = image.GetBitsPerComponent();
    if (bits_ < 1 || bits_ > 16) bits_ = 8;
    if (image.IsImageMask()) bits_ = components_ = 1;
    Open(image, reduction);
    if (!image.IsImageMask()) ChooseColorSpace();
    rowSize_ = GRowSize(storedWidth_, components_, bits_);
}

GOImageRows::~GOImageRows() = default;

void GOImageRows::Open(const GOImageInterface& image, int32_t reduction) {
    GArray<GAFilter> filters;
    image.GetFilters(filters);
    stream_ = GADocFactory::NewDecodeStream(image.GetStoredData(), filters);
    storedWidth_ = width_;
    AskCodec(reduction);
}

void GOImageRows::AskCodec(int32_t reduction) {
    if (auto* const jpeg = dynamic_cast<GDCTDecode*>(stream_.get())) {
        if (reduction != kWhole) jpeg->SetReduction(reduction);
        reduction_ = jpeg->GetReduction();
        storedWidth_ = jpeg->GetDeliveredWidth();
        components_ = jpeg->GetInfo().components;
        bits_ = 8;
    } else if (auto* const jpx = dynamic_cast<GANativeJPXDecodeStream*>(stream_.get())) {
        if (!space_ || space_->GetType() != GOColorSpaceType::Indexed) jpx->ApplyPalette();
        // Its small images are no means, so that there must be more left to average.
        if (reduction != kWhole) jpx->SetReduction(reduction / 2);
        reduction_ = jpx->GetReduction();
        lead_ = (reduction_ - 1) / 2.0;
        storedWidth_ = jpx->GetDeliveredWidth();
        components_ = jpx->GetHeader()->components;
        bits_ = jpx->GetHeader()->bitDepth;
        if (!space_) space_ = GetJPXSpace(*jpx->GetHeader());
    } else if (auto* const fax = dynamic_cast<GCCITTDecode*>(stream_.get())) {
        storedWidth_ = fax->GetWidth();
        components_ = bits_ = 1;
    } else if (auto* const page = dynamic_cast<GJBIG2Decode*>(stream_.get())) {
        storedWidth_ = std::max(page->GetWidth(), 1);
        components_ = bits_ = 1;
    }
}

// Where the data have fewer components than the space, their number tells what they are.
void GOImageRows::ChooseColorSpace() {
    if (space_ && !space_->IsUniform()) space_ = nullptr;
    if (components_ == 0 && space_) components_ = space_->GetComponentCount();
    if (!space_ || components_ < space_->GetComponentCount()) space_ = GetDeviceSpace(WithoutAlpha(components_));
    if (!space_) throw GOSimpleException(kGOImageWithoutColorSpace);
}

void GOImageRows::Reset() {
    stream_->Reset();
    block_.SetLength(0);
    position_ = rowsRead_ = pixelsRead_ = 0;
}

// False when there is nothing more.
bool GOImageRows::ReadBlock() {
    position_ = 0;
    const int32_t rows = std::clamp(kBlockSize / rowSize_, 1, GetRowCount() - rowsRead_);
    try {
        return stream_->Read(block_, rows * rowSize_) > 0;
    } catch (const GException& failure) {
        GPassOnUnlessDamage(failure);
        if (dynamic_cast<const GLimitException*>(&failure)) throw;
        GODefaultExHandler().HandleCurrent();
        block_.SetLength(0);
        return false;
    }
}

const uint8_t* GOImageRows::Read() {
    if (rowsRead_ == GetRowCount()) return nullptr;
    if (position_ == block_.GetLength() && !ReadBlock()) return nullptr;
    const uint8_t* const row = block_.GetBytes() + position_;
    const int32_t length = std::min(rowSize_, block_.GetLength() - position_);
    position_ += length;
    const int64_t pixels = std::min<int64_t>(storedWidth_, int64_t{length} * 8 / (int64_t{components_} * bits_));
    if (pixels == 0) return nullptr;
    ++rowsRead_;
    pixelsRead_ = static_cast<int32_t>(std::min<int64_t>(pixels, GetRowWidth()));
    return pixelsRead_ == GetRowWidth() ? row : FillUp(row);
}

// The rest of a row that is too short is as its last pixel; of pixels smaller than a byte, all ones, which is paper in
// nearly all images of that kind.
const uint8_t* GOImageRows::FillUp(const uint8_t* row) {
    const int32_t pixelBits = components_ * bits_;
    const int32_t size = GRowSize(GetRowWidth(), components_, bits_);
    const int64_t bits = int64_t{pixelsRead_} * pixelBits;
    int32_t filled = static_cast<int32_t>(bits / 8);
    GWorkBudget::SpendDecodedBytes(size);
    row_.SetLength(size);
    auto* const out = reinterpret_cast<uint8_t*>(row_.GetWritableData());
    std::copy_n(row, filled, out);
    if (pixelBits % 8 != 0) {
        if (bits % 8 != 0) out[filled] = static_cast<uint8_t>(row[filled] | 0xff >> bits % 8);
        std::fill(out + filled + (bits % 8 != 0), out + size, uint8_t{0xff});
        return out;
    }
    // Each round copies all that was filled before it.
    const uint8_t* const last = out + filled - pixelBits / 8;
    for (int32_t count = pixelBits / 8; filled < size; filled += count, count *= 2) {
        count = std::min(count, size - filled);
        std::copy_n(last, count, out + filled);
    }
    return out;
}
