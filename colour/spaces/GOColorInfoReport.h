#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "foundation/memory/GRefCount.h"
#include "pdf/objects/walks/GAHashingStrategy.h"

class GOColor;
class GOColorSpaceResource;
class GOColorValue;

// The colour spaces that were met, each once, and when asked for, the different values in each.
//
// Spaces are the same when their PDF objects say the same to the last digit: spaces that only nearly agree may still be
// told apart in print.
class GOColorInfoReport {
  public:
    enum Mode : int32_t { kSpaces = 0, kSpacesAndValues = 1 };
    struct Entry {
        GSharedObject<GOColorSpaceResource> space;
        // Sorted by kind and components.
        std::vector<std::unique_ptr<GOColorValue>> values;
    };

    explicit GOColorInfoReport(int32_t mode);
    ~GOColorInfoReport();
    GOColorInfoReport(const GOColorInfoReport&) = delete;
    GOColorInfoReport& operator=(const GOColorInfoReport&) = delete;

    void AddSpace(GOColorSpaceResource& space) { GetEntry(space); }
    // The colour must have a space.
    void AddColor(const GOColor& color);

    // In the order in which they were met.
    const std::vector<Entry>& GetSpaces() const { return entries_; }
    // The same one by one, also while more are added. The space is lent; false after the last.
    using Iterator = size_t;
    Iterator BeginSpaces() const { return 0; }
    bool NextSpace(Iterator& iterator, GOColorSpaceResource*& space) const;

  private:
    Entry& GetEntry(GOColorSpaceResource& space);

    const bool keepsValues_;
    GACachingHashingStrategy hashing_;
    std::vector<Entry> entries_;
    std::unordered_multimap<int32_t, size_t> byHash_;
};
