#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GHashMap.h"
#include "foundation/memory/GBuffer.h"

class GPathName;

// The switches of diagnostic tracing. A settings file in the trace folder changes them. Every user of the machine may
// write to that folder, so only a plain file of this user or of root counts, and one that can't be read changes
// nothing.
class GTraceSettings {
  public:
    GTraceSettings();

    void Load(const GPathName& path);

    // Null outside the foundation's life.
    static GTraceSettings* GetGlobal();
    static void SetGlobal(std::unique_ptr<GTraceSettings> settings);

    bool log = false;
    bool logAssert = false;
    bool logDetail = false;
    bool assertOnLog = false;
    bool assertOnAssert = false;
    bool assertOnDetail = false;
    bool alwaysUseNewFile = false;
    bool logLocation = true;
    bool logTime = true;
    GBuffer indent = " ";
    GBuffer prefix = " *** ";

    // A set of these bits for each category that the file names.
    enum Level : uint8_t { kLog = 1, kAssert = 2 };
    GHashMap<GBuffer, uint8_t> categories;
};
