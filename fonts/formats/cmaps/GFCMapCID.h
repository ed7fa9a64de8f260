#pragma once

#include "fonts/formats/cmaps/GFCMap.h"

class GString;

// The glyph number (CID) that each code of a composite font selects. Codes that are no characters have numbers for
// their blank glyphs in sections of their own ("notdef"), where a whole range has one number.
class GFCMapCIDImp : public GFCMapImp {
  public:
    // Fonts number their glyphs with 16 bits. What a file has above is taken for the last one.
    static constexpr int32_t kMaxCID = 65535;

    using Table = GFCodeTable<int32_t>;
    enum Section : int32_t { kChars, kRanges, kNotdefChars, kNotdefRanges, kSectionCount };

    explicit GFCMapCIDImp(GFCMapHeader header = {}) : GFCMapImp(std::move(header)) {}

    bool IsSameSource(const GFParsedStreamImp& other) const override;
    GNameKey GetKindId() const override { return GFKinds::Get().cmapCID; }
    bool IsKindOf(GNameKey kind) const override { return kind == GFKinds::Get().cmapCID || GFCMapImp::IsKindOf(kind); }
    MapKind GetMapKind() const override { return kCIDMap; }
    void SetUseCMap(GFCMapImp* parent) override;

    // The first number of a code stays. cid is that of the low code.
    void AddCIDChar(const GCharCode& code, int32_t cid) { Add(kChars, code, code, cid); }
    void AddCIDRange(const GCharCode& low, const GCharCode& high, int32_t cid) { Add(kRanges, low, high, cid); }
    void AddNotdefChar(const GCharCode& code, int32_t cid) { Add(kNotdefChars, code, code, cid); }
    void AddNotdefRange(const GCharCode& low, const GCharCode& high, int32_t cid) {
        Add(kNotdefRanges, low, high, cid);
    }
    const Table& GetTable(Section section) const { return tables_[section]; }
    // Of a code that the entry holds.
    static int32_t GetCIDOf(Section section, const Table::Entry& entry, GFCodeKey key);

    // False, and cid as it was, for a code that neither this CMap nor those below it know. A CMap's own notdef sections
    // come before its parent.
    bool GetCID(const GCharCode& code, int32_t& cid) const { return FindCID(GFMakeCodeKey(code), cid); }
    // The codes of a number. What a parent says counts only for codes that this CMap doesn't map otherwise, and is
    // asked for only when this one has none.
    bool GetCode(int32_t cid, GCharCode& code) const;
    void GetCodes(int32_t cid, GArray<GCharCode>& codes) const;
    // Codes without a number leave no gap in cids; the answer is false then.
    bool GetCIDs(const GBuffer& bytes, GArray<int32_t>& cids) const;

    // The lowest and highest numbers of the chain, without notdef sections; INT32_MAX and -1 when there are none.
    int32_t GetMinCID() const { return minCID_; }
    int32_t GetMaxCID() const { return maxCID_; }
    // Whether the codes are UTF-16 units. The name tells.
    bool IsUnicodeBased() const;

  private:
    // Entries by the numbers that they give, to find the codes of one.
    struct ReverseEntry {
        int32_t first;
        int32_t last;
        int32_t highest;  // of the last numbers up to here
        Section section;
        GFCodeKey low;
        uint32_t extent;
    };

    void Add(Section section, const GCharCode& low, const GCharCode& high, int32_t cid);
    bool FindCID(GFCodeKey key, int32_t& cid) const;
    const std::vector<ReverseEntry>& GetReverseEntries() const;
    void FindOwnCodes(int32_t cid, GArray<GCharCode>& codes) const;

    Table tables_[kSectionCount];
    int32_t ownMinCID_ = INT32_MAX;
    int32_t ownMaxCID_ = -1;
    int32_t minCID_ = INT32_MAX;
    int32_t maxCID_ = -1;
    mutable std::vector<ReverseEntry> reverse_;
};

class GFCMapCID : public GFTypedStream<GFCMapCIDImp, &GFKinds::cmapCID, kGFNotCIDCMap, GFCMap> {
  public:
    using GFTypedStream::GFTypedStream;
    GFCMapCID() = default;
    explicit GFCMapCID(GInStream& stream) : GFCMapCID(GFParsedStream(stream)) {}
    // An empty CMap of that name; vertical when it ends in "-V".
    explicit GFCMapCID(const std::string& name);

    // "Identity-H" and "Identity-V", whose codes of two bytes are the numbers, need no file. False for any other name.
    static bool FindBuiltIn(const GString& name, GFCMapCID& cmap);

    bool GetCID(const GCharCode& code, int32_t& cid) const { return GetImp().GetCID(code, cid); }
    bool GetCode(int32_t cid, GCharCode& code) const { return GetImp().GetCode(cid, code); }
    void GetCodes(int32_t cid, GArray<GCharCode>& codes) const { GetImp().GetCodes(cid, codes); }
    bool GetCIDs(const GBuffer& bytes, GArray<int32_t>& cids) const { return GetImp().GetCIDs(bytes, cids); }
    int32_t GetMinCID() const { return GetImp().GetMinCID(); }
    int32_t GetMaxCID() const { return GetImp().GetMaxCID(); }
    bool IsUnicodeBased() const { return GetImp().IsUnicodeBased(); }
};
