#pragma once

#include <memory>

#include "pdf/file/saving/GALinearizedPages.h"
#include "pdf/file/saving/GAObjectWriter.h"

class GTemporaryFile;

// Writes the objects of a document so that a reader can show the first page before the rest of the file has arrived,
// and then fetch any other page by itself.
//
// Behind the header come: a dictionary with the file's measures, the cross-reference of the objects for opening and the
// first page, the hints, these objects, all others, and their cross-reference. Much of this tells where the rest lies.
// So the objects are written first, into a temporary file; all that comes before them has a length that can be known.
// Hints give offsets as if they weren't there themselves.
class GALinearizedWriter {
  public:
    GALinearizedWriter(GANativeObjectFactory& factory, GASaveTable& table, GAObjectWriter& objects,
                       const GATrailerEntries& trailer, const std::vector<GAObjectID>& pages);
    ~GALinearizedWriter();

    // Behind the header.
    void Write(GACountingOutStream& out);

  private:
    void AssignObjectNumbers();
    void WriteObjects();
    void WriteList(GACountingOutStream& out, const std::vector<GAObjectID>& ids);
    GBuffer MakeXRef(uint32_t first, uint32_t end, int64_t previous, int64_t start) const;
    GBuffer MakeParameters(int64_t hints, int32_t hintsLength, int64_t mainXRef, int64_t fileLength) const;
    GBuffer MakeHints();
    void MoveObjects(int64_t distance);

    GASaveTable& table_;
    GAObjectWriter& objects_;
    const GATrailerEntries& trailer_;
    const GALinearizedPages pages_;
    const std::unique_ptr<GTemporaryFile> file_;
    // The number of the dictionary with the measures. Those of the objects behind the first page are lower, those of
    // the objects up to it higher, and that of the hints is the last.
    uint32_t parameters_ = 0;
    uint32_t hints_ = 0;
    // By number.
    std::vector<int64_t> places_;
    int64_t firstPageEnd_ = 0;
    int64_t end_ = 0;
};
