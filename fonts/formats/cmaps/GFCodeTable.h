#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>
#include <vector>

#include "fonts/access/GFException.h"
#include "foundation/GLimits.h"
#include "foundation/encodings/GCharCode.h"

// A character code as one number that sorts like the code: shorter ones first, then by value. 0 for a code of more than
// 4 bytes, which no font may have, and for an empty one.
using GFCodeKey = uint64_t;

inline GFCodeKey GFMakeCodeKey(const GCharCode& code) {
    int32_t length = code.GetLength();
    return length >= 1 && length <= 4 ? uint64_t{static_cast<uint32_t>(length)} << 32 | code.GetValue() : 0;
}
inline GCharCode GFCodeOfKey(GFCodeKey key) {
    return GCharCode(static_cast<uint32_t>(key), static_cast<int32_t>(key >> 32));
}

// The entries of one kind of section of a CMap: ranges of codes, each with the value of its first code. Single codes
// are ranges of one.
//
// Where ranges overlap, the later start counts, and ends the range that it lies in: some writers give ends that are 256
// too high. Of entries that start together, the one that was added first counts. That is found out by one sort when the
// table is first read, since CMaps may come in any order and with a million entries.
//
// Without values that differ, as in a codespace, ranges that overlap are one.
template <class Value>
class GFCodeTable {
  public:
    struct Entry {
        GFCodeKey low;
        uint32_t extent;  // the last code minus the first one
        Value value;

        GFCodeKey GetHigh() const { return low + extent; }
        friend bool operator==(const Entry&, const Entry&) = default;
    };

    // Bounds that make no range are dropped: of different lengths, turned round, or no codes at all. Throws 700041 when
    // the table is full.
    void Add(GFCodeKey low, GFCodeKey high, Value value) {
        if (low == 0 || high < low || low >> 32 != high >> 32) return;
        if (entries_.size() == kMaxCMapEntries) throw GFException(kGFCMapNotSupported);
        isSettled_ = isSettled_ && (entries_.empty() || entries_.back().GetHigh() < low);
        entries_.push_back({low, static_cast<uint32_t>(high - low), value});
    }

    // The range that holds the code, or null.
    const Entry* Find(GFCodeKey key) const {
        const std::vector<Entry>& entries = GetEntries();
        auto next = std::upper_bound(entries.begin(), entries.end(), key,
                                     [](GFCodeKey wanted, const Entry& entry) { return wanted < entry.low; });
        if (next == entries.begin()) return nullptr;
        const Entry& entry = next[-1];
        return key - entry.low <= entry.extent ? &entry : nullptr;
    }

    // Ascending and apart from one another.
    const std::vector<Entry>& GetEntries() const {
        if (!isSettled_) Settle();
        return entries_;
    }
    friend bool operator==(const GFCodeTable& a, const GFCodeTable& b) { return a.GetEntries() == b.GetEntries(); }

  private:
    void Settle() const {
        std::stable_sort(entries_.begin(), entries_.end(),
                         [](const Entry& a, const Entry& b) { return a.low < b.low; });
        size_t last = 0;
        for (size_t i = 1; i < entries_.size(); ++i) {
            Entry& before = entries_[last];
            const Entry& next = entries_[i];
            const bool overlap = next.low <= before.GetHigh();
            if (overlap && std::is_same_v<Value, bool>) {
                before.extent = static_cast<uint32_t>(std::max(before.GetHigh(), next.GetHigh()) - before.low);
            } else if (next.low != before.low) {
                if (overlap) before.extent = static_cast<uint32_t>(next.low - before.low - 1);
                entries_[++last] = next;
            }
        }
        entries_.resize(last + 1);
        isSettled_ = true;
    }

    mutable std::vector<Entry> entries_;
    mutable bool isSettled_ = true;
};
