#include "pdf/file/saving/GALinearizedHints.h"

#include <algorithm>
#include <bit>

#include "filters/bits/GBitWriter.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GMemoryOutStream.h"

namespace {

uint32_t CheckWidth(int64_t value) {
    constexpr int32_t kFileTooLarge = 40037;
    if (value < 0 || value > UINT32_MAX) throw GSimpleException(kFileTooLarge);
    return static_cast<uint32_t>(value);
}

// Numbers of one kind, stored as what they have more than the least of them.
class Column {
  public:
    void Add(int64_t value) { values_.push_back(CheckWidth(value)); }
    uint32_t GetLeast() const { return values_.empty() ? 0 : *std::ranges::min_element(values_); }
    int32_t GetWidth() const {
        return values_.empty() ? 0 : std::bit_width(*std::ranges::max_element(values_) - GetLeast());
    }
    // For numbers that are stored as they are.
    int32_t GetFullWidth() const { return values_.empty() ? 0 : std::bit_width(*std::ranges::max_element(values_)); }
    void Write(GBitWriter& out) const { WriteValues(out, GetLeast(), GetWidth()); }
    void WriteInFull(GBitWriter& out) const { WriteValues(out, 0, GetFullWidth()); }

  private:
    void WriteValues(GBitWriter& out, uint32_t least, int32_t width) const {
        for (const uint32_t value : values_) out.Write(value - least, width);
        out.AlignToByte();
    }

    std::vector<uint32_t> values_;
};

void WriteWidth(GBitWriter& out, int32_t width) {
    out.Write(static_cast<uint32_t>(width), 16);
}

}  // namespace

GALinearizedHints::GALinearizedHints(const GALinearizedPages& pages, const GASaveTable& table,
                                     const std::vector<int64_t>& places, int64_t end)
    : pages_(pages), table_(table), places_(places), end_(end) {
    uint32_t index = 0;
    for (const GAObjectID& id : pages.firstPage) sharedIndex_[id] = index++;
    for (const GAObjectID& id : pages.shared) sharedIndex_[id] = index++;
}

void GALinearizedHints::Write(GBuffer& data, GBuffer& entries) const {
    GMemoryOutStream target(data);
    GBitWriter out(&target);
    WritePageOffsetHints(out);
    out.Flush();
    entries += GBuffer(" /S ") + GBuffer(data.GetLength());
    WriteSharedObjectHints(out);
    out.Flush();
    if (pages_.outlines.empty()) return;
    entries += GBuffer(" /O ") + GBuffer(data.GetLength());
    WriteOutlineHints(out);
    out.Flush();
}

// The objects up to the first page have the highest numbers and come first in the file; those with number 1 follow.
uint32_t GALinearizedHints::GetGroupLength(const std::vector<GAObjectID>& ids, size_t first, size_t count) const {
    const uint32_t last = GetNumber(ids[first + count - 1]);
    const uint32_t hints = static_cast<uint32_t>(places_.size()) - 1;
    const uint32_t parameters = GetNumber(pages_.document[0]) - 1;
    const uint32_t next = last + 1 == hints ? 1 : last + 1;
    return CheckWidth((next == parameters ? end_ : places_[next]) - GetPlace(ids[first]));
}

void GALinearizedHints::WritePageOffsetHints(GBitWriter& out) const {
    Column counts, lengths, sharedCounts, shared;
    for (size_t i = 0; i < pages_.pages.size(); ++i) {
        const GALinearizedPages::Page& page = pages_.pages[i];
        const std::vector<GAObjectID>& own = i == 0 ? pages_.firstPage : page.own;
        counts.Add(static_cast<int64_t>(own.size()));
        lengths.Add(GetGroupLength(own, 0, own.size()));
        sharedCounts.Add(static_cast<int64_t>(page.shared.size()));
        for (const GAObjectID& id : page.shared) shared.Add(*sharedIndex_.Find(id));
    }
    out.Write(counts.GetLeast(), 32);
    out.Write(CheckWidth(GetPlace(pages_.firstPage[0])), 32);
    WriteWidth(out, counts.GetWidth());
    out.Write(lengths.GetLeast(), 32);
    WriteWidth(out, lengths.GetWidth());
    // Where the content begins in a page isn't told, so that it counts as the whole page.
    out.Write(0, 32);
    WriteWidth(out, 0);
    out.Write(0, 32);
    WriteWidth(out, lengths.GetWidth());
    WriteWidth(out, sharedCounts.GetFullWidth());
    WriteWidth(out, shared.GetFullWidth());
    // Nor where in it a shared object is needed: at 0 of 1 parts.
    WriteWidth(out, 0);
    out.Write(1, 16);
    counts.Write(out);
    lengths.Write(out);
    sharedCounts.WriteInFull(out);
    shared.WriteInFull(out);
    lengths.Write(out);
}

void GALinearizedHints::WriteSharedObjectHints(GBitWriter& out) const {
    Column lengths;
    for (const std::vector<GAObjectID>* const section : {&pages_.firstPage, &pages_.shared}) {
        for (size_t i = 0; i < section->size(); ++i) lengths.Add(GetGroupLength(*section, i, 1));
    }
    const bool hasShared = !pages_.shared.empty();
    out.Write(hasShared ? GetNumber(pages_.shared[0]) : 0, 32);
    out.Write(hasShared ? CheckWidth(GetPlace(pages_.shared[0])) : 0, 32);
    out.Write(CheckWidth(static_cast<int64_t>(pages_.firstPage.size())), 32);
    out.Write(CheckWidth(static_cast<int64_t>(pages_.firstPage.size() + pages_.shared.size())), 32);
    WriteWidth(out, 0);
    out.Write(lengths.GetLeast(), 32);
    WriteWidth(out, lengths.GetWidth());
    lengths.Write(out);
    // No object has a signature.
    for (size_t i = 0; i < pages_.firstPage.size() + pages_.shared.size(); ++i) out.Write(0, 1);
    out.AlignToByte();
}

void GALinearizedHints::WriteOutlineHints(GBitWriter& out) const {
    out.Write(GetNumber(pages_.outlines[0]), 32);
    out.Write(CheckWidth(GetPlace(pages_.outlines[0])), 32);
    out.Write(CheckWidth(static_cast<int64_t>(pages_.outlines.size())), 32);
    out.Write(GetGroupLength(pages_.outlines, 0, pages_.outlines.size()), 32);
}
