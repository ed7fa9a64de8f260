// The table of glyph substitutions ("GSUB") has a list of features, each a name and the numbers of its lookups, and a
// list of lookups. A lookup has subtables, and each of those says in a "coverage" which glyphs it replaces. Only what
// vertical writing needs is read: plain substitutions of one glyph by another. All positions count from the start of
// the table that they stand in.
//
// Subtables and coverages may be shared, so a table of 60 KB can ask for billions of pairs. Ranges must therefore
// ascend, and all pairs together have a limit.

#include "fonts/access/programs/GFVerticalSubstitutions.h"

#include "fonts/access/GFException.h"
#include "foundation/memory/GBigEndian.h"
#include "foundation/text/GString.h"

namespace {

constexpr uint32_t kVerticalAndRotated = GFourCharacters("vrt2");
constexpr uint32_t kVertical = GFourCharacters("vert");
constexpr int32_t kPlainLookup = 1;
// Fonts have 65,536 glyphs; a few lookups may speak of each.
constexpr int32_t kMaxSteps = 1'000'000;

[[noreturn]] void ThrowDamaged() {
    throw GFException(GString("Error while parsing TrueType table"));
}

class Reader {
  public:
    Reader(const GBuffer& gsub, GHashMap<int32_t, int32_t>& substitutes) : gsub_(gsub), substitutes_(substitutes) {}

    void Read() {
        const int32_t features = Get(6);
        lookups_ = Get(8);
        int32_t feature = FindFeature(features, kVerticalAndRotated);
        if (feature < 0) feature = FindFeature(features, kVertical);
        if (feature < 0) return;
        const int32_t count = Get(feature + 2);
        for (int32_t i = 0; i < count; ++i) ReadLookup(Get(feature + 4 + 2 * i));
    }

  private:
    int32_t Get(int64_t at) {
        if (at + 2 > gsub_.GetLength() || ++steps_ > kMaxSteps) ThrowDamaged();
        return gsub_[static_cast<int32_t>(at)] << 8 | gsub_[static_cast<int32_t>(at) + 1];
    }

    int32_t FindFeature(int32_t list, uint32_t name) {
        const int32_t count = Get(list);
        for (int32_t record = list + 2; record < list + 2 + 6 * count; record += 6) {
            if (static_cast<uint32_t>(Get(record)) << 16 == (name & 0xFFFF0000) &&
                static_cast<uint32_t>(Get(record + 2)) == (name & 0xFFFF)) {
                return list + Get(record + 4);
            }
        }
        return -1;
    }

    void ReadLookup(int32_t index) {
        if (index >= Get(lookups_)) return;
        const int32_t lookup = lookups_ + Get(lookups_ + 2 + 2 * index);
        if (Get(lookup) != kPlainLookup) return;
        const int32_t count = Get(lookup + 4);
        for (int32_t i = 0; i < count; ++i) ReadSubtable(lookup + Get(lookup + 6 + 2 * i));
    }

    // Format 1 adds a number to the glyphs, format 2 lists the substitutes.
    void ReadSubtable(int32_t subtable) {
        const int32_t format = Get(subtable);
        if (format != 1 && format != 2) return;
        const int32_t third = Get(subtable + 4);
        ForEachCovered(subtable + Get(subtable + 2), [&](int32_t glyph, int32_t index) {
            if (format == 1) {
                substitutes_.Put(glyph, (glyph + third) & 0xFFFF);
            } else if (index < third) {
                substitutes_.Put(glyph, Get(subtable + 6 + 2 * int64_t{index}));
            }
        });
    }

    // Format 1 lists glyphs, format 2 ranges of them.
    template <class Visit>
    void ForEachCovered(int32_t coverage, Visit visit) {
        const int32_t format = Get(coverage);
        const int32_t count = format == 1 || format == 2 ? Get(coverage + 2) : 0;
        int32_t last = -1;
        for (int32_t i = 0; i < count; ++i) {
            const int64_t at = coverage + 4 + int64_t{i} * (format == 1 ? 2 : 6);
            const int32_t first = Get(at);
            if (format == 1) {
                visit(first, i);
                continue;
            }
            const int32_t end = Get(at + 2);
            const int32_t index = Get(at + 4);
            if (first > end) continue;
            if (first <= last) ThrowDamaged();
            last = end;
            for (int32_t glyph = first; glyph <= end; ++glyph) {
                Get(at);  // counts as a step
                visit(glyph, (index + glyph - first) & 0xFFFF);
            }
        }
    }

    const GBuffer& gsub_;
    GHashMap<int32_t, int32_t>& substitutes_;
    int32_t lookups_ = 0;
    int32_t steps_ = 0;
};

}  // namespace

void GFReadVerticalSubstitutions(const GBuffer& gsub, GHashMap<int32_t, int32_t>& substitutes) try {
    if (!gsub.IsEmpty()) Reader(gsub, substitutes).Read();
} catch (const GException&) {
    // What was read so far serves.
}
