#pragma once

#include "pdf/file/saving/GALinearizedPages.h"

class GBitWriter;

// The tables by which a reader of a linearised file finds the objects of a page without the cross-reference: how many
// bytes each page takes, which shared objects it needs and where these lie. Numbers are packed into as few bits as the
// largest of their kind needs; GSimpleException 40037 tells of offsets beyond 32 bits.
class GALinearizedHints {
  public:
    // places are by number; end is where the last object ends.
    GALinearizedHints(const GALinearizedPages& pages, const GASaveTable& table, const std::vector<int64_t>& places,
                      int64_t end);

    // Appends the tables to data, and to entries where each of them begins.
    void Write(GBuffer& data, GBuffer& entries) const;

  private:
    void WritePageOffsetHints(GBitWriter& out) const;
    void WriteSharedObjectHints(GBitWriter& out) const;
    void WriteOutlineHints(GBitWriter& out) const;

    uint32_t GetNumber(const GAObjectID& id) const { return table_.Find(id)->newID.GetNumber(); }
    int64_t GetPlace(const GAObjectID& id) const { return places_[GetNumber(id)]; }
    // Of objects that follow one another.
    uint32_t GetGroupLength(const std::vector<GAObjectID>& ids, size_t first, size_t count) const;

    const GALinearizedPages& pages_;
    const GASaveTable& table_;
    const std::vector<int64_t>& places_;
    const int64_t end_;
    GHashMap<GAObjectID, uint32_t> sharedIndex_;
};
