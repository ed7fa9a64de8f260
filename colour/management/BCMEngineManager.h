#pragma once

#include <cstdint>

#include "colour/management/BCMBaseEngine.h"

// The two engines of the process and which of them converts.
class BCMEngineManager {
  public:
    static BCMEngineManager* Get();
    static void Destroy();

    enum Selector : int32_t { kLittleCMS = 2, kColorSync = 3, kAdobeCMM = 4 };
    // Whatever is neither 2 nor 4 selects ColorSync.
    void SelectEngine(int32_t selector);
    BCMBaseEngine& GetEngine() { return *current_; }

  private:
    BCMBaseEngine colorSync_{BCMEngineId::ColorSync};
    BCMBaseEngine littleCMS_{BCMEngineId::LittleCMS};
    BCMBaseEngine* current_ = &colorSync_;
};
