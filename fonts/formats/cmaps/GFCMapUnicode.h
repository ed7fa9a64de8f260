#pragma once

#include <functional>

#include "fonts/formats/cmaps/GFCMap.h"
#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"

// The Unicode text that each code of a font stands for. A text is big-endian UTF-16: mostly one unit, but a ligature
// has several. The codes of a range stand for consecutive characters.
class GFCMapUnicodeImp : public GFCMapImp {
  public:
    explicit GFCMapUnicodeImp(GFCMapHeader header = {}) : GFCMapImp(std::move(header)) {}

    bool IsSameSource(const GFParsedStreamImp& other) const override;
    GNameKey GetKindId() const override { return GFKinds::Get().cmapUnicode; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().cmapUnicode || GFCMapImp::IsKindOf(kind);
    }
    MapKind GetMapKind() const override { return kUnicodeMap; }

    // The first text of a code stays.
    void AddMapping(const GCharCode& code, const GBuffer& text);
    void AddRange(const GCharCode& low, const GCharCode& high, const GBuffer& text);

    // Single codes come before ranges, and the CMap before its parent.
    bool GetUnicode(const GCharCode& code, GBuffer& utf16) const;
    // False also for texts that are too long for a code, of more than 255 bytes.
    bool GetUnicode(const GCharCode& code, GCharCode& text) const;
    // The codes of a text, parents' too, in ascending order; also those for which another mapping counts.
    bool GetCodes(const GCharCode& text, GArray<GCharCode>& codes) const;
    // The first code that means this character, or else one for which it may stand in. Only such as the caller accepts.
    using Accept = std::function<bool(GBuffer& code)>;
    bool GetCode(uint32_t unicode, GBuffer& code, const Accept& accept = nullptr) const;

  private:
    struct Text {
        int32_t offset;
        int32_t length;
    };
    using Table = GFCodeTable<Text>;

    void Add(Table& table, const GCharCode& low, const GCharCode& high, const GBuffer& text);
    // Big-endian.
    bool FindText(const GCharCode& code, GBuffer& text) const;
    const GArray<GCharCode>& FindOwnCodes(const GCharCode& text) const;
    void CollectCodes(const Table& table, const GCharCode& text, GArray<GCharCode>& codes) const;
    bool HasSameTexts(const Table& a, const GFCMapUnicodeImp& other, const Table& b) const;

    Table codes_;
    Table ranges_;
    GBuffer texts_;                                            // of all entries, one after another
    mutable GHashMap<GCharCode, GArray<GCharCode>> ownCodes_;  // of each text that was asked for
};

class GFCMapUnicode : public GFTypedStream<GFCMapUnicodeImp, &GFKinds::cmapUnicode, kGFNotUnicodeCMap, GFCMap> {
  public:
    using GFTypedStream::GFTypedStream;
    GFCMapUnicode() = default;
    explicit GFCMapUnicode(GInStream& stream) : GFCMapUnicode(GFParsedStream(stream)) {}

    bool GetUnicode(const GCharCode& code, GBuffer& utf16) const { return GetImp().GetUnicode(code, utf16); }
    bool GetUnicode(const GCharCode& code, GCharCode& text) const { return GetImp().GetUnicode(code, text); }
    bool GetCode(uint32_t unicode, GBuffer& code, const GFCMapUnicodeImp::Accept& accept = nullptr) const {
        return GetImp().GetCode(unicode, code, accept);
    }
};
