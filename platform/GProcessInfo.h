#pragma once

#include <cstdint>
#include <memory>

#include "foundation/containers/GArray.h"
#include "foundation/text/GString.h"

// What can be known of this process and of others.
class GProcessInfo {
  public:
    virtual ~GProcessInfo() = default;

    virtual int64_t GetPhysicalMemory() = 0;
    virtual int64_t GetMaximumMemory() = 0;
    virtual int64_t GetAvailableMemory() = 0;

    virtual int32_t GetProcessID() = 0;
    virtual bool IsProcessRunning(int32_t pid) = 0;
    // Compares as much of the name as the system keeps.
    virtual void FindProcessesByName(const GString& name, GArray<int32_t>& pids, bool ownUserOnly) = 0;
    virtual void ListProcesses(GArray<GString>& names, bool ownUserOnly) = 0;
    virtual GArray<int32_t> GetChildProcesses(int32_t pid) = 0;

    // Null before the platform has started.
    static GProcessInfo* GetGlobal();
    static void SetGlobal(std::unique_ptr<GProcessInfo> info);
};
