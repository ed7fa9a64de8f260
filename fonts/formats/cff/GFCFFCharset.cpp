#include "fonts/formats/cff/GFCFFCharset.h"

#include <algorithm>
#include <tuple>

#include "fonts/formats/cff/GFCFFFont.h"
#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/cff/GFCFFPredefined.h"
#include "fonts/formats/cff/GFReportCFF.h"

namespace {

int32_t ReadAt(const GBuffer& bytes, int32_t at, int32_t size) {
    return static_cast<int32_t>(GFCFFReadBigEndian(bytes.GetBytes() + at, size));
}

void AppendSID(GBuffer& out, int32_t sid) {
    GFCFFAppendUnsigned(out, static_cast<uint16_t>(sid), 2);
}

// The number of a format is also the size of the count behind each SID.
GBuffer WriteCharsetIn(int32_t format, const GArray<int32_t>& sids) {
    const int32_t mostLeft = (1 << 8 * format) - 1;
    GBuffer out;
    out.AppendByte(static_cast<uint8_t>(format));
    for (int32_t gid = 1; gid < sids.GetCount(); ++gid) {
        AppendSID(out, sids[gid]);
        int32_t left = 0;
        for (; left < mostLeft && gid + 1 < sids.GetCount() && sids[gid + 1] == sids[gid] + int64_t{1}; ++gid) ++left;
        GFCFFAppendUnsigned(out, static_cast<uint64_t>(left), format);
    }
    return out;
}

}  // namespace

void GFCFFCharset::Clear() {
    sids_.RemoveAll();
    gids_.RemoveAll();
}

void GFCFFCharset::Read(const GFCFFFont& font, int32_t topDict, GFReport& report) {
    Clear();
    GFReportCFF located(&report, &font);
    const GFCFFDictIndex& topDicts = font.GetTopDicts();
    if (topDict < 0 || topDict >= topDicts.GetCount()) return located.Error(&topDicts, kGFCFFIndexOutOfBounds);
    const GFCFFDict& top = topDicts.GetDict(topDict);
    const GFCFFObject* charStrings = top.FindOperand(GFCFFKey::kCharStrings);
    if (!charStrings) return located.Error(&top, kGFCFFNoCharStrings);
    const auto* glyphs = GFCFFCast<GFCFFIndex>(charStrings);
    if (!glyphs) return located.Error(charStrings, kGFCFFCorruptIndex);

    const GFCFFObject* operand = top.FindOperand(GFCFFKey::kCharset);
    int32_t id = 0;
    if (!operand || GFCFFGetInteger(operand, id)) return SetPredefined(id, glyphs->GetCount(), report);
    ReadOperand(*operand, glyphs->GetCount(), located);
}

void GFCFFCharset::ReadOperand(const GFCFFObject& operand, int32_t glyphCount, GFReportCFF& report) {
    const GFReportCFFScope scope(report, &operand, GFReportCFF::kNoItem);
    const auto* data = GFCFFCast<GFCFFData>(&operand);
    if (!data) return report.Warning(kGFCFFCorruptData);
    const GBuffer& bytes = data->GetBuffer();
    if (bytes.IsEmpty()) return report.Warning(kGFCFFNotEnoughData);
    if (bytes.GetLength() == 1) return report.Error(kGFCFFNotEnoughData);

    sids_.Append(0);
    const int32_t format = bytes[0];
    int32_t end = 1;
    if (format == 0) {
        if (bytes.GetLength() < 2 * glyphCount - 1) report.Warning(kGFCFFNotEnoughData);
        end = ReadList(bytes, glyphCount);
    } else if (format <= 2) {
        end = ReadRanges(bytes, format, glyphCount);
    } else {
        GFCFFReportWarning(report, &operand, kGFCFFFormatNotSupported, GString(format));
    }
    if (sids_.GetCount() != glyphCount) return report.Warning(kGFCFFWrongCharsetLength);
    if (end < bytes.GetLength()) report.Warning(kGFCFFDataAtEnd);
}

int32_t GFCFFCharset::ReadList(const GBuffer& bytes, int32_t glyphCount) {
    int32_t at = 1;
    for (; sids_.GetCount() < glyphCount && at + 2 <= bytes.GetLength(); at += 2) sids_.Append(ReadAt(bytes, at, 2));
    return at;
}

int32_t GFCFFCharset::ReadRanges(const GBuffer& bytes, int32_t countSize, int32_t glyphCount) {
    int32_t at = 1;
    for (; sids_.GetCount() < glyphCount && at + 2 + countSize <= bytes.GetLength(); at += 2 + countSize) {
        const int32_t first = ReadAt(bytes, at, 2);
        const int32_t last = first + ReadAt(bytes, at + 2, countSize);
        // One more than any font has, so that a range that is too long is noticed.
        for (int32_t sid = first; sid <= last && sids_.GetCount() <= kGFCFFMaxItems; ++sid) sids_.Append(sid);
    }
    return at;
}

void GFCFFCharset::SetPredefined(int32_t id, int32_t glyphCount, GFReport& report) {
    Clear();
    if (id < 0 || id >= kGFCFFPredefinedCharsets)
        return GFReportErrorWithArgument(report, kGFCFFNotAPredefinedCharset, GString(id));
    const uint32_t table = kGFCFFISOAdobeCharset + static_cast<uint32_t>(id);
    if (GFCFFGetPredefinedTableLength(table) < glyphCount) {
        return GFReportErrorWithArgument(report, kGFCFFPredefinedCharsetTooShort, GString(id), GString(glyphCount));
    }
    const uint16_t* sids = GFCFFGetPredefinedTable(table);
    for (int32_t gid = 0; gid < glyphCount; ++gid) sids_.Append(sids[gid]);
}

int32_t GFCFFCharset::GetGID(int32_t sid) {
    if (gids_.IsEmpty()) {
        for (int32_t gid = sids_.GetCount() - 1; gid >= 0; --gid) gids_.Put(sids_[gid], gid);
    }
    const int32_t* gid = gids_.Find(sid);
    return gid ? *gid : -1;
}

void GFCFFWriteCharset(const GArray<int32_t>& sids, GBuffer& out) {
    out.SetLength(0);
    if (sids.GetCount() <= 1) {
        GFCFFAppendInteger(out, 0);
        return;
    }
    for (const int32_t format : {0, 1, 2}) {
        GBuffer bytes = WriteCharsetIn(format, sids);
        if (format == 0 || bytes.GetLength() < out.GetLength()) out = std::move(bytes);
    }
}

bool GFCFFWriteEncoding(const GHashMap<int32_t, GFCFFEncodedGlyph>& glyphs, GBuffer& out) {
    constexpr uint8_t kHasSupplement = 0x80;
    out.SetLength(0);
    int32_t listed = 0;
    GArray<GFCFFEncodedGlyph> supplement;
    for (const auto& [gid, glyph] : glyphs) {
        listed = std::clamp(gid, listed, UINT8_MAX);
        if (gid > UINT8_MAX) supplement.Append({glyph.code & UINT8_MAX, glyph.sid});
    }
    if (listed == 0) return GFCFFAppendInteger(out, 0);

    out.AppendByte(supplement.IsEmpty() ? 0 : kHasSupplement);
    out.AppendByte(static_cast<uint8_t>(listed));
    for (int32_t gid = 1; gid <= listed; ++gid) {
        const GFCFFEncodedGlyph* glyph = glyphs.Find(gid);
        out.AppendByte(glyph ? static_cast<uint8_t>(glyph->code) : 0);
    }
    if (supplement.IsEmpty()) return true;

    std::ranges::sort(supplement, {}, [](const GFCFFEncodedGlyph& glyph) { return std::tuple(glyph.code, glyph.sid); });
    const int32_t count = std::min(supplement.GetCount(), UINT8_MAX);
    out.AppendByte(static_cast<uint8_t>(count));
    for (int32_t i = 0; i < count; ++i) {
        out.AppendByte(static_cast<uint8_t>(supplement[i].code));
        AppendSID(out, supplement[i].sid);
    }
    return count == supplement.GetCount();
}
