#pragma once

#include <string>
#include <vector>

#include "fonts/access/programs/GFFont.h"
#include "fonts/access/programs/GFFontType1.h"
#include "fonts/access/programs/GFFreeType.h"

// A multiple-master font: not a font but a space of fonts, between light and bold, narrow and wide. An instance is an
// ordinary font.
class GFFontMMType1Imp : public GFParsedStreamImp {
  public:
    GFFontMMType1Imp(const GFFontSource& source, GFFace face) : source_(source), face_(std::move(face)) {}

    GNameKey GetKindId() const override { return GFKinds::Get().fontMMType1; }
    bool IsKindOf(GNameKey kind) const override {
        return kind == GFKinds::Get().fontMMType1 || GFParsedStreamImp::IsKindOf(kind);
    }

    void GetPostScriptName(std::string& name) const;
    std::vector<std::string> GetAxisNames() const;
    GSharedObject<GFFontType1Imp> CreateInstance(const GFDesignCoordinates& coordinates) const;

  private:
    GFFontSource source_;
    GFFace face_;
};

class GFFontMMType1 : public GFTypedStream<GFFontMMType1Imp, &GFKinds::fontMMType1, kGFNotMMType1> {
  public:
    using GFTypedStream::GFTypedStream;

    void GetPostScriptName(std::string& name) const { GetImp().GetPostScriptName(name); }
    // In the order in which the name of an instance lists its coordinates. An axis without a name has the empty one,
    // and can't be set.
    std::vector<std::string> GetAxisNames() const { return GetImp().GetAxisNames(); }
    // Axes that aren't given stay at their defaults. Every call makes a new font.
    GFFont CreateInstance(const GFDesignCoordinates& coordinates) const;
};
