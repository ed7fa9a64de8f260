#pragma once

#include <cstdint>
#include <memory>
#include <string>

#include "fonts/access/finding/GFParsedStream.h"
#include "fonts/formats/cmaps/GFCodeTable.h"

class GCharCodeRange;
class GInStream;

// What a CMap says about itself.
struct GFCMapHeader {
    std::string name;
    std::string registry;
    std::string ordering;
    int32_t supplement = -1;  // -1: not given
    int32_t cmapVersion = -1;
    int32_t cmapType = -1;
    int32_t writingMode = 0;  // 1: vertical
    std::string useCMapName;  // the CMap that this one builds on; empty when there is none
    GFCodeTable<bool> codespace;
    std::shared_ptr<GInStream> source;  // from which it was read; null for built-in ones

    // By content: neither version nor source.
    bool IsSame(const GFCMapHeader& other) const;
};

// A CMap cuts the bytes of a text into character codes of 1 to 4 bytes and maps each code to a glyph number (CID) or to
// Unicode. It may build on another CMap, its parent, which answers for the codes that it doesn't know itself.
//
// The codespace says which byte sequences are codes. A code lies in a range when its value does; the bytes aren't
// looked at one by one.
class GFCMapImp : public GFParsedStreamImp {
  public:
    enum MapKind : int32_t { kCIDMap = 1, kUnicodeMap = 2 };

    GNameKey GetKindId() const override { return GFKinds::Get().cmap; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().cmap || GFParsedStreamImp::IsKindOf(kind);
    }
    virtual MapKind GetMapKind() const = 0;

    const GFCMapHeader& GetHeader() const { return header_; }
    void SetHeader(GFCMapHeader header);
    // Before other CMaps build on this one. An empty range is dropped.
    void AddCodespaceRange(const GCharCodeRange& range);
    GFCMapImp* GetUseCMap() const { return parent_.Get(); }
    // A parent that would close a circle, or a chain of more than 16, is not taken.
    virtual void SetUseCMap(GFCMapImp* parent);

    // The length of the code that begins here; the shortest one that lies in the codespace. 0 when there is none.
    int32_t GetCodeLength(const uint8_t* bytes, int32_t available) const;
    // False at the first bytes that are no code; codes then holds those before.
    bool SplitCodes(const GBuffer& bytes, GArray<GCharCode>& codes) const;
    bool IsInCodespace(const GCharCode& code) const { return IsInCodespace(GFMakeCodeKey(code)); }
    int32_t GetMaxCodeLength() const { return maxCodeLength_; }
    int32_t GetMinCodeLength() const { return minCodeLength_; }

  protected:
    explicit GFCMapImp(GFCMapHeader header) { SetHeader(std::move(header)); }
    // Same header and equal parents.
    bool IsSameHeader(const GFCMapImp& other) const;

  private:
    bool IsInCodespace(GFCodeKey key) const;
    void UpdateCodeLengths();

    GFCMapHeader header_;
    GSharedObject<GFCMapImp> parent_;
    int32_t maxCodeLength_ = 0;  // of the codespaces of the whole chain
    int32_t minCodeLength_ = 4;
};

// A counted handle of a CMap. Everything but IsCompatible throws 700010 when it is empty.
class GFCMap : public GFTypedStream<GFCMapImp, &GFKinds::cmap, kGFCMapNotSupported> {
  public:
    using GFTypedStream::GFTypedStream;
    GFCMap() = default;
    // Throws 700041 when the stream holds no CMap.
    explicit GFCMap(GInStream& stream) : GFCMap(GFParsedStream(stream)) {}

    // Throws 700044 when one maps to CIDs and the other to Unicode.
    void UseCMap(const GFCMap& parent);
    // False when it builds on none.
    bool GetUseCMap(GFCMap& parent) const;
    bool GetUseCMapName(std::string& name) const;

    const std::string& GetName() const { return GetImp().GetHeader().name; }
    const std::string& GetRegistry() const { return GetImp().GetHeader().registry; }
    const std::string& GetOrdering() const { return GetImp().GetHeader().ordering; }
    int32_t GetSupplement() const { return GetImp().GetHeader().supplement; }
    int32_t GetWritingMode() const { return GetImp().GetHeader().writingMode; }
    // Of the last CMap of the chain, on which all others build.
    void GetCodespaceRanges(GArray<GCharCodeRange>& ranges) const;
    bool SplitCodes(const GBuffer& bytes, GArray<GCharCode>& codes) const { return GetImp().SplitCodes(bytes, codes); }

    // A new stream over the text of the CMap. Throws 700040 for a built-in one.
    std::unique_ptr<GInStream> GetStream() const;
};
