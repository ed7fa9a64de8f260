#pragma once

#include <memory>

#include "colour/management/BCMEngine.h"

// The two engines of the process and which of them converts.
class BCMEngineManager {
  public:
    static BCMEngineManager* Get();
    static void Destroy();

    enum Selector : int32_t { kLittleCMS = 2, kColorSync = 3, kAdobeCMM = 4 };
    // Whatever is neither 2 nor 4 selects ColorSync.
    void SelectEngine(int32_t selector);
    BCMBaseEngine& GetEngine() const { return *current_; }

  private:
    BCMEngineManager();

    std::unique_ptr<BCMBaseEngine> colorSync_, littleCMS_;
    BCMBaseEngine* current_;
};
