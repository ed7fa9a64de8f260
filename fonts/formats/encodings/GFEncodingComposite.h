#pragma once

#include <memory>
#include <string>

#include "fonts/formats/cmaps/GFCMapCID.h"
#include "fonts/formats/encodings/GFEncoding.h"

class GFParsedStreamManager;

// The glyph of each CID of a font, as a PDF may embed it: 16 bits for each, most significant byte first.
class GFCIDToGIDMap {
  public:
    // The number is the glyph, without any data.
    GFCIDToGIDMap() = default;
    explicit GFCIDToGIDMap(GBuffer data) : isIdentity_(false), data_(std::move(data)) {}

    bool IsIdentity() const { return isIdentity_; }
    // Takes all that the stream has, and answers how much that was.
    int32_t Load(GInStream& stream);
    // Null for an identity. The map must outlive the stream.
    std::unique_ptr<GInStream> CreateStream() const;

    bool FindGID(int32_t cid, int32_t& gid) const;
    // The lowest CID of a glyph.
    bool FindCID(int32_t gid, int32_t& cid) const;

  private:
    bool isIdentity_ = true;
    GBuffer data_;
};

// The encoding of fonts with codes of one or more bytes. A CMap turns codes into numbers (CIDs), by which the font, or
// the character collection that it follows, names its glyphs.
//
// From there to a glyph there are several ways. A map in the PDF decides where there is one. CFF and Type 1 fonts know
// the numbers themselves. A TrueType font that isn't the one the PDF was made with doesn't: then the number becomes a
// character, through the collection's own CMaps, and the character a glyph.
//
// Two collections mean nothing by their numbers: "Adobe-Identity", and the one of a new encoding, whose CMap is empty.
class GFEncodingComposite : public GFEncoding {
  public:
    class CIDGIDProcessor {
      public:
        virtual ~CIDGIDProcessor() = default;
        virtual void Process(int32_t cid, int32_t gid) = 0;
    };

    GFEncodingComposite();

    const GBuffer& GetName() const override;
    int32_t TerminatedLength(const void* text) const override;
    GSharedObject<GFEncoding> Clone() const override {
        return GSharedObject<GFEncoding>(new GFEncodingComposite(*this));
    }
    void Reset() override;

    bool SplitCodes(const GBuffer& text, GArray<GCharCode>& codes) const override {
        return cmap_.SplitCodes(text, codes);
    }
    void GetCodespaceRanges(GArray<GCharCodeRange>& ranges) const override { cmap_.GetCodespaceRanges(ranges); }
    int32_t GetWritingMode() const override { return cmap_.GetWritingMode() != 0; }
    bool GetGID(const GCharCode& code, int32_t& gid) override;
    bool GetCodeForGID(int32_t gid, GCharCode& code) override;
    bool GetReplacementCode(GCharCode& code) override;

    // The CMap from codes to CIDs.
    const GFCMapCID& GetCMapRef() const { return cmap_; }
    void SetCMap(const GFCMapCID& cmap) { cmap_ = cmap; }
    bool IsEmptyFallback() const;
    bool GetCID(const GCharCode& code, int32_t& cid) const { return cmap_.GetCID(code, cid); }
    bool GetCode(int32_t cid, GCharCode& code) const { return cmap_.GetCode(cid, code); }

    // The character collection. Create also looks for its CMaps to and from Unicode, which opens files.
    void Create(GFParsedStreamManager& manager, const std::string& registry, const std::string& ordering,
                int32_t supplement, int32_t writingMode);
    // The same for the writing mode of the CMap, but each of the two is looked for when it is first needed.
    void CreateDeferred(GFParsedStreamManager& (*getManager)(), const std::string& registry,
                        const std::string& ordering, int32_t supplement);
    void ReadDeferred() const override;
    void SetCIDSystemInfo(const std::string& registry, const std::string& ordering, int32_t supplement);
    void SetCMaps(const GFCMapUnicode& cidToUnicode, const GFCMapCID& unicodeToCID, const std::string& registry,
                  const std::string& ordering, int32_t supplement);
    const std::string& GetRegistry() const { return registry_; }
    const std::string& GetOrdering() const { return ordering_; }
    int32_t GetSupplement() const { return supplement_; }
    bool IsIdentityCollection() const { return registry_ == "Adobe" && ordering_ == "Identity"; }
    // Whether the numbers mean the same characters in every font of the collection. Writers put many other names where
    // those of such collections stand.
    bool HasSharedCollection() const;
    // Whether any other font finds the glyphs of the codes too.
    bool TellsCharacters() const { return cmap_.IsUnicodeBased() || HasSharedCollection(); }

    // From CIDs to glyphs. GetGlyphForCID is as GetGlyph.
    bool GetGlyphForCID(int32_t cid, GFGlyph& glyph);
    GFGlyph GetGlyphForCID(int32_t cid);
    bool GetGIDForCID(int32_t cid, int32_t& gid, bool ignoreMap = false);
    bool GetCIDForGID(int32_t gid, int32_t& cid);
    bool CIDToUnicode(int32_t cid, GBuffer& utf16);
    // For a font that stands in for another one: whatever its format, the numbers mean nothing to it.
    void SetGlyphsFromText(bool fromText) { glyphsFromText_ = fromText; }
    // Null when there is none.
    const GFCIDToGIDMap* GetCIDToGIDMap() const { return cidToGIDMap_.get(); }
    void SetCIDToGIDMap(std::unique_ptr<GFCIDToGIDMap> map) { cidToGIDMap_ = std::move(map); }
    // Makes the map that follows from the font, unless there is one.
    void BuildCIDToGIDMap();
    // All CIDs that have a glyph other than glyph 0, in ascending order. Throws 700021 without a font.
    void ForEachCIDToGID(CIDGIDProcessor& processor);

    bool CodeToUnicode(const GCharCode& code, GBuffer& utf16) override;
    bool UnicodeToCode(uint32_t unicode, GBuffer& code) override;
    bool CodeToGlyphName(const GCharCode& code, GBuffer& name) override;
    void GlyphNameToCode(const GBuffer& name, GCharCode& code) override;
    int32_t ReEncodeFrom(const GBuffer& in, GFEncoding& source, GBuffer& out) override;
    // What only the font program knows is not told.
    bool IsCharacterTold(const GCharCode& code) override;
    void AdjustCodes(GBuffer& codes) override;

  private:
    bool IsTrueType() const { return font_.CanBe(GFKinds::Get().fontTrueType); }
    bool TakesGlyphsFromText() const { return glyphsFromText_ || IsTrueType(); }
    bool FindGIDThroughText(int32_t cid, int32_t& gid);
    bool FindGIDOfText(const GCharCode& text, int32_t& gid) const;
    bool FindTextOfGID(int32_t gid, GCharCode& text) const;
    int32_t GetVerticalForm(int32_t gid) const;
    bool FindCodeOfCharacterGlyph(const GCharCode& character, GCharCode& code);
    bool FindCodeOfVariant(const GCharCode& character, const GBuffer& utf16, GCharCode& code);
    bool FindCodeOfSameCID(const GCharCode& code, GFEncodingComposite& source, GCharCode& own);

    GFCMapCID cmap_;
    std::string registry_ = "Tessary";
    std::string ordering_ = "EmptyFallback";
    int32_t supplement_ = 0;
    std::shared_ptr<const GFCIDToGIDMap> cidToGIDMap_;  // never changed once it is set
    bool glyphsFromText_ = false;
    GFDeferred<GFCMapUnicode> cidToUnicode_;  // its codes are CIDs of two bytes
    GFDeferred<GFCMapCID> unicodeToCID_;
};

// Writes the pairs as the data of a GFCIDToGIDMap, which ends behind the highest CID. Those in between get glyph 0.
class CIDToGIDCreator : public GFEncodingComposite::CIDGIDProcessor {
  public:
    void Process(int32_t cid, int32_t gid) override;
    const GBuffer& GetData() const { return data_; }

  private:
    GBuffer data_;
};
