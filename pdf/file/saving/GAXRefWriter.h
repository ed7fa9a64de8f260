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
    // existing is the file that is appended to, whose newest section begins at previous; null for a new file.
    GAXRefWriter(GASaveTable& table, const GAXRef* existing, int64_t previous)
        : table_(table), existing_(existing), previous_(previous) {}

    void AddObjectStream(uint32_t number, int64_t offset) { AddInUse({number, 0}, offset); }
    // offset is where the section begins.
    void WriteXRefTable(GOutStream& out, int64_t offset, const GATrailerEntries& trailer);
    void WriteXRefStream(GOutStream& out, int64_t offset, const GATrailerEntries& trailer);

    // A line of a table: the offset and generation, or for a free object the next free number and the generation.
    static GBuffer FormatLine(int64_t second, uint32_t third, bool isInUse);
    static void WriteEntries(GOutStream& out, GASaveTable& table, const GATrailerEntries& trailer);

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

    void AddInUse(const GAObjectID& id, int64_t offset) {
        entries_.push_back({id.GetNumber(), kInUse, offset, id.generation});
    }
    void BuildXRefEntries();
    void AddFreeEntries();
    std::vector<Run> GetRuns() const;
    uint32_t GetSize() const;
    void WriteTrailerEntries(GOutStream& out, const GATrailerEntries& trailer);
    GBuffer PackEntries(GBuffer& widths) const;

    GASaveTable& table_;
    const GAXRef* const existing_;
    const int64_t previous_;
    std::vector<Entry> entries_;
};
