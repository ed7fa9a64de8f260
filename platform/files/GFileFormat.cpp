#include "platform/files/GFileFormat.h"

#include <algorithm>
#include <initializer_list>
#include <memory>
#include <string_view>

#include "foundation/memory/GBigEndian.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "platform/files/GCopyStream.h"
#include "platform/files/GResourceForkReader.h"

namespace {

constexpr int32_t kProbeSize = 4096;

// The beginning of a stream, and its size where a test needs that.
class Probe {
  public:
    explicit Probe(GInStream& stream) : stream_(stream) {
        stream.Reset();
        stream.Read(bytes_, kProbeSize);
    }

    std::string_view GetText() const { return bytes_.GetView(); }
    bool Has(std::string_view text) const { return GetText().find(text) != std::string_view::npos; }
    bool Begins(std::string_view text) const { return GetText().starts_with(text); }
    bool IsLongerThan(int32_t length) const { return bytes_.GetLength() > length; }
    uint32_t GetBig(int32_t offset, int32_t width) const {
        return static_cast<uint32_t>(GReadBigEndian(bytes_.GetBytes() + offset, width));
    }
    uint32_t GetLittle32(int32_t offset) const { return __builtin_bswap32(GetBig(offset, 4)); }
    GInStream& GetStream() const { return stream_; }
    uint64_t GetSize() {
        if (size_ == kUnknown) {
            stream_.Reset();
            size_ = GGetStreamLength(stream_);
        }
        return size_;
    }

  private:
    static constexpr uint64_t kUnknown = ~uint64_t{0};

    GInStream& stream_;
    GBuffer bytes_;
    uint64_t size_ = kUnknown;
};

// Fonts of the sfnt family begin with a version, a count of tables and 16 bytes for each: tag, checksum, offset,
// length.
uint32_t GetTableCount(const Probe& probe) {
    return probe.GetBig(4, 2);
}

bool HasRoomForTables(Probe& probe) {
    return uint64_t{16} * GetTableCount(probe) < probe.GetSize();
}

bool HasTable(Probe& probe, std::string_view tag) {
    for (uint32_t i = 0; i < GetTableCount(probe); ++i) {
        const int32_t record = static_cast<int32_t>(12 + 16 * i);
        if (!probe.IsLongerThan(record + 15)) return false;
        if (probe.GetText().substr(record, 4) == tag) return probe.GetBig(record + 8, 4) < probe.GetSize();
    }
    return false;
}

bool HasTables(Probe& probe, std::initializer_list<std::string_view> tags) {
    return std::all_of(tags.begin(), tags.end(), [&](std::string_view tag) { return HasTable(probe, tag); });
}

GFileFormat ClassifyFont(Probe& probe) {
    const auto none = GFileFormat::NotImplemented;
    if (!probe.IsLongerThan(12)) return none;
    const bool isCFF = probe.Begins("OTTO");
    if (!isCFF && !probe.Begins(std::string_view("\0\1", 2))) return none;
    if (GetTableCount(probe) < 8 || !HasRoomForTables(probe)) return none;
    if (!HasTables(probe, {"cmap", "head", "hhea", "hmtx", "maxp", "post"})) return none;
    const bool hasCFF = HasTable(probe, "CFF ");
    const bool hasTrueType = HasTables(probe, {"glyf", "loca"});
    if (isCFF ? !hasCFF : !hasTrueType) return none;
    if (hasCFF && hasTrueType) return GFileFormat::OpenTypeCFFTrueType;
    return isCFF ? GFileFormat::OpenTypeCFF : GFileFormat::TrueType;
}

// An EPS file may carry a preview; its header then tells where the PostScript begins.
bool IsEPS(Probe& probe) {
    GBuffer section;
    std::string_view text = probe.GetText();
    if (probe.IsLongerThan(8) && probe.Begins("\xC5\xD0\xD3\xC6")) {
        probe.GetStream().Reset();
        probe.GetStream().Skip(std::max(static_cast<int32_t>(probe.GetLittle32(4)), 0));
        probe.GetStream().Read(section, kProbeSize);
        text = section.GetView();
    }
    const size_t start = text.find("%!PS-Adobe");
    if (start == text.npos) return false;
    const size_t end = text.find_first_of("\r\n", start);
    return end != text.npos && text.substr(start, end - start).find("EPSF") != text.npos;
}

bool IsCMap(const Probe& probe) {
    const size_t start = probe.GetText().find("%!PS-Adobe-");
    return start != std::string_view::npos && probe.GetText().find("Resource-CMap", start) != std::string_view::npos;
}

bool IsType1(const Probe& probe) {
    return (probe.Has("%!PS-AdobeFont") || probe.Has("%!FontType1")) &&
           !probe.Has("%This file serves as a place holder in the Windows font registry");
}

bool IsMacTrueType(Probe& probe) {
    return probe.IsLongerThan(12) && probe.Begins("true") && GetTableCount(probe) >= 9 && HasRoomForTables(probe) &&
           HasTables(probe, {"cmap", "glyf", "head", "hhea", "hmtx", "loca", "maxp", "name", "post"});
}

bool IsJPEG(const Probe& probe) {
    return probe.IsLongerThan(3) && (probe.GetBig(0, 4) == 0xFFD8FFE0 || probe.GetBig(0, 4) == 0xFFD9FFE0);
}

bool IsFormat(Probe& probe, GFileFormat format) {
    constexpr char kSegmentMarker = '\x80';
    switch (format) {
        case GFileFormat::PDF:
            return probe.Has("%PDF-");
        case GFileFormat::PostScript:
            return probe.Has("%!PS-Adobe");
        case GFileFormat::EPS:
            return IsEPS(probe);
        case GFileFormat::JPEG:
            return IsJPEG(probe);
        case GFileFormat::GIF:
            return probe.Begins("GIF87a") || probe.Begins("GIF89a");
        case GFileFormat::TIFF:
            return probe.Begins(std::string_view("II*\0", 4)) || probe.Begins(std::string_view("MM\0*", 4));
        case GFileFormat::Bitmap:
            return probe.IsLongerThan(5) && probe.GetLittle32(2) == probe.GetSize();
        case GFileFormat::CMap:
            return IsCMap(probe);
        case GFileFormat::MultipleMasterType1:
            return (probe.Has("%!PS-AdobeFont") || probe.Has("%!FontType1")) && probe.Has("BlendDesignPositions");
        case GFileFormat::WindowsType1:
            return IsType1(probe) && probe.GetText().front() == kSegmentMarker;
        case GFileFormat::PostScriptType1:
            return IsType1(probe) && probe.GetText().front() != kSegmentMarker;
        case GFileFormat::OpenTypeCFF:
        case GFileFormat::TrueType:
        case GFileFormat::OpenTypeCFFTrueType:
            return ClassifyFont(probe) == format;
        case GFileFormat::TrueTypeCollection:
            return probe.IsLongerThan(16) && probe.Begins("ttcf") && probe.GetBig(8, 4) < probe.GetSize();
        case GFileFormat::MacType1:
            return probe.IsLongerThan(6) && probe.Begins("typ1") && GetTableCount(probe) > 0 && HasRoomForTables(probe);
        case GFileFormat::MacTrueType:
            return IsMacTrueType(probe);
        case GFileFormat::MacResourceFork:
            return GIsResourceFork(probe.GetStream(), static_cast<uint32_t>(probe.GetSize()));
        case GFileFormat::ICCProfile:
            return probe.GetSize() >= 127 && probe.GetBig(0, 4) == probe.GetSize();
        case GFileFormat::FontMetrics:
            return probe.Has("StartFontMetrics");
        case GFileFormat::XML:
            return probe.Begins("<?xml ");
        default:
            return false;
    }
}

}  // namespace

bool GDetectFileFormat(GInStream& stream, int32_t kind) {
    const std::unique_ptr<GInStream> clone = stream.Clone();
    if (!clone) return false;
    Probe probe(*clone);
    return IsFormat(probe, static_cast<GFileFormat>(kind));
}
