#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

// What the cross-reference sections of a file say about its objects, newest section first: the first statement about an
// object (its number and generation) stays.
//
// A file has one generation of nearly every object, so the entries lie in pages by object number, 16 bytes each; a page
// exists once one of its objects is listed. Further generations of a number go into a map beside them.
class GAXRefTable {
  public:
    enum Flags : uint8_t {
        kInUse = 1,
        kDefined = 2,
        kCompressed = 4,
        kFromStream = 8,
        // These speak of the number, whatever its generation.
        kReusable = 16,     // a section listed the number in a way that counts for reuse,
        kNewestInUse = 32,  // and the newest such section has it in use
    };

    struct Entry {
        // The object's place behind the header; for a compressed object the number of its object stream.
        int64_t offset = 0;
        // As the section gives it; for a compressed object its index in the object stream.
        uint16_t listedGeneration = 65535;
        uint16_t highestGeneration = 0;
        uint16_t reuseGeneration = 0;
        uint8_t flags = 0;

        bool Has(Flags flag) const { return (flags & flag) != 0; }
        uint16_t GetGeneration() const { return Has(kCompressed) ? 0 : listedGeneration; }
    };

    struct Statement {
        uint16_t generation;
        int64_t offset;
        bool inUse;
        bool compressed;
        bool fromStream;
    };

    // Ignores numbers beyond the limit for object numbers.
    void Add(uint32_t number, const Statement& statement);
    // Null when the object isn't listed.
    const Entry* Find(uint32_t number, uint16_t generation) const;
    // The entry that speaks of the number, null when no section lists it.
    const Entry* FindNumber(uint32_t number) const;

    uint32_t GetMaxNumber() const { return maxNumber_; }

    // Calls visit(number, entry) for every listed object, by number; further generations of a number come last.
    template <class Visit>
    void ForEach(Visit visit) {
        VisitAll(*this, visit);
    }
    template <class Visit>
    void ForEach(Visit visit) const {
        VisitAll(*this, visit);
    }

  private:
    static constexpr uint32_t kPageSize = 256;
    using Page = std::array<Entry, kPageSize>;

    template <class Table, class Visit>
    static void VisitAll(Table& table, Visit& visit) {
        for (size_t page = 0; page < table.pages_.size(); ++page) {
            if (!table.pages_[page]) continue;
            for (uint32_t i = 0; i < kPageSize; ++i) {
                std::conditional_t<std::is_const_v<Table>, const Entry, Entry>& entry = (*table.pages_[page])[i];
                if (entry.Has(kDefined)) visit(static_cast<uint32_t>(page * kPageSize + i), entry);
            }
        }
        for (auto& [key, entry] : table.further_) visit(key.first, entry);
    }

    void NoteReuse(Entry& entry, uint16_t generation, bool inUse);

    std::vector<std::unique_ptr<Page>> pages_;
    std::map<std::pair<uint32_t, uint16_t>, Entry> further_;
    uint32_t maxNumber_ = 0;
};
