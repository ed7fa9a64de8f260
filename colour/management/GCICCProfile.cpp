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
constexpr int32_t kTagLength = 12;

constexpr uint32_t kClasses[] = {GFourCharacters("abst"), GFourCharacters("link"), GFourCharacters("mntr"),
                                 GFourCharacters("nmcl"), GFourCharacters("prtr"), GFourCharacters("scnr"),
                                 GFourCharacters("spac")};

uint32_t BigEndian(const GBuffer& bytes, int64_t offset) {
    return offset < 0 || offset + 4 > bytes.GetLength() ? 0 : GReadBigEndian32(bytes.GetBytes() + offset);
}

double Fixed(const GBuffer& bytes, int64_t offset) {
    return static_cast<int32_t>(BigEndian(bytes, offset)) / 65536.0;
}

// The text of the first language, in the machine's byte order.
GBuffer FirstLocalizedText(const GBuffer& tag) {
    GBuffer text;
    if (BigEndian(tag, 8) == 0) return text;
    const int64_t length = BigEndian(tag, 20), offset = BigEndian(tag, 24);
    for (int64_t i = offset; i + 1 < std::min<int64_t>(offset + length, tag.GetLength()); i += 2) {
        text.AppendUnit16(static_cast<uint16_t>(tag[int32_t(i)] << 8 | tag[int32_t(i + 1)]));
    }
    return text;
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

uint32_t GCICCProfile::ReadUInt32(int64_t offset) const {
    return BigEndian(GetData(), offset);
}

uint32_t GCICCProfile::GetProfileClass() const {
    if (GetData().GetLength() < kHeaderLength) return 0;
    const uint32_t code = ReadUInt32(12);
    return std::find(std::begin(kClasses), std::end(kClasses), code) != std::end(kClasses) ? code : 0;
}

GCSpaceKind GCICCProfile::GetColorFamily() const {
    if (!HasValidHeader()) return GCSpaceKind::None;
    switch (ReadUInt32(16)) {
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

GBuffer GCICCProfile::FindTag(uint32_t signature) const {
    if (!HasValidHeader()) return {};
    const int64_t room = (data_.GetLength() - kHeaderLength - 4) / kTagLength;
    for (int64_t i = std::min<int64_t>(ReadUInt32(kHeaderLength), room) - 1; i >= 0; --i) {
        const int64_t entry = kHeaderLength + 4 + i * kTagLength;
        if (ReadUInt32(entry) != signature) continue;
        const int64_t offset = ReadUInt32(entry + 4), size = ReadUInt32(entry + 8);
        if (offset >= data_.GetLength()) return {};
        return data_.Substring(static_cast<int32_t>(offset),
                               static_cast<int32_t>(std::min<int64_t>(size, data_.GetLength() - offset)));
    }
    return {};
}

void GCICCProfile::GetDescription(GString& out) const {
    out.Clear();
    const GBuffer tag = FindTag(GFourCharacters("desc"));
    if (tag.GetLength() < 4) return;
    if (BigEndian(tag, 0) == GFourCharacters("mluc")) {
        out = GString(FirstLocalizedText(tag), GUnicodeEncoding::GetGlobal(), false);
        return;
    }
    const int64_t count = std::min<int64_t>(BigEndian(tag, 8), tag.GetLength() - 12);
    GBuffer text = count > 0 ? tag.Substring(12, static_cast<int32_t>(count)) : GBuffer();
    while (!text.IsEmpty() && text[text.GetLength() - 1] == 0) text.SetLength(text.GetLength() - 1);
    out = GString(text, GASCIIEncoding::GetGlobal(), true);
}

void GCICCProfile::GetPoint(uint32_t signature, const double* fallback, GArray<double>& out) const {
    out.RemoveAll();
    const GBuffer tag = FindTag(signature);
    for (int i = 0; i < 3; ++i) out.Append(tag.GetLength() >= 20 ? Fixed(tag, 8 + 4 * i) : fallback[i]);
}

void GCICCProfile::GetWhitePoint(GArray<double>& out) const {
    constexpr double kDaylight[] = {0.9505, 1, 1.089};
    GetPoint(GFourCharacters("wtpt"), kDaylight, out);
}

void GCICCProfile::GetBlackPoint(GArray<double>& out) const {
    constexpr double kBlack[] = {0, 0, 0};
    GetPoint(GFourCharacters("bkpt"), kBlack, out);
}

const GBuffer& GCICCProfile::GetDigest() const {
    if (digest_.IsEmpty()) MD5DigestBuffer(GetData(), digest_);
    return digest_;
}

int32_t GCICCProfile::GetHeaderHash() const {
    return GetData().Substring(0, std::min(kHeaderLength, GetData().GetLength())).Hash();
}

GBuffer GCICCProfile::GetProfileID() const {
    return HasValidHeader() ? data_.Substring(84, 16) : GBuffer();
}

bool GCICCProfile::IsSameProfile(const GCICCProfile* a, const GCICCProfile* b) {
    if (a == b) return true;
    if (!a || !b || a->GetData().GetLength() != b->GetData().GetLength()) return false;
    return a->GetData() == b->GetData();
}
