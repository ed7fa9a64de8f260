#include "fonts/formats/cff/GFCFFDict.h"

#include <algorithm>

#include "fonts/access/GFException.h"
#include "fonts/formats/cff/GFCFFIndex.h"
#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/cff/GFReportCFF.h"
#include "foundation/GGuards.h"
#include "foundation/GLimits.h"

namespace {

bool HasLength(GFCFFOperandKind kind) {
    return kind == GFCFFOperandKind::SizeAndOffset || kind == GFCFFOperandKind::SizeAndLocalOffset;
}

bool IsLocal(GFCFFOperandKind kind) {
    return kind == GFCFFOperandKind::LocalOffset || kind == GFCFFOperandKind::SizeAndLocalOffset;
}

int32_t GetPlaceholderSize(GFCFFOperandKind kind, uint8_t width) {
    return HasLength(kind) ? 2 * width : width;
}

// Where the numbers end that start at a place; length or more when the data ends first.
int64_t SkipOperands(const uint8_t* bytes, int64_t at, int32_t length) {
    const auto endsReal = [](uint8_t byte) { return byte >> 4 == 15 || (byte & 15) == 15; };
    while (at < length) {
        const uint8_t lead = bytes[at];
        if (lead == kGFCFFLeadReal) {
            at = std::find_if(bytes + at + 1, bytes + length, endsReal) - bytes + 1;
        } else if (lead == kGFCFFLead16 || lead == kGFCFFLead32) {
            at += lead == kGFCFFLead16 ? 3 : 5;
        } else if (lead >= kGFCFFLeadSmall && lead != kGFCFFLeadFixed) {
            at += lead >= kGFCFFLeadPositive ? 2 : 1;
        } else {
            break;
        }
    }
    return at;
}

}  // namespace

int32_t GFCFFDict::FindOperator(uint16_t code) const {
    const Entry* found = std::ranges::find(entries_, code, &Entry::code);
    return found != entries_.end() ? static_cast<int32_t>(found - entries_.begin()) : -1;
}

GFCFFObject* GFCFFDict::FindOperand(uint16_t code) const {
    const int32_t i = FindOperator(code);
    return i >= 0 ? GetOperand(i) : nullptr;
}

bool GFCFFDict::RemoveOperator(uint16_t code) {
    const int32_t i = FindOperator(code);
    if (i >= 0) RemoveAt(i);
    return i >= 0;
}

int32_t GFCFFDict::GetSize(uint8_t width) const {
    int64_t size = 0;
    for (const auto& [code, operand, kind] : entries_) {
        size += code > UINT8_MAX ? 2 : 1;
        if (operand)
            size += kind == GFCFFOperandKind::Inline ? operand->GetSize(width) : GetPlaceholderSize(kind, width);
    }
    return GToInt32(size);
}

void GFCFFDict::Write(uint8_t width, GBuffer& out, GArray<GFCFFOffsetFixup>& fixups) const {
    for (const auto& [code, operand, kind] : entries_) {
        if (operand && kind == GFCFFOperandKind::Inline) {
            operand->Write(width, out, fixups);
        } else if (operand) {
            fixups.Append({out.GetLength(), HasLength(kind), width, operand.Get(), IsLocal(kind) ? this : nullptr});
            GFCFFAppendUnsigned(out, 0, GetPlaceholderSize(kind, width));
        }
        GFCFFAppendOperator(out, code);
    }
}

int32_t GFCFFDict::Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report) {
    constexpr uint8_t kLastOperator = GFCFFKey::kNominalWidthX;
    Clear();
    for (int32_t start = 0; start < length;) {
        if (GetCount() == kMaxCFFDictEntries) {
            report.Error(this, kGFCFFTooLarge);
            return -1;
        }
        const int32_t end = GToInt32(SkipOperands(bytes, start, length));
        if (end >= length || (bytes[end] == kGFCFFEscape && end + 1 == length)) {
            report.Warning(this, kGFCFFMissingOperator);
            break;
        }
        const uint8_t lead = bytes[end];
        if (lead == kGFCFFLeadFixed) {
            GFCFFReportError(report, this, kGFCFFInvalidOpcode, GString(start));
            return -1;
        }
        if (lead > kLastOperator) GFCFFReportWarning(report, this, kGFCFFInvalidDictOperator, GString(int32_t{lead}));

        GSharedObject<GFCFFData> operand;
        if (end > start) {
            operand = GMakeShared<GFCFFData>();
            operand->Read(bytes + start, end - start, copy, report);
        }
        const bool isEscaped = lead == kGFCFFEscape;
        AddOperator(static_cast<uint16_t>(isEscaped ? kGFCFFEscaped + bytes[end + 1] : lead), operand,
                    GFCFFOperandKind::Inline);
        start = end + (isEscaped ? 2 : 1);
    }
    return length;
}

void GFCFFDictIndex::AddDict(GSharedObject<GFCFFDict> dict) {
    if (GetCount() == kGFCFFMaxItems) throw GFException(kGFCFFTooLarge);
    dicts_.Append(std::move(dict));
}

int64_t GFCFFDictIndex::GetDataSize(uint8_t width) const {
    int64_t size = 0;
    for (const GSharedObject<GFCFFDict>& dict : dicts_) size += dict->GetSize(width);
    return size;
}

int32_t GFCFFDictIndex::GetOffsetSize(int64_t dataSize) const {
    if (GFCFFIndexHead::GetSize(GetCount(), 1) + dataSize <= UINT8_MAX) return 1;
    return GFCFFIndexHead::GetSize(GetCount(), 2) + dataSize <= UINT16_MAX ? 2 : 4;
}

int32_t GFCFFDictIndex::GetSize(uint8_t width) const {
    const int64_t dataSize = GetDataSize(width);
    return GToInt32(GFCFFIndexHead::GetSize(GetCount(), GetOffsetSize(dataSize)) + dataSize);
}

void GFCFFDictIndex::Write(uint8_t width, GBuffer& out, GArray<GFCFFOffsetFixup>& fixups) const {
    GArray<int32_t> sizes;
    for (const GSharedObject<GFCFFDict>& dict : dicts_) sizes.Append(dict->GetSize(width));
    GFCFFIndexHead::Write(sizes, GetOffsetSize(GetDataSize(width)), out);
    for (const GSharedObject<GFCFFDict>& dict : dicts_) dict->Write(width, out, fixups);
}

int32_t GFCFFDictIndex::Parse(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report, int32_t wanted) {
    dicts_.RemoveAll();
    GFCFFIndexHead head;
    if (!head.Read(bytes, length, *this, report)) return -1;
    if (wanted >= head.GetCount()) {
        GFCFFReportError(report, this, kGFCFFIndexOutOfBounds, GString(wanted));
        return -1;
    }
    for (int32_t i = 0; i < head.GetCount(); ++i) {
        if (wanted >= 0 && i != wanted) continue;
        const int64_t start = head.GetPosition(i);
        const int64_t end = head.GetPosition(i + 1);
        if (start >= end || end > length) {
            GFCFFReportError(report, this, kGFCFFItemOutsideIndex, GString(i));
            return -1;
        }
        AddDict(GMakeShared<GFCFFDict>());
        GFCFFDict& dict = *dicts_.GetLast();
        if (dict.Read(bytes + start, static_cast<int32_t>(end - start), copy, report) < 0) {
            report.Error(&dict, kGFCFFCorruptDict);
            return -1;
        }
    }
    return head.GetLength(length, *this, report);
}
