#pragma once

#include <algorithm>
#include <cstdint>
#include <numeric>
#include <queue>
#include <type_traits>
#include <utility>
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
// Where ranges overlap, the one that was added last counts, and the other one goes on behind it. Only an entry for the
// very codes of an earlier one changes nothing. That is found out by one sort when the table is first read, since CMaps
// may come in any order and with a million entries.
//
// Without values that differ, as in a codespace, ranges that overlap are one.
template <class Value>
class GFCodeTable {
  public:
    struct Entry {
        GFCodeKey low;
        uint32_t extent;   // the last code minus the first one
        uint32_t skipped;  // how many codes the range had before this part of it
        Value value;

        GFCodeKey GetHigh() const { return low + extent; }
        // How far a code lies behind the one that has the value.
        uint32_t GetOffset(GFCodeKey key) const { return static_cast<uint32_t>(key - low) + skipped; }
        friend bool operator==(const Entry&, const Entry&) = default;
    };

    // Bounds that make no range are dropped: of different lengths, turned round, or no codes at all. Throws 700041 when
    // the table is full.
    void Add(GFCodeKey low, GFCodeKey high, Value value) {
        if (low == 0 || high < low || low >> 32 != high >> 32) return;
        if (entries_.size() >= kMaxCMapEntries) throw GFException(kGFCMapNotSupported);
        isSettled_ = isSettled_ && (entries_.empty() || entries_.back().GetHigh() < low);
        entries_.push_back({low, static_cast<uint32_t>(high - low), 0, value});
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
        const auto getCodes = [this](uint32_t i) { return std::pair(entries_[i].low, entries_[i].extent); };
        std::vector<uint32_t> order(entries_.size());
        std::iota(order.begin(), order.end(), 0);
        std::ranges::stable_sort(order, {}, getCodes);
        const auto repeated = std::ranges::unique(order, {}, getCodes);
        order.erase(repeated.begin(), repeated.end());
        entries_ = std::is_same_v<Value, bool> ? Join(order) : Divide(order);
        isSettled_ = true;
    }

    std::vector<Entry> Join(const std::vector<uint32_t>& order) const {
        std::vector<Entry> joined;
        for (const uint32_t i : order) {
            const Entry& next = entries_[i];
            if (joined.empty() || joined.back().GetHigh() < next.low) {
                joined.push_back(next);
            } else {
                Entry& before = joined.back();
                before.extent = static_cast<uint32_t>(std::max(before.GetHigh(), next.GetHigh()) - before.low);
            }
        }
        return joined;
    }

    // Goes along the codes, from each place where an entry begins or ends to the next one.
    std::vector<Entry> Divide(const std::vector<uint32_t>& order) const {
        std::vector<Entry> parts;
        std::priority_queue<uint32_t> open;  // the entry that was added last comes first
        GFCodeKey key = 0;
        for (auto next = order.begin(); next != order.end() || !open.empty();) {
            if (open.empty()) key = entries_[*next].low;
            while (next != order.end() && entries_[*next].low == key) open.push(*next++);
            const Entry& entry = entries_[open.top()];
            if (entry.GetHigh() < key) {
                open.pop();
                continue;
            }
            GFCodeKey last = entry.GetHigh();
            if (next != order.end()) last = std::min(last, entries_[*next].low - 1);
            parts.push_back({key, static_cast<uint32_t>(last - key), entry.GetOffset(key), entry.value});
            key = last + 1;
        }
        return parts;
    }

    mutable std::vector<Entry> entries_;
    mutable bool isSettled_ = true;
};
