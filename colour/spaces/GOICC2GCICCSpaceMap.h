#pragma once

#include <memory>
#include <unordered_map>

#include "colour/management/GCICCBased.h"
#include "pdf/objects/values/GAObject.h"

class GOICCSpace;

// Profile streams and their spaces in the conversion layer. A stream that many colour spaces use is read once, and
// entries go with their document.
class GOICC2GCICCSpaceMap {
  public:
    // Made on first use; destroyed when the object model stops.
    static GOICC2GCICCSpaceMap& GetInstance();
    static void Destroy();
    ~GOICC2GCICCSpaceMap();

    // Lent; null for a profile that can't be used, or whose colours have another number of components than the space.
    const GCICCBased* GetGCSpace(const GOICCSpace& space);
    // The profile of that space; empty when there is none.
    GSharedObject<GCICCProfile> GetGCSpaceRef(const GOICCSpace& space);

  private:
    class Listener;

    GOICC2GCICCSpaceMap();

    std::unordered_map<GAObject, std::unique_ptr<GCICCBased>, GAObjectIdentityHash> spaces_;
    std::unique_ptr<Listener> listener_;
};
