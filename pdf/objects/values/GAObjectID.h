#pragma once

#include <compare>
#include <cstddef>
#include <cstdint>
#include <functional>

// Names an object of a file. The word holds the object number, or for a direct object the number of the indirect object
// that contains it, and three flags. Identifiers compare, sort and hash by number and generation only.
struct GAObjectID {
    static constexpr uint32_t kNumberMask = 0x1FFFFFFF;
    static constexpr uint32_t kChanged = 1u << 29;
    static constexpr uint32_t kNew = 1u << 30;
    static constexpr uint32_t kDirect = 1u << 31;

    uint32_t word = kDirect;
    uint16_t generation = 0;

    uint32_t GetNumber() const { return word & kNumberMask; }
    bool IsDirect() const { return word & kDirect; }
    bool IsChanged() const { return word & kChanged; }
    // Names nothing: what a cross-reference answers when it has no such object.
    bool IsEmpty() const { return word == kDirect && generation == 0; }

    uint32_t Hash() const { return generation ^ (word << 3); }
    bool operator==(const GAObjectID& other) const {
        return GetNumber() == other.GetNumber() && generation == other.generation;
    }
    std::strong_ordering operator<=>(const GAObjectID& other) const {
        if (GetNumber() != other.GetNumber()) return GetNumber() <=> other.GetNumber();
        return generation <=> other.generation;
    }
};

template <>
struct std::hash<GAObjectID> {
    size_t operator()(const GAObjectID& id) const noexcept { return id.Hash(); }
};
