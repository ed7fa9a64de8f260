#pragma once

#include <utility>

#include "pdf/objects/values/GADict.h"

class GOColorSpaceResource;

// The entry "Group" in the dictionary of a page or form. Setting an attribute makes it a transparency group. Permission
// is the owner's matter.
class GOGroupEntry {
  public:
    static constexpr char kKnockout[] = "K", kIsolated[] = "I";

    explicit GOGroupEntry(GADict owner) : owner_(std::move(owner)) {}

    bool IsTransparency() const;
    // It is a transparency group afterwards.
    GADict GetOrCreate() const;
    void Remove() const;
    // Lent by the object factory. Null without one, and for one that isn't uniform.
    GOColorSpaceResource* FindColorSpace() const;
    // Null removes it.
    void SetColorSpace(const GOColorSpaceResource* space) const;
    bool GetFlag(const char* key) const;
    void SetFlag(const char* key, bool on) const;

  private:
    // The null object without a group.
    GAObject Get(const char* key) const;

    const GADict owner_;
};
