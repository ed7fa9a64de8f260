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
    void Add(int64_t value) { _values.push_back(CheckWidth(value)); }
    uint32_t GetLeast() const { return _values.empty() ? 0 : *std::ranges::min_element(_values); }
    int32_t GetWidth() const {
        return _values.empty() ? 0 : std::bit_width(*std::ranges::max_element(_values) - GetLeast());
    }
    // For numbers that are stored as they are.
    int32_t GetFullWidth() const { return _values.empty() ? 0 : std::bit_width(*std::ranges::max_element(_values)); }
    void Write(GBitWriter& out) const { WriteValues(out, GetLeast(), GetWidth()); }
    void WriteInFull(GBitWriter& out) const { WriteValues(out, 0, GetFullWidth()); }

  private:
    void WriteValues(GBitWriter& out, uint32_t least, int32_t width) const {
        for (const uint32_t value : _values) out.Write(value - least, width);
        out.AlignToByte();
    }

    std::vector<uint32_t> _values;
};

void WriteWidth(GBitWriter& out, int32_t width) {
    out.Write(static_cast<uint32_t>(width), 16);
}

}  // namespace

GALinearizedHints::GALinearizedHints(const GALinearizedPages& pages, const GASaveTable& table,
                                     const std::vector<int64_t>& places, int64_t end)
    : _pages(pages), _table(table), _places(places), _end(end) {
    uint32_t index = 0;
    for (const GAObjectID& id : pages.firstPage) _sharedIndex[id] = index++;
    for (const GAObjectID& id : pages.shared) _sharedIndex[id] = index++;
}

void GALinearizedHints::Write(GBuffer& data, GBuffer& entries) const {
    GMemoryOutStream target(data);
    GBitWriter out(&target);
    WritePageOffsetHints(out);
    out.Flush();
    entries += GBuffer(" /S ") + GBuffer(data.GetLength());
    WriteSharedObjectHints(out);
    out.Flush();
    if (_pages.outlines.empty()) return;
    entries += GBuffer(" /O ") + GBuffer(data.GetLength());
    WriteOutlineHints(out);
    out.Flush();
}

// The objects up to the first page have the highest numbers and come first in the file; those with number 1 follow.
uint32_t GALinearizedHints::GetGroupLength(const std::vector<GAObjectID>& ids, size_t first, size_t count) const {
    const uint32_t last = GetNumber(ids[first + count - 1]);
    const uint32_t hints = static_cast<uint32_t>(_places.size()) - 1;
    const uint32_t parameters = GetNumber(_pages.document[0]) - 1;
    const uint32_t next = last + 1 == hints ? 1 : last + 1;
    return CheckWidth((next == parameters ? _end : _places[next]) - GetPlace(ids[first]));
}

void GALinearizedHints::WritePageOffsetHints(GBitWriter& out) const {
    Column counts, lengths, sharedCounts, shared;
    for (size_t i = 0; i < _pages.pages.size(); ++i) {
        const GALinearizedPages::Page& page = _pages.pages[i];
        const std::vector<GAObjectID>& own = i == 0 ? _pages.firstPage : page.own;
        counts.Add(static_cast<int64_t>(own.size()));
        lengths.Add(GetGroupLength(own, 0, own.size()));
        sharedCounts.Add(static_cast<int64_t>(page.shared.size()));
        for (const GAObjectID& id : page.shared) shared.Add(*_sharedIndex.Find(id));
    }
    out.Write(counts.GetLeast(), 32);
    out.Write(CheckWidth(GetPlace(_pages.firstPage[0])), 32);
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
    for (const std::vector<GAObjectID>* const section : {&_pages.firstPage, &_pages.shared}) {
        for (size_t i = 0; i < section->size(); ++i) lengths.Add(GetGroupLength(*section, i, 1));
    }
    const bool hasShared = !_pages.shared.empty();
    out.Write(hasShared ? GetNumber(_pages.shared[0]) : 0, 32);
    out.Write(hasShared ? CheckWidth(GetPlace(_pages.shared[0])) : 0, 32);
    out.Write(CheckWidth(static_cast<int64_t>(_pages.firstPage.size())), 32);
    out.Write(CheckWidth(static_cast<int64_t>(_pages.firstPage.size() + _pages.shared.size())), 32);
    WriteWidth(out, 0);
    out.Write(lengths.GetLeast(), 32);
    WriteWidth(out, lengths.GetWidth());
    lengths.Write(out);
    // No object has a signature.
    for (size_t i = 0; i < _pages.firstPage.size() + _pages.shared.size(); ++i) out.Write(0, 1);
    out.AlignToByte();
}

void GALinearizedHints::WriteOutlineHints(GBitWriter& out) const {
    out.Write(GetNumber(_pages.outlines[0]), 32);
    out.Write(CheckWidth(GetPlace(_pages.outlines[0])), 32);
    out.Write(CheckWidth(static_cast<int64_t>(_pages.outlines.size())), 32);
    out.Write(GetGroupLength(_pages.outlines, 0, _pages.outlines.size()), 32);
}
