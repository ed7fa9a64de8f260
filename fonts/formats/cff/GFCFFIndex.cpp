#include "fonts/formats/cff/GFCFFIndex.h"

#include <algorithm>
#include <bit>

#include "fonts/access/GFException.h"
#include "fonts/formats/cff/GFCFFNumbers.h"
#include "fonts/formats/cff/GFReportCFF.h"

void GFCFFIndex::SetItems(const GArray<GBuffer>& items) {
    GArray<int32_t> sizes;
    sizes.Reserve(items.GetCount());
    int64_t total = 0;
    for (const GBuffer& item : items) {
        sizes.Append(item.GetLength());
        total += item.GetLength();
    }
    const auto offsetSize = static_cast<int32_t>((std::bit_width(static_cast<uint64_t>(total + 1)) + 7) / 8);
    const int64_t length = GFCFFIndexHead::GetSize(items.GetCount(), offsetSize) + total;
    if (items.GetCount() > kGFCFFMaxItems || length > INT32_MAX) throw GFException(kGFCFFTooLarge);

    GBuffer image;
    image.Reserve(static_cast<int32_t>(length));
    GFCFFIndexHead::Write(sizes, offsetSize, image);
    for (const GBuffer& item : items) image += item;
    SetBuffer(std::move(image));
}

int32_t GFCFFIndex::GetCount() const {
    return GetBuffer().GetLength() < 2 ? 0 : static_cast<int32_t>(GFCFFReadBigEndian(GetBuffer().GetBytes(), 2));
}

int32_t GFCFFIndex::GetItemStart(int32_t item) const {
    return static_cast<int32_t>(GetItemBytes(item).data() - GetBuffer().GetBytes());
}

void GFCFFIndex::GetItem(int32_t item, GBuffer& out) const {
    const std::span<const uint8_t> bytes = GetItemBytes(item);
    out.AssignBytes(bytes.data(), static_cast<int32_t>(bytes.size()));
}

std::span<const uint8_t> GFCFFIndex::GetItemBytes(int32_t item) const {
    if (item < 0 || item >= GetCount()) throw GFException(kGFCFFIndexOutOfBounds);
    const uint8_t* image = GetBuffer().GetBytes();
    const GFCFFIndexHead head = GFCFFIndexHead::Of(image);
    const int64_t start = head.GetPosition(item);
    return {image + start, image + std::max(start, head.GetPosition(item + 1))};
}

int32_t GFCFFIndex::Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report) {
    GFCFFIndexHead head;
    if (!head.Read(bytes, length, *this, report)) return -1;
    const int32_t used = head.GetLength(length, *this, report);
    if (used < 0) return -1;
    for (int32_t i = 0; i < head.GetCount(); ++i) {
        if (head.GetPosition(i) <= used) continue;
        GFCFFReportError(report, this, kGFCFFItemOutsideIndex, GString(i));
        return -1;
    }
    return GFCFFData::Read(bytes, used, copy, report);
}

bool GFCFFIndexHead::Read(const uint8_t* bytes, int32_t length, const GFCFFObject& object, GFReportCFF& report) {
    if (length < 2) return report.Fail(&object, kGFCFFCorruptIndex);
    if (length == 2 && GFCFFReadBigEndian(bytes, 2) > 0) return false;
    *this = Of(bytes);
    if (count_ > 0 && (offsetSize_ < 1 || offsetSize_ > 4)) {
        return report.Fail(&object, {kGFCFFInvalidOffSize, {GString(offsetSize_)}});
    }
    return GetSize(count_, offsetSize_) <= length || report.Fail(&object, kGFCFFCorruptIndex);
}

GFCFFIndexHead GFCFFIndexHead::Of(const uint8_t* bytes) {
    GFCFFIndexHead head;
    head.bytes_ = bytes;
    head.count_ = static_cast<int32_t>(GFCFFReadBigEndian(bytes, 2));
    head.offsetSize_ = head.count_ > 0 ? bytes[2] : 0;
    return head;
}

int64_t GFCFFIndexHead::GetPosition(int32_t i) const {
    const int64_t offset = count_ > 0 ? GFCFFReadBigEndian(bytes_ + 3 + i * offsetSize_, offsetSize_) : 1;
    return GetSize(count_, offsetSize_) - 1 + offset;
}

int32_t GFCFFIndexHead::GetLength(int32_t available, const GFCFFObject& object, GFReportCFF& report) const {
    const int64_t length = GetPosition(count_);
    if (length >= GetSize(count_, offsetSize_) && length <= available) return static_cast<int32_t>(length);
    report.Error(&object, kGFCFFCorruptIndex);
    return -1;
}

void GFCFFIndexHead::Write(const GArray<int32_t>& itemSizes, int32_t offsetSize, GBuffer& out) {
    GFCFFAppendUnsigned(out, static_cast<uint64_t>(itemSizes.GetCount()), 2);
    if (itemSizes.IsEmpty()) return;
    out.AppendByte(static_cast<uint8_t>(offsetSize));
    uint64_t offset = 1;
    GFCFFAppendUnsigned(out, offset, offsetSize);
    for (const int32_t size : itemSizes) GFCFFAppendUnsigned(out, offset += static_cast<uint64_t>(size), offsetSize);
}
