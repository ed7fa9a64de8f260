#pragma once

#include <cstdint>
#include <memory>

#include "pdf/file/reading/GAXRefScanner.h"

class GAPDFFile;
class GAXRefOriginal;
class GInStream;

// Reads the cross-reference sections of a file, newest first, each of which names the one before it. What a newer
// section says of an object stays.
//
// Every failure throws and leaves the cross-reference partly filled; the caller discards it and repairs the file.
// Offsets are counted from the file's header.
class GAXRefParser {
  public:
    explicit GAXRefParser(GAXRefOriginal& xref);
    virtual ~GAXRefParser() = default;

    // All sections from the one that "startxref" names.
    void ReadXRefChain();
    // One section without its trailer. Returns what a cross-reference stream names as its predecessor, or for a table
    // the position behind its "trailer", counted from the section's start.
    int64_t ReadSection(int64_t offset);

  protected:
    // What a trailer says of further sections; 0 where it says nothing.
    struct Links {
        int64_t xrefStream = 0;
        int64_t previous = 0;
    };

    // Returns the offset of the previous section, 0 when there is none.
    virtual int64_t ParseXRefStream(int64_t offset) = 0;
    virtual Links ParseTrailer(int64_t offset) = 0;

    GAXRefOriginal& GetXRef() const { return xref_; }

    // From a section's start to the end of the file. Throws 1000108 for offsets outside the file.
    std::unique_ptr<GInStream> OpenSection(int64_t offset) const;

  private:
    Links ReadSectionWithTrailer(int64_t offset);
    int64_t ParseXRefSection(GAXRefScanner& scanner);
    static GAXRefScanner::Entry ParseEntry(GAXRefScanner& scanner);
    void ParseEntries(GAXRefScanner& scanner, int64_t first, int64_t count);
    bool HasObject(int64_t offset, int64_t number) const;

    GAXRefOriginal& xref_;
    GAPDFFile& file_;
    int64_t headerOffset_;
};
