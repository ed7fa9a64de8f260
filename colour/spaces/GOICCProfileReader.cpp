#include "colour/spaces/GOICCProfileReader.h"

#include "colour/spaces/GOLabSpace.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/streams/GInStream.h"
#include "model/document/GOObjectFactory.h"

static constexpr int32_t kHeaderSize = 128;
static constexpr uint32_t kWhitePointTag = GFourCharacters("wtpt");
static constexpr uint32_t kBlackPointTag = GFourCharacters("bkpt");

bool GReadBigEndianUInt32(GInStream& stream, uint32_t& value) {
    GBuffer bytes;
    const bool complete = stream.Read(bytes, 4) == 4;
    value = complete ? GReadBigEndian32(bytes.GetBytes()) : 0;
    return complete;
}

GOICCProfileReader::GOICCProfileReader(GInStream& stream) : GOICCProfileReader(stream.Clone()) {}
GOICCProfileReader::GOICCProfileReader(std::unique_ptr<GInStream> stream) : stream_(std::move(stream)) {}
GOICCProfileReader::~GOICCProfileReader() = default;

void GOICCProfileReader::ReadBytes(GBuffer& bytes, int64_t offset, int32_t count) {
    bytes = GBuffer();
    if (!stream_) return;
    stream_->Reset();
    if (offset > 0 && stream_->Skip(offset) < offset) return;
    GBuffer block;
    while (count > 0 && stream_->Read(block, count) > 0) {
        bytes += block;
        count -= block.GetLength();
    }
}

void GOICCProfileReader::ReadHeader() {
    if (header_.IsEmpty()) ReadBytes(header_, 0, kHeaderSize);
}

void GOICCProfileReader::ReadTagTable() {
    ReadHeader();
    if (!tags_.IsEmpty() || header_.GetLength() < kHeaderSize) return;
    stream_->Reset();
    stream_->Skip(kHeaderSize);
    uint32_t count = 0;
    GReadBigEndianUInt32(*stream_, count);
    GOICCTagEntry tag;
    while (count-- > 0 && GReadBigEndianUInt32(*stream_, tag.signature) && GReadBigEndianUInt32(*stream_, tag.offset) &&
           GReadBigEndianUInt32(*stream_, tag.size)) {
        tags_.Append(tag);
    }
}

GOICCProfileReader::ColorSpace GOICCProfileReader::GetColorSpace() {
    ReadHeader();
    if (header_.GetLength() < 20) return kOther;
    const std::string_view space = header_.GetView().substr(16, 4);
    if (space == "GRAY") return kGray;
    if (space == "RGB ") return kRGB;
    if (space == "CMYK") return kCMYK;
    return space == "Lab " ? kLab : kOther;
}

// The last tag of a signature counts.
void GOICCProfileReader::GetPoint(uint32_t signature, const double* fallback, GArray<double>& point) {
    point.RemoveAll();
    ReadTagTable();
    for (int32_t i = tags_.GetCount() - 1; i >= 0; --i) {
        if (tags_[i].signature != signature) continue;
        constexpr int32_t kPointSize = 20;
        GBuffer data;
        if (tags_[i].size >= kPointSize) ReadBytes(data, tags_[i].offset, kPointSize);
        if (data.GetLength() < kPointSize) break;
        for (int32_t at = 8; at < kPointSize; at += 4) {
            point.Append(static_cast<int32_t>(GReadBigEndian32(data.GetBytes() + at)) / 65536.0);
        }
        return;
    }
    point.AppendRange(fallback, 3);
}

void GOICCProfileReader::GetWhitePoint(GArray<double>& point) {
    static constexpr double kDaylight[] = {0.9505, 1, 1.089};
    GetPoint(kWhitePointTag, kDaylight, point);
}

void GOICCProfileReader::GetBlackPoint(GArray<double>& point) {
    static constexpr double kBlack[] = {0, 0, 0};
    GetPoint(kBlackPointTag, kBlack, point);
}

GSharedObject<GOColorSpaceResource> GOICCProfileReader::CreateColorSpace(const GADoc& doc) {
    GOObjectFactory& factory = *GOObjectFactory::Get();
    switch (GetColorSpace()) {
        case kGray:
            return factory.GetDeviceGray();
        case kRGB:
            return factory.GetDeviceRGB();
        case kCMYK:
            return factory.GetDeviceCMYK();
        case kOther:
            return nullptr;
        case kLab:
            break;
    }
    const GSharedObject<GOColorSpaceResource> space = factory.CreateLabSpace(doc);
    auto& lab = static_cast<GOLabSpace&>(*space);
    GArray<double> point;
    GetWhitePoint(point);
    lab.SetWhitePoint(point[0], point[1], point[2]);
    GetBlackPoint(point);
    lab.SetBlackPoint(point[0], point[1], point[2]);
    return space;
}
