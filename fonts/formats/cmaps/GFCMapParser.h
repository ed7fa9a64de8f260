#pragma once

#include <cstdint>
#include <memory>

#include "fonts/formats/cmaps/GFCMapCID.h"
#include "fonts/formats/cmaps/GFCMapUnicode.h"

// Reads CMaps. They are programs in PostScript, but all of them say what they have to say in the same few forms, so
// that nothing has to be run:
//
//     /CMapName /Example-H def
//     /Other-H usecmap
//     1 begincodespacerange <00> <FF> endcodespacerange
//     2 begincidrange <20> <7E> 1 <A0> <DF> 231 endcidrange
//     1 beginbfchar <01> <0041> endbfchar
//
// The first section of mappings decides whether the CMap maps to CIDs or to Unicode; sections of the other sort are
// passed over. The number before a section isn't trusted: entries go on until a keyword comes. An entry that makes no
// sense is left out.
class GFCMapParser {
  public:
    // Null when the data neither names a CMap nor maps anything. The stream stays where it is.
    std::unique_ptr<GFCMapImp> Parse(GInStream& stream);
    std::unique_ptr<GFCMapImp> ParseFile(const GPathName& path);

  private:
    enum Token : int32_t { kEnd, kKeyword, kNumber, kWord, kString, kHexString, kArrayStart, kArrayEnd };
    enum Keyword : int32_t;
    struct KeywordName;
    static const KeywordName kKeywords[];

    // Scanning. Words and strings go to text_, numbers to number_.
    void ScanToken();
    Token ScanWord(int32_t first);
    Token ScanString();
    Token ScanHexString();
    int32_t ReadByte();
    int32_t ReadBlock();

    // Each of these begins at the current token and leaves the next one.
    void ReadKeyword();
    void ReadWord(std::string& out);
    void ReadNumber(int32_t& out);
    void ReadCodespace();
    void ReadCIDs(Keyword section);
    void ReadUnicode(bool isRanges);
    void ReadTexts(GCharCode code);
    bool ReadCode(GCharCode& code);
    bool ReadText(GBuffer& text);
    bool IsAtString() const;
    bool IsInSection() const { return token_ != kKeyword && token_ != kEnd; }

    std::unique_ptr<GInStream> input_;
    GBuffer block_;
    int32_t position_ = 0;

    Token token_ = kEnd;
    Keyword keyword_{};
    int32_t number_ = 0;
    GBuffer text_;
    GBuffer word_;

    GFCMapHeader header_;
    std::unique_ptr<GFCMapCIDImp> cidMap_;
    std::unique_ptr<GFCMapUnicodeImp> unicodeMap_;
};
