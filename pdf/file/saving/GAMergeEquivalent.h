#pragma once

#include <utility>
#include <vector>

#include "foundation/text/GNameKey.h"
#include "pdf/file/saving/GASaveGathering.h"

// Tells which objects may give way to an equal one. Pages and annotations may not, for readers tell them apart by their
// identity.
class GANativeOptiMergeStrategy {
  public:
    static const GANativeOptiMergeStrategy& GetDefault();

    // Dictionaries with that name under the key stay.
    void AddExclusion(GNameKey key, GNameKey name) { exclusions_.emplace_back(key, name); }
    bool CanMerge(const GAObject& object) const;

  private:
    std::vector<std::pair<GNameKey, GNameKey>> exclusions_;
};

// Lets one of several equal objects stand for all in the output. The document isn't touched.
void GAMergeEquivalentObjects(GANativeObjectFactory& factory, GASaveTable& table, GAObjectHashes& hashes);
