#pragma once

#include <span>

#include "fonts/formats/cff/GFCFFObject.h"

// No INDEX has more items, and so no font more glyphs.
inline constexpr int32_t kGFCFFMaxItems = UINT16_MAX;

// A list of byte strings, kept as it stands in a file:
//
//     count (2 bytes) | size of an offset (1) | count + 1 offsets | the items, back to back
//
// Offsets count from the byte before the first item, so the first is 1. An empty list is its count alone.
class GFCFFIndex : public GFCFFData {
  public:
    static constexpr GFCFFType kType = GFCFFType::Index;

    GFCFFIndex() : GFCFFIndex(GArray<GBuffer>()) {}
    explicit GFCFFIndex(const GArray<GBuffer>& items) : GFCFFData(kType) { SetItems(items); }

    // Copies them. Throws 700319, and keeps what it has, when they are too many or too large.
    void SetItems(const GArray<GBuffer>& items);

    int32_t GetCount() const;
    // All three throw 700302 for an item that doesn't exist. One whose offsets fall is empty.
    int32_t GetItemStart(int32_t item) const;
    void GetItem(int32_t item, GBuffer& out) const;
    // Lent until the INDEX changes.
    std::span<const uint8_t> GetItemBytes(int32_t item) const;

    // Checks the bytes; a failure leaves the INDEX as it was.
    int32_t Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report) override;

  private:
    using GFCFFData::SetBuffer;
};

// The head of an INDEX of any kind in foreign bytes, which it borrows.
class GFCFFIndexHead {
  public:
    // False when the offsets aren't all there. That is reported against the object, unless the bytes end right behind
    // the count.
    bool Read(const uint8_t* bytes, int32_t length, const GFCFFObject& object, GFReportCFF& report);
    // Of bytes that have passed Read before.
    static GFCFFIndexHead Of(const uint8_t* bytes);

    int32_t GetCount() const { return count_; }
    // Where offset i leads, counted from the start of the INDEX; i may be the count. Nobody has checked it.
    int64_t GetPosition(int32_t i) const;
    // The length of the whole INDEX by its last offset; -1 and 700306 when that can't be.
    int32_t GetLength(int32_t available, const GFCFFObject& object, GFReportCFF& report) const;

    static int64_t GetSize(int32_t count, int32_t offsetSize) {
        return count == 0 ? 2 : 3 + (count + int64_t{1}) * offsetSize;
    }
    static void Write(const GArray<int32_t>& itemSizes, int32_t offsetSize, GBuffer& out);

  private:
    const uint8_t* bytes_ = nullptr;
    int32_t count_ = 0;
    int32_t offsetSize_ = 0;
};
