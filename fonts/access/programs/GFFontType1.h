#pragma once

#include <map>
#include <string>

#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFFontImp.h"

// Where an instance of a multiple-master font lies on each of its axes.
using GFDesignCoordinates = std::map<std::string, int32_t>;

// A Type 1 font: a plain one, one for CIDs, or an instance of a multiple-master font.
class GFFontType1Imp : public GFFontImp {
  public:
    explicit GFFontType1Imp(GFFace face, const GFDesignCoordinates& coordinates = {})
        : GFFontImp(std::move(face)), designCoordinates_(coordinates) {}

    GNameKey GetKindId() const override { return GFKinds::Get().fontType1; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().fontType1 || GFFontImp::IsKindOf(kind);
    }
    double GetItalicAngle() const override;
    double GetStemH() override;
    double GetStemV() override;
    bool IsForceBold() override;
    bool GetFSType(int32_t& flags) const override;
    // PDF holds neither fonts for CIDs nor multiple masters as Type 1: those come as CFF. What is wrong with them is
    // thrown with its code, and leaves the stream as it was.
    void GetFontProgram(std::unique_ptr<GInStream>& stream, GNameKey& kind) override;

    // The character collection of a font for CIDs; false, and nothing written, for any other font.
    bool GetCIDSystemInfo(std::string& registry, std::string& ordering, int32_t& supplement) const {
        return GetFreeTypeCollection(registry, ordering, supplement);
    }
    const GFDesignCoordinates& GetDesignCoordinates() const { return designCoordinates_; }

  private:
    GFDesignCoordinates designCoordinates_;
};

class GFFontType1 : public GFTypedStream<GFFontType1Imp, &GFKinds::fontType1, kGFNotType1, GFFont> {
  public:
    using GFTypedStream::GFTypedStream;
    bool IsCIDFont() const;
    // The lengths of the parts of a program, as PDF states them. False when it is no Type 1 program.
    static bool GetSegmentLengths(GInStream& program, int32_t& length1, int32_t& length2, int32_t& length3);
};

// Whether the parts of a font for CIDs ask for the usual procedure to draw glyphs. Fonts with another one can't be
// read.
bool GFHasUsualRunInt(const GFFace& face);
