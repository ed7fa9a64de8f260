#pragma once

#include <cstdint>

#include "colour/management/engines/BCMColorSync.h"
#include "colour/management/engines/BCMLittleCMS.h"
#include "foundation/memory/GBuffer.h"

// The two engines of the process and which of them converts.
class BCMEngineManager {
  public:
    static BCMEngineManager* Get();
    static void Destroy();

    enum Selector : int32_t { kLittleCMS = 2, kColorSync = 3, kAdobeCMM = 4 };
    // Whatever is neither 2 nor 4 selects ColorSync.
    void SelectEngine(int32_t selector);
    BCMBaseEngine& GetEngine() { return *current_; }

    // By the engine that is selected.
    BCMEngineProfileRef OpenProfile(const GBuffer& data) const;
    BCMEngineDLProfileRef OpenDeviceLinkProfile(const GBuffer& data) const;
    BCMEngineLinkRef CreateLink(const BCMEngineProfileRef& source, const BCMEngineProfileRef& destination,
                                int32_t intent, int32_t bits, bool blackPointCompensation) const {
        return current_->CreateLink(source, destination, intent, bits, blackPointCompensation);
    }
    BCMEngineLinkRef CreateLinkFromDeviceLink(const BCMEngineDLProfileRef& link, int32_t intent, int32_t bits,
                                              bool blackPointCompensation) const {
        return current_->CreateLinkFromDeviceLink(link, intent, bits, blackPointCompensation);
    }

  private:
    BCMColorSync colorSync_;
    BCMLittleCMS littleCMS_;
    BCMBaseEngine* current_ = &colorSync_;
};

// Counted start and stop of the engines. They are made when one is first asked for.
bool BCMInitEngines();
void BCMTermEngines();
