#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "foundation/text/GNameKey.h"
#include "pdf/file/saving/GASaveGathering.h"

// Tells which objects may give way to an equal one. Pages and annotations may not, for readers tell them apart by their
// identity.
class GANativeOptiMergeStrategy {
  public:
    // With the exclusions for pages, annotations and layers. The object layer must be started.
    GANativeOptiMergeStrategy();
    virtual ~GANativeOptiMergeStrategy() = default;

    // The one that saves ask, until the layer stops. Null brings the standard one back.
    static GANativeOptiMergeStrategy& GetDefault();
    static void SetDefault(std::unique_ptr<GANativeOptiMergeStrategy> strategy);

    // Dictionaries with an equivalent value under the key stay.
    virtual void AddExclusion(GNameKey key, const GAObject& value);
    virtual bool CanMerge(const GAObject& object) const;

  private:
    std::vector<std::pair<GNameKey, GAObject>> exclusions_;
};

// Lets one of several equal objects stand for all in the output. The document isn't touched. An object without a
// hash stays apart, and so does all that leads to it.
void GAMergeEquivalentObjects(GANativeObjectFactory& factory, GASaveTable& table, GAObjectHashes& hashes);
