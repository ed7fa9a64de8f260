#pragma once

#include <span>

#include "pdf/file/saving/GALinearizedPages.h"

class GBitWriter;

// The tables by which a reader of a linearised file finds the objects of a page without the cross-reference: how many
// bytes each page takes, which shared objects it needs and where these lie. Further tables do the same for thumbnails,
// outlines, the form and the like. Numbers are packed into as few bits as the largest of their kind needs;
// GSimpleException 40037 tells of offsets beyond 32 bits.
class GALinearizedHints {
  public:
    // places are by number; end is where the last object ends.
    GALinearizedHints(const GALinearizedPages& pages, const GASaveTable& table, const std::vector<int64_t>& places,
                      int64_t end);

    // Appends the tables to data, and to entries where each of them begins.
    void WriteHintStreamData(GBuffer& data, GBuffer& entries) const;

  private:
    using Objects = GALinearizedPages::Objects;
    using Group = GALinearizedPages::Group;

    // Answers how many bits it gives to the identifier of a shared object.
    int32_t WritePageOffsetHints(GBitWriter& out) const;
    void WriteSharedObjectHints(GBitWriter& out) const;
    // These two answer whether there is such a table.
    bool WriteThumbnailHints(GBitWriter& out) const;
    bool WriteEmbeddedFileHints(GBitWriter& out, int32_t identifierWidth) const;
    void WriteGenericHints(GBitWriter& out, const Objects& group) const;
    void WriteExtendedGenericHints(GBitWriter& out, const Group& group) const;
    // The number and the offset of the first object; zeros for none.
    void WriteStart(GBitWriter& out, const Objects& ids) const;

    uint32_t GetNumber(const GAObjectID& id) const { return table_.Find(id)->newID.GetNumber(); }
    int64_t GetPlace(const GAObjectID& id) const { return places_[GetNumber(id)]; }
    // Of objects that follow one another.
    uint32_t GetGroupLength(std::span<const GAObjectID> ids) const;

    const GALinearizedPages& pages_;
    const GASaveTable& table_;
    const std::vector<int64_t>& places_;
    const int64_t end_;
    GHashMap<GAObjectID, uint32_t> sharedIndex_;
};
