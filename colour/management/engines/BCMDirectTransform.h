#pragma once

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "colour/management/engines/BCMColorTable.h"
#include "colour/management/engines/BCMEngineProfile.h"
#include "colour/management/engines/BCMToneCurve.h"

// From the profiles that documents use into those of screens, without the library.
//
// LittleCMS takes a millisecond to make a transform and 200 to 400 ns for a colour; or ten and more for tables that are
// wrong by up to a tenth where colours leave what the screen shows. This way is exact, and needs neither.
//
// Gray and RGB profiles consist of tone curves and the XYZ of their primaries; those with tables, which CMYK always
// has, lead to Lab or XYZ, which may be the source themselves. A screen's profile is followed backwards. Black point
// compensation scales XYZ around white, and so becomes part of the screen's matrix; black is looked for where LittleCMS
// looks for it.
class BCMDirectTransform {
  public:
    // Whether a profile can be the source for the perceptual intent.
    static bool CanRead(const BCMEngineProfile& profile);
    // Null for profiles and intents of other kinds.
    static std::unique_ptr<BCMDirectTransform> Create(const BCMEngineProfile& source, const BCMEngineProfile& screen,
                                                      int32_t intent, bool blackPointCompensation);

    // Colours in their natural ranges, to which they are clamped.
    void Convert(int64_t count, const double* input, double* output) const;

  private:
    // A fourth number goes along unused, so that the processor computes all at once.
    using XYZ = BCMColorTable::Point;

    // One side without a table: a gray or RGB profile.
    struct Shaper {
        std::vector<BCMToneCurve> curves;
        std::array<XYZ, 3> primaries;
    };

    static bool ReadShaper(const BCMEngineProfile& profile, Shaper& shaper);
    bool SetSource(const BCMEngineProfile& profile, int32_t intent);
    // Nothing where only the library can tell.
    std::optional<XYZ> FindSourceBlack(const BCMEngineProfile& profile, int32_t intent) const;
    void MoveBlack(const XYZ& from, const XYZ& to);
    XYZ ToXYZ(const float* color) const;

    enum class Source { Shaper, Table, Lab, XYZ };

    Source source_ = Source::Shaper;
    size_t inputs_ = 0;
    std::vector<BCMSamples> toLight_;  // these with the primaries, or the table
    std::array<XYZ, 3> primaries_{};
    std::unique_ptr<BCMColorTable> table_;
    bool leadsToLab_ = false;  // the table

    // Column by column.
    std::array<XYZ, 3> toScreen_{};
    XYZ offset_{};
    std::vector<BCMSamples> toDevice_;  // by the square root of the light
};
