#include "colour/management/GCICCProfile.h"

#include <algorithm>

#include "filters/ciphers/GMD5.h"
#include "foundation/GGuards.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/encodings/GUnicodeEncoding.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/text/GString.h"
#include "platform/files/GCopyStream.h"
#include "platform/files/GFileInStream.h"

namespace {

constexpr int32_t kHeaderLength = 128;

constexpr uint32_t kClasses[] = {GFourCharacters("abst"), GFourCharacters("link"), GFourCharacters("mntr"),
                                 GFourCharacters("nmcl"), GFourCharacters("prtr"), GFourCharacters("scnr"),
                                 GFourCharacters("spac")};

// The text of the first language, in the machine's byte order.
GBuffer FirstLocalizedText(GCProfileBytes tag) {
    GBuffer text;
    if (GCReadUInt32(tag, 8) == 0) return text;
    const size_t length = GCReadUInt32(tag, 20), offset = GCReadUInt32(tag, 24);
    for (size_t i = offset; i + 1 < std::min(offset + length, tag.size()); i += 2)
        text.AppendUnit16(GCReadUInt16(tag, i));
    return text;
}

GBuffer PlainText(GCProfileBytes tag) {
    if (tag.size() < 12) return {};
    GCProfileBytes text = tag.subspan(12, std::min<size_t>(GCReadUInt32(tag, 8), tag.size() - 12));
    while (!text.empty() && text.back() == 0) text = text.first(text.size() - 1);
    return GBuffer(text.data(), static_cast<int32_t>(text.size()));
}

}  // namespace

GCICCProfile::GCICCProfile(const GPathName& path) : path_(path) {}

GCICCProfile::GCICCProfile(GBuffer data) : loaded_(true), data_(std::move(data)) {}

GCICCProfile::~GCICCProfile() = default;

const GBuffer& GCICCProfile::GetData() const {
    if (!loaded_) {
        GFileInStream file(path_);
        file.Read(data_, GToInt32(file.GetSize()));
        loaded_ = true;
    }
    return data_;
}

std::unique_ptr<GInStream> GCICCProfile::GetDataStream() const {
    return std::make_unique<GMemoryInStream>(GetData());
}

GCProfileBytes GCICCProfile::GetValidBytes() const {
    return GetProfileClass() != 0 ? GCGetProfileBytes(data_) : GCProfileBytes();
}

uint32_t GCICCProfile::GetProfileClass() const {
    if (GetData().GetLength() < kHeaderLength) return 0;
    const uint32_t code = GCReadUInt32(GCGetProfileBytes(data_), 12);
    return std::find(std::begin(kClasses), std::end(kClasses), code) != std::end(kClasses) ? code : 0;
}

GCSpaceKind GCICCProfile::GetColorFamily() const {
    switch (GCReadUInt32(GetValidBytes(), 16)) {
        case GFourCharacters("GRAY"):
            return GCSpaceKind::Gray;
        case GFourCharacters("RGB "):
            return GCSpaceKind::RGB;
        case GFourCharacters("CMYK"):
            return GCSpaceKind::CMYK;
        case GFourCharacters("Lab "):
            return GCSpaceKind::Lab;
        case GFourCharacters("XYZ "):
            return GCSpaceKind::XYZ;
        default:
            return GCSpaceKind::None;
    }
}

void GCICCProfile::GetDescription(GString& out) const {
    const GCProfileBytes tag = GCFindTag(GetValidBytes(), GFourCharacters("desc"));
    if (tag.size() < 4) return out.Clear();
    out = GCReadUInt32(tag, 0) == GFourCharacters("mluc")
              ? GString(FirstLocalizedText(tag), GUnicodeEncoding::GetGlobal(), false)
              : GString(PlainText(tag), GASCIIEncoding::GetGlobal(), true);
}

void GCICCProfile::GetWhitePoint(GArray<double>& out) const {
    out = GCReadWhitePoint(GetValidBytes());
}

void GCICCProfile::GetBlackPoint(GArray<double>& out) const {
    out = GCReadBlackPoint(GetValidBytes());
}

const GBuffer& GCICCProfile::GetDigest() const {
    if (digest_.IsEmpty()) MD5DigestBuffer(GetData(), digest_);
    return digest_;
}

int32_t GCICCProfile::GetHeaderHash() const {
    return GetData().Substring(0, std::min(kHeaderLength, GetData().GetLength())).Hash();
}

GBuffer GCICCProfile::GetProfileID() const {
    return GetValidBytes().empty() ? GBuffer() : data_.Substring(84, 16);
}

bool GCICCProfile::IsSameProfile(const GCICCProfile* a, const GCICCProfile* b) {
    if (a == b) return true;
    if (!a || !b || a->GetData().GetLength() != b->GetData().GetLength()) return false;
    return a->GetData() == b->GetData();
}
