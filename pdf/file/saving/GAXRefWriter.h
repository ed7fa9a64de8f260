#pragma once

#include <cstdint>
#include <vector>

#include "pdf/file/saving/GASaveGathering.h"

class GASaveTable;
class GAXRef;
class GOutStream;

// Writes what ends a file or an appended section: the cross-reference, the trailer and the place where to begin
// reading. Both forms are made from the same entries.
class GAXRefWriter {
  public:
    // A table has ten digits for an offset.
    static constexpr int64_t kLargestTableOffset = 9999999999;

    // existing is the file that is appended to, null for a new file. previous is where the section begins that is read
    // after this one, 0 for none.
    GAXRefWriter(GASaveTable& table, const GAXRef* existing, int64_t previous)
        : table_(table), existing_(existing), previous_(previous) {}

    // The entries, in any order.
    void AddInUse(const GAObjectID& id, int64_t offset) {
        entries_.push_back({id.GetNumber(), kInUse, offset, id.generation});
    }
    // For all objects of the save table that were written.
    void AddRecords();
    // The head of the list of free numbers, and those of the existing file that no entry has taken.
    void AddFreeEntries();

    // start is where readers are sent to begin.
    void WriteXRefTable(GOutStream& out, int64_t start, const GATrailerEntries& trailer);
    // offset is where the section begins. Adds its own entry, and then the free ones.
    void WriteXRefStream(GOutStream& out, int64_t offset, const GATrailerEntries& trailer);

  private:
    // As in a cross-reference stream.
    enum Type : uint8_t { kFree = 0, kInUse = 1, kCompressed = 2 };
    struct Entry {
        uint32_t number;
        Type type;
        // The next free number, the offset, or the number of the object stream.
        int64_t second;
        // The generation, or the index in the object stream.
        uint32_t third;
    };
    struct Run {
        size_t begin;
        size_t end;
    };

    void SortEntries();
    std::vector<Run> GetRuns() const;
    uint32_t GetSize() const;
    void WriteTrailerEntries(GOutStream& out, const GATrailerEntries& trailer);
    GBuffer PackEntries(GBuffer& widths) const;

    GASaveTable& table_;
    const GAXRef* const existing_;
    const int64_t previous_;
    std::vector<Entry> entries_;
};
