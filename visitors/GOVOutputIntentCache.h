#pragma once

#include <memory>
#include <utility>
#include <vector>

#include "colour/management/GCICCProfile.h"
#include "pdf/objects/document/GADoc.h"

// The press or screen that documents were made for, found once for each.
class GOVOutputIntentCache {
  public:
    // Made on first use; destroyed when the object model stops.
    static GOVOutputIntentCache& GetInstance();
    static void Destroy();
    ~GOVOutputIntentCache();

    // The profile of the first output intent that has a usable one; empty when none does.
    GSharedObject<GCICCProfile> GetOutputIntentProfile(const GADoc& doc);

  private:
    class Listener;

    GOVOutputIntentCache();

    std::vector<std::pair<GADoc, GSharedObject<GCICCProfile>>> profiles_;
    std::unique_ptr<Listener> listener_;
};
