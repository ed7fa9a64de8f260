#include "colour/spaces/GOICCProfileReader.h"

#include "colour/management/GCProfileTags.h"
#include "colour/spaces/GOLabSpace.h"
#include "foundation/GLimits.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/streams/GInStream.h"
#include "model/document/GOObjectFactory.h"

bool GReadBigEndianUInt32(GInStream& stream, uint32_t& value) {
    GBuffer bytes;
    const bool complete = GReadFully(stream, bytes, 4) == 4;
    value = complete ? GReadBigEndian32(bytes.GetBytes()) : 0;
    return complete;
}

GOICCProfileReader::GOICCProfileReader(GInStream& stream) : GOICCProfileReader(stream.Clone()) {}
GOICCProfileReader::GOICCProfileReader(std::unique_ptr<GInStream> stream) : stream_(std::move(stream)) {}
GOICCProfileReader::~GOICCProfileReader() = default;

GBuffer GOICCProfileReader::ReadBytes(int32_t count) {
    GBuffer bytes;
    if (!stream_) return bytes;
    stream_->Reset();
    GReadFully(*stream_, bytes, count);
    return bytes;
}

GOICCProfileReader::ColorSpace GOICCProfileReader::GetColorSpace() {
    switch (GCReadUInt32(GCGetProfileBytes(ReadBytes(20)), 16)) {
        case GFourCharacters("GRAY"):
            return kGray;
        case GFourCharacters("RGB "):
            return kRGB;
        case GFourCharacters("CMYK"):
            return kCMYK;
        case GFourCharacters("Lab "):
            return kLab;
        default:
            return kOther;
    }
}

void GOICCProfileReader::GetWhitePoint(GArray<double>& point) {
    point = GCReadWhitePoint(GCGetProfileBytes(ReadBytes(kMaxProfileBytes)));
}

void GOICCProfileReader::GetBlackPoint(GArray<double>& point) {
    point = GCReadBlackPoint(GCGetProfileBytes(ReadBytes(kMaxProfileBytes)));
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
