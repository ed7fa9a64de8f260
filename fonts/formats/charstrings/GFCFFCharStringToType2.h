#pragma once

#include <algorithm>
#include <bitset>
#include <cmath>

#include "fonts/formats/charstrings/GFCFFCharStringConvertor.h"

// Rewrites the Type 1 charstrings of a CFF font as Type 2, each complete in itself: subroutines and accents are drawn
// into the glyph.
//
// Type 1 declares stems wherever it wants them, and replaces them on the way. Type 2 declares all at the start, sorted,
// and switches them by masks with a bit for each. So the path is collected in segments, each with the stems that held
// for it, and the glyph is put together when it has ended:
//
//     width | horizontal stems | vertical stems | counter masks | mask, segment | mask, segment | ... | endchar
class GFCFFCharStringToType2 : public GFCFFCharStringConvertor {
  public:
    enum class Result { Failed = 0, NothingToConvert = 1, Converted = 2 };

    explicit GFCFFCharStringToType2(GFCFFFont& font) : GFCFFCharStringConvertor(font) {}

    // Converts the glyphs and takes out of the font what only Type 1 needed; with check, a GFCFFCharStringChecker2 then
    // reads the result. When one glyph can't be converted, the font stays as it was.
    bool Convert(GFReport& report, bool check);
    Result ConvertGlyphs();

    // Appends a number as Type 2 has them; false for one outside of 16 bits.
    static bool WriteNumber(double value, GBuffer& out);

  protected:
    void EmitOperator(uint16_t code) override;

  private:
    static constexpr int32_t kMaxOperands = 48;
    static constexpr int32_t kMaxStems = 96;
    // Stems that are replaced before anything is drawn don't count for that limit, so more are kept.
    static constexpr int32_t kKeptStems = 256;

    struct StemInfo {
        bool isVertical;
        double edge;
        double width;  // negative only where it marks a single edge

        friend auto operator<=>(const StemInfo&, const StemInfo&) = default;
    };
    using StemSet = std::bitset<kKeptStems>;  // by the place in stems_
    struct Segment {
        int32_t end;  // in path_
        StemSet stems;
    };

    bool IsAllType2(const GFCFFDictIndex* fdArray);
    bool ConvertGlyph(const GFCFFIndex& glyphs, int32_t gid, GBuffer& out);
    void ResetGlyph();
    void StripSubrs();

    // Collecting.
    bool Write(double value, GBuffer& out);
    void WriteOperator(uint16_t code);
    void AddMove(double dx, double dy);
    void FlushMove();
    void AddStems(bool isVertical, int32_t count);
    // A negative width counts from the other edge.
    static StemInfo MakeStem(bool isVertical, double edge, double width) {
        return {isVertical, std::min(edge, edge + width), std::fabs(width)};
    }
    StemSet GetStem(const StemInfo& stem);
    void CloseSegment();
    void ReplaceHints();
    void OnOtherSubr();
    void WriteFlex();
    void CollectCounterArgs();
    void ReadCounterControl();
    bool ReadCounterGroups(bool isVertical, GArray<StemSet>& groups);

    // Putting together.
    bool WriteGlyph(int32_t fdIndex, GBuffer& out);
    bool WriteWidth(int32_t fdIndex, GBuffer& out);
    GArray<int32_t> SortUsedStems();
    bool WriteStems(const GArray<int32_t>& order, bool isMasked, GBuffer& out);
    static void WriteMask(uint16_t code, const StemSet& stems, const GArray<int32_t>& order, GBuffer& out);
    double GetPrivateNumber(int32_t fdIndex, uint16_t code);

    // Of the FD that was used last.
    std::optional<int32_t> widthsFD_;
    double defaultWidth_ = 0;
    double nominalWidth_ = 0;

    GArray<StemInfo> stems_;
    bool hasLostStems_ = false;
    StemSet hints_;
    GBuffer path_;
    GArray<Segment> segments_;
    GArray<StemSet> counters_;
    GArray<double> counterData_;  // the next to be read is the last
    GArray<GPoint> flexPoints_;
    GPoint move_;  // moves add up until something is drawn
    bool isMovePending_ = false;
};
