#include "pdf/file/reading/GAXRefOriginal.h"

#include <algorithm>

#include "foundation/memory/GBuffer.h"
#include "foundation/streams/GInStream.h"
#include "foundation/streams/GOutStream.h"
#include "pdf/file/storage/GAPDFFile.h"
#include "pdf/objects/GAException.h"

GAXRefOriginal::GAXRefOriginal(GAPDFFile& file, int64_t end)
    : file_(&file), headerOffset_(file.CheckHeader()), end_(end < 0 ? file.GetSize() : end) {
    revisions_.Append(end_);
}

void GAXRefOriginal::AddEntry(int64_t number, const GAXRefTable::Statement& statement) {
    if (number >= 0 && number <= GAObjectID::kNumberMask) table_.Add(static_cast<uint32_t>(number), statement);
}

void GAXRefOriginal::RelocateEntries(const GHashMap<GAObjectID, int64_t>& offsets) {
    table_.ForEach([&](uint32_t number, GAXRefTable::Entry& entry) {
        if (!entry.Has(GAXRefTable::kInUse) || entry.Has(GAXRefTable::kCompressed)) return;
        const int64_t* const found = offsets.Find(GAObjectID{number, entry.listedGeneration});
        if (found) {
            entry.offset = *found;
        } else if (entry.offset > 0) {
            throw GASimpleException(kGAErrorCorruptXRef);
        }
    });
}

bool GAXRefOriginal::SpeaksOf(uint32_t number) const {
    const GAXRefTable::Entry* const entry = table_.FindNumber(number);
    // A table that is numbered from 1 has the head of its free list there, and means no object by it.
    return entry && !(number == 1 && !entry->Has(GAXRefTable::kInUse) && entry->listedGeneration == UINT16_MAX);
}

void GAXRefOriginal::AppendInUseObjects(GArray<GAObjectID>& out) const {
    table_.ForEach([&](uint32_t number, const GAXRefTable::Entry& entry) {
        if (entry.Has(GAXRefTable::kInUse)) out.Append(GAObjectID{number, entry.GetGeneration()});
    });
}

const GPathName& GAXRefOriginal::GetPathName() const {
    return file_->GetPathName();
}

uint16_t GAXRefOriginal::GetGeneration(uint32_t number) const {
    const GAXRefTable::Entry* const entry = table_.FindNumber(number);
    return entry ? entry->highestGeneration : 0;
}

int64_t GAXRefOriginal::GetByteOffset(const GAObjectID& id) const {
    const GAXRefTable::Entry* const entry = Find(id);
    return entry ? headerOffset_ + entry->offset : 0;
}

GAObjectID GAXRefOriginal::GetFirstObject() const {
    GAObjectID first;
    int64_t lowest = INT64_MAX;
    table_.ForEach([&](uint32_t number, const GAXRefTable::Entry& entry) {
        if (!entry.Has(GAXRefTable::kInUse) || entry.Has(GAXRefTable::kCompressed)) return;
        if (entry.offset <= 0 || entry.offset >= lowest) return;
        lowest = entry.offset;
        first = {number, entry.listedGeneration};
    });
    return first;
}

bool GAXRefOriginal::IsInUse(const GAObjectID& id) const {
    const GAXRefTable::Entry* const number = table_.FindNumber(id.GetNumber());
    if (!number || (number->Has(GAXRefTable::kReusable) && !number->Has(GAXRefTable::kNewestInUse))) return false;
    return IsListedInUse(id);
}

bool GAXRefOriginal::Has(const GAObjectID& id, GAXRefTable::Flags flag) const {
    const GAXRefTable::Entry* const entry = Find(id);
    return entry && entry->Has(flag);
}

GAObjectID GAXRefOriginal::GetObjectStreamOf(const GAObjectID& id) const {
    const GAXRefTable::Entry* const entry = Find(id);
    if (!entry) return {};
    return {static_cast<uint32_t>(entry->offset & GAObjectID::kNumberMask) | GAObjectID::kDirect, 0};
}

void GAXRefOriginal::GetObjectStreams(GArray<GAObjectID>& out) const {
    std::set<uint32_t> numbers;
    table_.ForEach([&](uint32_t, const GAXRefTable::Entry& entry) {
        if (entry.Has(GAXRefTable::kCompressed))
            numbers.insert(static_cast<uint32_t>(entry.offset & GAObjectID::kNumberMask));
    });
    out.Clear();
    for (const uint32_t number : numbers) out.Append(GAObjectID{number, 0});
}

void GAXRefOriginal::GetXRefStreams(GArray<GAObjectID>& out) const {
    out.Clear();
    for (const GAObjectID& id : xrefStreams_) out.Append(id);
}

std::unique_ptr<GInStream> GAXRefOriginal::OpenObjectStream(const GAObjectID& id, bool& fromFile) {
    fromFile = true;
    return IsInUse(id) ? file_->NewPartialInStream(GetByteOffset(id)) : nullptr;
}

std::unique_ptr<GInStream> GAXRefOriginal::OpenTrailerStream() {
    return file_ ? file_->NewPartialInStream(file_->FindTrailer(end_)) : nullptr;
}

std::unique_ptr<GOutStream> GAXRefOriginal::OpenObjectOutStream(const GAObjectID&) {
    throw GAExLowLevel(kGAErrorReadOnlyDocument);
}

std::unique_ptr<GOutStream> GAXRefOriginal::OpenPatchStream(const GAObjectID&, const GBuffer&) {
    throw GAExLowLevel(kGAErrorReadOnlyDocument);
}

GArray<GAObjectID>& GAXRefOriginal::GetFreeList() const {
    if (hasFreeList_) return freeList_;
    hasFreeList_ = true;
    table_.ForEach([&](uint32_t number, const GAXRefTable::Entry& entry) {
        if (entry.Has(GAXRefTable::kReusable) && !entry.Has(GAXRefTable::kNewestInUse))
            freeList_.Append(GAObjectID{number, entry.reuseGeneration});
    });
    return freeList_;
}

GAObjectID GAXRefOriginal::ReserveObjectNumber() {
    GArray<GAObjectID>& free = GetFreeList();
    if (free.IsEmpty()) return {};
    const GAObjectID highest = free.GetLast();
    free.RemoveLast();
    return highest;
}

bool GAXRefOriginal::ReleaseObjectNumber(const GAObjectID& id) {
    const GAXRefTable::Entry* const entry = table_.FindNumber(id.GetNumber());
    if (!entry || !entry->Has(GAXRefTable::kReusable) || entry->Has(GAXRefTable::kNewestInUse)) return false;
    if (entry->reuseGeneration != id.generation) return false;
    GArray<GAObjectID>& free = GetFreeList();
    free.Append(id);
    std::sort(free.begin(), free.end());
    return true;
}

const GArray<int64_t>& GAXRefOriginal::GetRevisions() const {
    std::vector<int64_t> sections = std::exchange(revisionSections_, {});
    std::sort(sections.rbegin(), sections.rend());
    // Each byte is looked at once: a section without an end of its own shares that of the next one.
    int64_t searched = end_;
    for (const int64_t section : sections) {
        const int64_t end = FindRevisionEnd(headerOffset_ + section, searched);
        if (end > 0) revisions_.AppendIfAbsent(end);
        searched = headerOffset_ + section;
    }
    std::sort(revisions_.begin(), revisions_.end());
    return revisions_;
}

// Behind the first "%%EOF" that begins a word, and the line ends that follow it; 0 when there is none.
int64_t GAXRefOriginal::FindRevisionEnd(int64_t from, int64_t to) const {
    constexpr std::string_view kMark = "%%EOF";
    constexpr std::string_view kSeparators("\0\b\t\n\v\r <", 8);
    constexpr int32_t kBlock = 65536;
    GBuffer block;
    while (from < to) {
        file_->Seek(from);
        if (file_->Read(block, kBlock) < static_cast<int32_t>(kMark.size())) return 0;
        const std::string_view bytes = block.GetView();
        size_t found = bytes.find(kMark);
        while (found != std::string_view::npos && found > 0 &&
               kSeparators.find(bytes[found - 1]) == std::string_view::npos)
            found = bytes.find(kMark, found + 1);
        if (found != std::string_view::npos) {
            size_t end = found + kMark.size();
            while (end < bytes.size() && (bytes[end] == '\r' || bytes[end] == '\n')) ++end;
            return from + static_cast<int64_t>(end);
        }
        from += static_cast<int64_t>(bytes.size() - kMark.size());
    }
    return 0;
}
