#pragma once

#include <cstdint>
#include <memory>

#include "foundation/memory/GNonCopyable.h"

class GString;

// What the user has agreed to. Every other number counts as no consent.
enum GsaPrivacyType : int32_t { kPrivacyUndecided = 0, kPrivacyAnonymous = 1, kPrivacyEverything = 2 };

// Reports the events of one product while it is started.
class GsaTracker : GNonCopyable {
  public:
    virtual ~GsaTracker() = default;

    // Does nothing without the user's consent.
    virtual void Start() = 0;
    // May take 10 seconds, in which the last events are sent.
    virtual void Stop() = 0;
    // Takes effect at once, but neither starts nor stops the tracker.
    virtual void SetPrivacyMode(int32_t privacyType) = 0;
    virtual void SetCustomProperty(int32_t index, const GString& value) = 0;
    virtual bool IsStarted() const = 0;
    virtual void TrackEvent(const GString& category, const GString& name) = 0;
};

// The process has one current tracker or none. The previous one is gone, and stopped, before the next is current.
void SetTracker(std::unique_ptr<GsaTracker> tracker);
GsaTracker* GetTracker();
