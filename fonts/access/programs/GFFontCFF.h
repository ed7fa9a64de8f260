#pragma once

#include <optional>

#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFFontImp.h"
#include "fonts/access/programs/GFSfntFontImp.h"

// Numbers of a CFF font that FreeType keeps to itself.
struct GFCFFStems {
    double horizontal = 0;
    double vertical = 0;
    bool forceBold = false;
};
// Reads them from the data of a CFF font; where the font itself has none, the stems are those of its first part. All
// zero in damaged data.
GFCFFStems GFReadCFFStems(const GBuffer& cff);

// A font in Adobe's compact format, bare as PDF embeds it.
class GFFontCFFImp : public GFFontImp {
  public:
    using GFFontImp::GFFontImp;

    GNameKey GetKindId() const override { return GFKinds::Get().fontCFF; }
    bool IsKindOf(GNameKey kind) const override { return kind == GFKinds::Get().fontCFF || GFFontImp::IsKindOf(kind); }
    double GetStemH() override;
    double GetStemV() override;
    bool IsForceBold() override;

    // The character collection of a font for CIDs; false, and nothing written, for any other font.
    bool GetROS(std::string& registry, std::string& ordering, int32_t& supplement) const {
        return GetFreeTypeCollection(registry, ordering, supplement);
    }

  private:
    const GFCFFStems& GetStems();

    std::optional<GFCFFStems> stems_;
};

// The same in the tables of an OpenType font, which know more about it.
class GFFontOTFCFFImp : public GFSfntFontImp<GFFontCFFImp> {
  public:
    using GFSfntFontImp::GFSfntFontImp;

    GNameKey GetKindId() const override { return GFKinds::Get().fontOTFCFF; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().fontOTFCFF || GFFontCFFImp::IsKindOf(kind);
    }
    bool GetGIDForCID(int32_t cid, int32_t& gid) override;
    bool GetCIDForGID(int32_t gid, int32_t& cid) override;
    void GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) override;

  private:
    std::optional<GHashMap<int32_t, int32_t>> gids_;  // by CID; empty for other fonts
};

class GFFontCFF : public GFTypedStream<GFFontCFFImp, &GFKinds::fontCFF, kGFNotCFF, GFFont> {
  public:
    using GFTypedStream::GFTypedStream;
    bool IsCIDFont() const;
};

class GFFontOTFCFF : public GFTypedStream<GFFontOTFCFFImp, &GFKinds::fontOTFCFF, kGFNotOpenTypeCFF, GFFontCFF> {
  public:
    using GFTypedStream::GFTypedStream;
    // Replaces the stream by one over the CFF font alone.
    void GetCFFStream(std::unique_ptr<GInStream>& stream) const;
};

// Whether a font of any format has its glyphs by CIDs.
bool GFIsCIDFont(const GFFont& font);
