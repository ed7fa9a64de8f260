#pragma once

#include <memory>

#include "foundation/text/GString.h"

// Somebody who keeps settings.
class GPreferenceProvider {
  public:
    virtual ~GPreferenceProvider() = default;
    virtual bool HasValue(const GBuffer& section, const GBuffer& key) = 0;
    virtual GString GetValue(const GBuffer& section, const GBuffer& key) = 0;
    virtual void Save() = 0;
};

// The settings of the process: the first provider that has a value gives it. The section "PrefSharing" names the
// sections whose values come from the one shared provider instead.
class GPreferences {
  public:
    static void AddProvider(std::unique_ptr<GPreferenceProvider> provider);
    static void SetSharedProvider(std::unique_ptr<GPreferenceProvider> provider);
    // Saves and deletes the providers. When one can't save, all go nevertheless and its exception is thrown on.
    static void Terminate();

    static bool HasValue(const GBuffer& section, const GBuffer& key);
    // Empty when nobody has a value.
    static GString GetValue(const GBuffer& section, const GBuffer& key);
    static bool IsShared(const GBuffer& section);
};
