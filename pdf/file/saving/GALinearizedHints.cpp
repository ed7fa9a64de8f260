#include "pdf/file/saving/GALinearizedHints.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "filters/bits/GBitWriter.h"
#include "foundation/messages/GException.h"
#include "foundation/streams/GMemoryOutStream.h"
#include "platform/GPlatformErrors.h"

namespace {

uint32_t CheckWidth(int64_t value) {
    if (value < 0 || value > UINT32_MAX) throw GSimpleException(kErrorTooLargeForSystem);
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

void GALinearizedHints::WriteHintStreamData(GBuffer& data, GBuffer& entries) const {
    GMemoryOutStream target(data);
    GBitWriter out(&target);
    const int32_t identifierWidth = WritePageOffsetHints(out);
    out.Flush();
    int32_t start = data.GetLength();
    const auto endTable = [&](const char* key) {
        entries += GBuffer(" /") + key + " " + GBuffer(start);
        out.Flush();
        start = data.GetLength();
    };
    WriteSharedObjectHints(out);
    endTable("S");
    if (WriteThumbnailHints(out)) endTable("T");
    for (const Group& group : pages_.genericGroups) {
        WriteGenericHints(out, group.own);
        endTable(group.key);
    }
    for (const Group& group : pages_.extendedGroups) {
        WriteExtendedGenericHints(out, group);
        endTable(group.key);
    }
    if (WriteEmbeddedFileHints(out, identifierWidth)) endTable("B");
}

// The objects up to the first page have the highest numbers and come first in the file; those with number 1 follow.
uint32_t GALinearizedHints::GetGroupLength(std::span<const GAObjectID> ids) const {
    if (ids.empty()) return 0;
    const uint32_t last = GetNumber(ids.back());
    const uint32_t hints = static_cast<uint32_t>(places_.size()) - 1;
    const uint32_t parameters = GetNumber(pages_.document[0]) - 1;
    const uint32_t next = last + 1 == hints ? 1 : last + 1;
    return CheckWidth((next == parameters ? end_ : places_[next]) - GetPlace(ids.front()));
}

void GALinearizedHints::WriteStart(GBitWriter& out, const Objects& ids) const {
    out.Write(ids.empty() ? 0 : GetNumber(ids[0]), 32);
    out.Write(ids.empty() ? 0 : CheckWidth(GetPlace(ids[0])), 32);
}

int32_t GALinearizedHints::WritePageOffsetHints(GBitWriter& out) const {
    Column counts, lengths, sharedCounts, shared;
    for (size_t i = 0; i < pages_.pages.size(); ++i) {
        const GALinearizedPages::Page& page = pages_.pages[i];
        const std::vector<GAObjectID>& own = i == 0 ? pages_.firstPage : page.own;
        counts.Add(static_cast<int64_t>(own.size()));
        lengths.Add(GetGroupLength(own));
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
    return shared.GetFullWidth();
}

void GALinearizedHints::WriteSharedObjectHints(GBitWriter& out) const {
    Column lengths;
    for (const std::vector<GAObjectID>* const section : {&pages_.firstPage, &pages_.shared}) {
        for (const GAObjectID& id : *section) lengths.Add(GetGroupLength({&id, 1}));
    }
    WriteStart(out, pages_.shared);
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

bool GALinearizedHints::WriteThumbnailHints(GBitWriter& out) const {
    Column gaps, counts, lengths;
    uint32_t pagesWith = 0;
    int64_t gap = 0;
    for (const GALinearizedPages::Page& page : pages_.pages) {
        if (page.thumbnail.empty()) {
            ++gap;
            continue;
        }
        if (pagesWith++ == 0) WriteStart(out, page.thumbnail);
        gaps.Add(std::exchange(gap, 0));
        counts.Add(std::ssize(page.thumbnail));
        lengths.Add(GetGroupLength(page.thumbnail));
    }
    if (pagesWith == 0) return false;
    out.Write(pagesWith, 32);
    WriteWidth(out, gaps.GetFullWidth());
    out.Write(lengths.GetLeast(), 32);
    WriteWidth(out, lengths.GetWidth());
    out.Write(counts.GetLeast(), 32);
    WriteWidth(out, counts.GetWidth());
    WriteGenericHints(out, pages_.sharedThumbnails);
    gaps.WriteInFull(out);
    counts.Write(out);
    lengths.Write(out);
    return true;
}

void GALinearizedHints::WriteGenericHints(GBitWriter& out, const Objects& group) const {
    WriteStart(out, group);
    out.Write(CheckWidth(std::ssize(group)), 32);
    out.Write(GetGroupLength(group), 32);
}

void GALinearizedHints::WriteExtendedGenericHints(GBitWriter& out, const Group& group) const {
    Column shared;
    for (const GAObjectID& id : group.shared) shared.Add(*sharedIndex_.Find(id));
    WriteGenericHints(out, group.own);
    out.Write(CheckWidth(std::ssize(group.shared)), 32);
    WriteWidth(out, shared.GetFullWidth());
    shared.WriteInFull(out);
}

bool GALinearizedHints::WriteEmbeddedFileHints(GBitWriter& out, int32_t identifierWidth) const {
    if (pages_.embeddedFiles.empty()) return false;
    Column numbers, counts, lengths, sharedCounts;
    for (const Group& file : pages_.embeddedFiles) {
        numbers.Add(file.own.empty() ? 0 : GetNumber(file.own[0]));
        counts.Add(std::ssize(file.own));
        lengths.Add(GetGroupLength(file.own));
        sharedCounts.Add(std::ssize(file.shared));
    }
    WriteStart(out, pages_.embeddedFiles[0].own);
    out.Write(CheckWidth(std::ssize(pages_.embeddedFiles)), 32);
    const Column* const columns[] = {&numbers, &counts, &lengths, &sharedCounts};
    for (const Column* const column : columns) WriteWidth(out, column->GetFullWidth());
    for (const Column* const column : columns) column->WriteInFull(out);
    for (const Group& file : pages_.embeddedFiles) {
        for (const GAObjectID& id : file.shared) out.Write(*sharedIndex_.Find(id), identifierWidth);
    }
    return true;
}
