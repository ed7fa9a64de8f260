#include "pdf/file/saving/GAXRefWriter.h"

#include <algorithm>
#include <bit>

#include "filters/general/GFlateEncode.h"
#include "foundation/containers/GArray.h"
#include "foundation/streams/GMemoryInStream.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/reading/GAXRef.h"
#include "pdf/file/saving/GASaveTable.h"
#include "pdf/objects/values/GAName.h"
#include "platform/files/GCopyStream.h"

namespace {

GBuffer Pad(int64_t value, int32_t digits) {
    GBuffer text(value);
    while (text.GetLength() < digits) text = GBuffer("0") + text;
    return text;
}

int32_t CountBytes(uint64_t value) {
    return std::max(1, (static_cast<int32_t>(std::bit_width(value)) + 7) / 8);
}

void AppendBigEndian(GBuffer& out, uint64_t value, int32_t bytes) {
    while (bytes-- > 0) out.AppendByte(static_cast<uint8_t>(value >> 8 * bytes));
}

}  // namespace

void GAXRefWriter::AddRecords() {
    for (const auto& [id, record] : table_.GetRecords()) {
        if (record.isSkipped) continue;
        if (record.objectStream == 0) {
            AddInUse(record.newID, record.place);
        } else {
            entries_.push_back(
                {record.newID.GetNumber(), kCompressed, record.objectStream, static_cast<uint32_t>(record.place)});
        }
    }
}

void GAXRefWriter::SortEntries() {
    std::ranges::sort(entries_, {}, &Entry::number);
}

// Free numbers form a list that begins and ends at number 0.
void GAXRefWriter::AddFreeEntries() {
    GArray<GAObjectID> free;
    if (existing_) existing_->GetFreeObjects(free);
    std::sort(free.begin(), free.end());
    GHashMap<uint32_t, bool> used;
    if (!free.IsEmpty()) {
        for (const Entry& entry : entries_) used[entry.number] = true;
    }
    Entry last{0, kFree, 0, 65535};
    for (const GAObjectID& id : free) {
        const uint32_t number = id.GetNumber();
        if (number == last.number || number > existing_->GetOriginalMaxObjectNumber() || used.Contains(number))
            continue;
        last.second = number;
        entries_.push_back(last);
        last = {number, kFree, 0, id.generation};
    }
    entries_.push_back(last);
}

std::vector<GAXRefWriter::Run> GAXRefWriter::GetRuns() const {
    std::vector<Run> runs;
    for (size_t i = 0; i < entries_.size(); ++i) {
        if (i == 0 || entries_[i].number != entries_[i - 1].number + 1) runs.push_back({i, i});
        runs.back().end = i + 1;
    }
    return runs;
}

uint32_t GAXRefWriter::GetSize() const {
    return std::max(entries_.back().number, existing_ ? existing_->GetOriginalMaxObjectNumber() : 0) + 1;
}

void GAXRefWriter::WriteXRefTable(GOutStream& out, int64_t start, const GATrailerEntries& trailer) {
    SortEntries();
    out.Write("xref\r");
    for (const Run& run : GetRuns()) {
        out.Write(GBuffer(entries_[run.begin].number) + " " + GBuffer(static_cast<int64_t>(run.end - run.begin)) +
                  "\r");
        for (size_t i = run.begin; i < run.end; ++i) {
            const Entry& entry = entries_[i];
            out.Write(Pad(entry.second, 10) + " " + Pad(entry.third, 5) + (entry.type == kInUse ? " n\r\n" : " f\r\n"));
        }
    }
    out.Write("trailer\r<<");
    WriteTrailerEntries(out, trailer);
    out.Write(GBuffer("\r>>\rstartxref\r") + GBuffer(start) + "\r%%EOF\r\n");
}

void GAXRefWriter::WriteXRefStream(GOutStream& out, int64_t offset, const GATrailerEntries& trailer) {
    GAObjectID id = table_.NextFreeObjectNumber();
    while (id.generation != 0) id = table_.NextFreeObjectNumber();
    AddInUse(id, offset);
    AddFreeEntries();
    SortEntries();

    GBuffer widths;
    const GBuffer entries = PackEntries(widths);
    GMemoryInStream source(entries);
    GFlateEncode encoder(source, 6);
    GBuffer data;
    GReadWholeStream(encoder, data);

    out.Write(GBuffer(id.GetNumber()) + " 0 obj\r<< /Type /XRef /W " + widths + " /Index [");
    for (const Run& run : GetRuns())
        out.Write(GBuffer(" ") + GBuffer(entries_[run.begin].number) + " " +
                  GBuffer(static_cast<int64_t>(run.end - run.begin)));
    out.Write(" ]");
    WriteTrailerEntries(out, trailer);
    out.Write(GBuffer(" /Filter /FlateDecode /Length ") + GBuffer(data.GetLength()) + "\r>>\rstream\n");
    out.Write(data);
    out.Write(GBuffer("\nendstream\rendobj\rstartxref\r") + GBuffer(offset) + "\r%%EOF\r\n");
}

// Each number takes as many bytes as the largest of its column.
GBuffer GAXRefWriter::PackEntries(GBuffer& widths) const {
    int64_t second = 0;
    uint32_t third = 0;
    for (const Entry& entry : entries_) {
        second = std::max(second, entry.second);
        third = std::max(third, entry.third);
    }
    const int32_t secondWidth = CountBytes(static_cast<uint64_t>(second));
    const int32_t thirdWidth = CountBytes(third);
    widths = GBuffer("[ 1 ") + GBuffer(secondWidth) + " " + GBuffer(thirdWidth) + " ]";
    GBuffer packed;
    for (const Entry& entry : entries_) {
        packed.AppendByte(entry.type);
        AppendBigEndian(packed, static_cast<uint64_t>(entry.second), secondWidth);
        AppendBigEndian(packed, entry.third, thirdWidth);
    }
    return packed;
}

void GAXRefWriter::WriteTrailerEntries(GOutStream& out, const GATrailerEntries& trailer) {
    out.Write(GBuffer(" /Size ") + GBuffer(GetSize()));
    if (previous_ != 0) out.Write(GBuffer(" /Prev ") + GBuffer(previous_));
    for (const auto& [key, value] : trailer) {
        GBuffer name;
        GAName::Escape(key.GetBuffer(), name);
        out.Write(GBuffer(" /") + name);
        if (value.IsIndirect()) {
            const GAObjectID id = GASaveTable::GetNewID(&table_, value.GetID());
            out.Write(GBuffer(" ") + GBuffer(id.GetNumber()) + " " + GBuffer(uint32_t{id.generation}) + " R");
        } else {
            value.GetImp()->AsNative()->WriteTo(out, &table_, nullptr);
        }
    }
}
