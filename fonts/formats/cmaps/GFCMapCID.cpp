#include "fonts/formats/cmaps/GFCMapCID.h"

#include "foundation/GGuards.h"
#include "foundation/encodings/GCharCodeRange.h"
#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

namespace {

// Only the last byte may vary in a range of codes that share a blank glyph.
constexpr uint32_t kMaxNotdefExtent = 255;

GFCMapHeader MakeHeader(const std::string& name) {
    GFCMapHeader header;
    header.name = name;
    header.supplement = 0;
    header.cmapVersion = 0;
    header.cmapType = 1;
    header.writingMode = name.ends_with("-V") ? 1 : 0;
    return header;
}

GSharedObject<GFCMapCIDImp> MakeIdentity(const std::string& name) {
    const GCharCodeRange codes(0, 0xFFFF, 2);
    GFCMapHeader header = MakeHeader(name);
    header.registry = "Adobe";
    header.ordering = "Identity";
    auto imp = GMakeShared<GFCMapCIDImp>(std::move(header));
    imp->AddCodespaceRange(codes);
    imp->AddCIDRange(codes.GetLow(), codes.GetHigh(), 0);
    return imp;
}

}  // namespace

GFCMapCID::GFCMapCID(const std::string& name) {
    SetImp(new GFCMapCIDImp(MakeHeader(name)));
}

bool GFCMapCID::FindBuiltIn(const GString& name, GFCMapCID& cmap) {
    for (const char* known : {"Identity-H", "Identity-V"}) {
        if (!(name == known)) continue;
        cmap.SetImp(MakeIdentity(known).Get());
        return true;
    }
    return false;
}

void GFCMapCIDImp::Add(Section section, const GCharCode& low, const GCharCode& high, int32_t cid) {
    cid = std::clamp(cid, 0, kMaxCID);
    GFCodeKey first = GFMakeCodeKey(low), last = GFMakeCodeKey(high);
    tables_[section].Add(first, last, cid);
    reverse_.clear();
    if (section == kNotdefChars || section == kNotdefRanges || last < first) return;
    ownMinCID_ = std::min(ownMinCID_, cid);
    ownMaxCID_ = std::max(ownMaxCID_, static_cast<int32_t>(std::min<uint64_t>(cid + (last - first), kMaxCID)));
    minCID_ = std::min(minCID_, ownMinCID_);
    maxCID_ = std::max(maxCID_, ownMaxCID_);
}

void GFCMapCIDImp::SetUseCMap(GFCMapImp* parent) {
    GFCMapImp::SetUseCMap(parent);
    auto* taken = static_cast<GFCMapCIDImp*>(GetUseCMap());
    minCID_ = taken ? std::min(taken->minCID_, ownMinCID_) : ownMinCID_;
    maxCID_ = taken ? std::max(taken->maxCID_, ownMaxCID_) : ownMaxCID_;
}

int32_t GFCMapCIDImp::GetCIDOf(Section section, const Table::Entry& entry, GFCodeKey key) {
    const uint64_t offset = section == kRanges ? entry.GetOffset(key) : 0;
    return static_cast<int32_t>(std::min<uint64_t>(entry.value + offset, kMaxCID));
}

bool GFCMapCIDImp::FindCID(GFCodeKey key, int32_t& cid) const {
    if (key == 0) return false;
    for (const GFCMapCIDImp* cmap = this; cmap; cmap = static_cast<const GFCMapCIDImp*>(cmap->GetUseCMap())) {
        for (Section section : {kChars, kRanges, kNotdefChars, kNotdefRanges}) {
            const Table::Entry* entry = cmap->tables_[section].Find(key);
            if (!entry) continue;
            cid = GetCIDOf(section, *entry, key);
            return true;
        }
    }
    return false;
}

const std::vector<GFCMapCIDImp::ReverseEntry>& GFCMapCIDImp::GetReverseEntries() const {
    if (!reverse_.empty()) return reverse_;
    size_t count = 0;
    for (const Table& table : tables_) count += table.GetEntries().size();
    reverse_.reserve(count);
    for (Section section : {kChars, kRanges, kNotdefChars, kNotdefRanges}) {
        for (const Table::Entry& entry : tables_[section].GetEntries()) {
            reverse_.push_back({GetCIDOf(section, entry, entry.low), GetCIDOf(section, entry, entry.GetHigh()), 0,
                                section, entry.low, entry.extent});
        }
    }
    std::sort(reverse_.begin(), reverse_.end(),
              [](const ReverseEntry& a, const ReverseEntry& b) { return a.first < b.first; });
    int32_t highest = -1;
    for (ReverseEntry& entry : reverse_) entry.highest = highest = std::max(highest, entry.last);
    return reverse_;
}

// Codes of characters in ascending order, then those of notdef sections.
void GFCMapCIDImp::FindOwnCodes(int32_t cid, GArray<GCharCode>& codes) const {
    std::vector<GFCodeKey> keys;
    constexpr GFCodeKey kNotdef = GFCodeKey{1} << 40;  // above every key, so that these sort last
    const std::vector<ReverseEntry>& entries = GetReverseEntries();
    auto end = std::upper_bound(entries.begin(), entries.end(), cid,
                                [](int32_t wanted, const ReverseEntry& entry) { return wanted < entry.first; });
    for (auto entry = end; entry != entries.begin() && entry[-1].highest >= cid;) {
        --entry;
        if ((end - entry) % 64 == 0) GWorkBudget::SpendOperations();
        if (entry->last < cid) continue;
        if (entry->section == kNotdefRanges) {
            for (uint32_t i = 0; i <= std::min(entry->extent, kMaxNotdefExtent); ++i) {
                keys.push_back(kNotdef | (entry->low + i));
            }
        } else {
            GFCodeKey key = entry->low + static_cast<uint32_t>(cid - entry->first);
            keys.push_back(entry->section == kNotdefChars ? kNotdef | key : key);
        }
    }
    std::sort(keys.begin(), keys.end());
    keys.erase(std::unique(keys.begin(), keys.end()), keys.end());
    for (GFCodeKey key : keys) codes.Append(GFCodeOfKey(key & ~kNotdef));
}

void GFCMapCIDImp::GetCodes(int32_t cid, GArray<GCharCode>& codes) const {
    codes.RemoveAll();
    FindOwnCodes(cid, codes);
    if (!codes.IsEmpty()) return;
    GArray<GCharCode> candidates;
    for (const GFCMapImp* cmap = GetUseCMap(); cmap && candidates.IsEmpty(); cmap = cmap->GetUseCMap()) {
        static_cast<const GFCMapCIDImp*>(cmap)->FindOwnCodes(cid, candidates);
    }
    for (const GCharCode& code : candidates) {
        int32_t own = 0;
        if (GetCID(code, own) && own == cid) codes.Append(code);
    }
}

bool GFCMapCIDImp::GetCode(int32_t cid, GCharCode& code) const {
    GArray<GCharCode> codes;
    for (const GFCMapImp* cmap = this; cmap; cmap = cmap->GetUseCMap()) {
        codes.RemoveAll();
        static_cast<const GFCMapCIDImp*>(cmap)->FindOwnCodes(cid, codes);
        for (const GCharCode& candidate : codes) {
            int32_t own = 0;
            if (cmap != this && !(GetCID(candidate, own) && own == cid)) continue;
            code = candidate;
            return true;
        }
    }
    return false;
}

bool GFCMapCIDImp::GetCIDs(const GBuffer& bytes, GArray<int32_t>& cids) const {
    cids.RemoveAll();
    GArray<GCharCode> codes;
    bool isWhole = SplitCodes(bytes, codes);
    for (const GCharCode& code : codes) {
        int32_t cid = 0;
        if (GetCID(code, cid)) {
            cids.Append(cid);
        } else {
            isWhole = false;
        }
    }
    return isWhole;
}

bool GFCMapCIDImp::IsUnicodeBased() const {
    const std::string& name = GetHeader().name;
    return name.find("-UCS2-") != std::string::npos || name.find("-UTF16-") != std::string::npos;
}

bool GFCMapCIDImp::IsSameSource(const GFParsedStreamImp& other) const {
    if (!other.IsKindOf(GFKinds::Get().cmapCID)) return false;
    auto& cmap = static_cast<const GFCMapCIDImp&>(other);
    return IsSameHeader(cmap) && std::equal(tables_, tables_ + kSectionCount, cmap.tables_);
}
