#pragma once

#include "fonts/formats/cff/GFCFFObject.h"
#include "fonts/formats/cff/GFCFFOperators.h"

// What stands before the operator when a DICT is written.
enum class GFCFFOperandKind : int32_t {
    Inline = 1,         // the object's own bytes
    Offset = 2,         // where it lies in the font
    SizeAndOffset = 3,  // as a Private DICT is named
    LocalOffset = 4,    // where it lies from the start of this DICT, as Subrs are named
    SizeAndLocalOffset = 5,
};

// Operators with their operands, in the order in which they came. An operator may repeat; the first is found.
//
// A DICT that was read holds each run of numbers as data, also where they are offsets.
class GFCFFDict : public GFCFFObject {
  public:
    static constexpr GFCFFType kType = GFCFFType::Dict;

    GFCFFDict() : GFCFFObject(kType) {}

    // i must lie below the count. Operands are lent, and null where an operator has none.
    int32_t GetCount() const { return entries_.GetCount(); }
    uint16_t GetOperator(int32_t i) const { return entries_[i].code; }
    GFCFFObject* GetOperand(int32_t i) const { return entries_[i].operand.Get(); }
    GFCFFOperandKind GetOperandKind(int32_t i) const { return entries_[i].kind; }
    // -1 and null when the operator isn't there.
    int32_t FindOperator(uint16_t code) const;
    GFCFFObject* FindOperand(uint16_t code) const;

    void AddOperator(uint16_t code, GSharedObject<GFCFFObject> operand, GFCFFOperandKind kind) {
        entries_.Append({code, std::move(operand), kind});
    }
    bool RemoveOperator(uint16_t code);
    void RemoveAt(int32_t i) { entries_.RemoveAt(i); }
    void Clear() { entries_.RemoveAll(); }

    int32_t GetSize(uint8_t width) const override;
    void Write(uint8_t width, GBuffer& out, GArray<GFCFFOffsetFixup>& fixups) const override;
    // A failure keeps the entries before it.
    int32_t Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report) override;

  private:
    struct Entry {
        uint16_t code;
        GSharedObject<GFCFFObject> operand;
        GFCFFOperandKind kind;
    };

    GArray<Entry> entries_;
};

// An INDEX whose items are DICTs: the Top DICTs of a file, the FDArray of a font for CIDs.
class GFCFFDictIndex : public GFCFFObject {
  public:
    static constexpr GFCFFType kType = GFCFFType::DictIndex;
    static constexpr int32_t kAllItems = -1;

    GFCFFDictIndex() : GFCFFObject(kType) {}

    int32_t GetCount() const { return dicts_.GetCount(); }
    // i must lie below the count.
    GFCFFDict& GetDict(int32_t i) const { return *dicts_[i]; }
    // Throws 700319 when the INDEX is full.
    void AddDict(GSharedObject<GFCFFDict> dict);

    int32_t GetSize(uint8_t width) const override;
    void Write(uint8_t width, GBuffer& out, GArray<GFCFFOffsetFixup>& fixups) const override;
    int32_t Read(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report) override {
        return Parse(bytes, length, copy, report, kAllItems);
    }
    // Reads only the wanted item, which becomes DICT 0; the answer is still the length of the whole INDEX.
    int32_t Parse(const uint8_t* bytes, int32_t length, bool copy, GFReportCFF& report, int32_t wanted);

  private:
    int64_t GetDataSize(uint8_t width) const;
    int32_t GetOffsetSize(int64_t dataSize) const;

    GArray<GSharedObject<GFCFFDict>> dicts_;
};
