#pragma once

#include <cstdint>
#include <map>
#include <set>
#include <vector>

#include "pdf/file/repair/GARawObjectReader.h"

// The cross-reference sections that a scan finds in a file, in the order in which they lie there. They say nothing of
// where they lie themselves that could be trusted, so their order and what belongs together follow from their places:
//
// - Later sections are newer, but for linearised files: these begin with the section that is read first.
// - In a hybrid file each table names a cross-reference stream. The offsets are wrong but in order, so the table that
//   names the lowest offset belongs to the first stream.
//
// Offsets are counted from the file's header.
class GAFoundSections {
  public:
    void AddTable(int64_t offset);
    void AddXRefStream(int64_t offset, const GARawObjectReader::Object& stream);
    // position is where its dictionary begins.
    void AddTrailer(int64_t position, const GARawObjectReader::Object& trailer);
    // What comes next doesn't belong to the last table.
    void EndTable() { currentTable_ = 0; }
    void SetLinearized() { isLinearized_ = true; }

    // The sections to read, newest first; none when they can't be put in order.
    std::vector<int64_t> GetNewestFirst() const;
    // Where the trailer dictionary or cross-reference stream lies that serves as the file's trailer: one that names a
    // catalog, if possible that of the given section, else the last one. -1 when there is none.
    int64_t GetTrailer(int64_t section) const;

  private:
    struct Trailer {
        int64_t section;
        int64_t position;
        bool hasRoot;
    };

    std::vector<int64_t> GetHybridsNewestFirst(const std::vector<int64_t>& tables) const;

    std::vector<int64_t> tables_;
    std::vector<int64_t> streams_;
    std::vector<Trailer> trailers_;
    // By table, the offset that its trailer gives for its stream.
    std::map<int64_t, int64_t> streamsOfTables_;
    std::set<int64_t> namedStreams_;
    int64_t currentTable_ = 0;
    bool isLinearized_ = false;
};
