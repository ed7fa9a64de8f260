#pragma once

#include "platform/GProcessInfo.h"

// Reads the kernel's list of processes. A list that can't be read is empty.
class PMacXProcessInfo : public GProcessInfo {
  public:
    int64_t GetPhysicalMemory() override;
    int64_t GetMaximumMemory() override { return INT32_MAX; }
    int64_t GetAvailableMemory() override { return GetMaximumMemory(); }
    int32_t GetProcessID() override;
    bool IsProcessRunning(int32_t pid) override { return IsRunning(pid); }
    void FindProcessesByName(const GString& name, GArray<int32_t>& pids, bool ownUserOnly) override;
    void ListProcesses(GArray<GString>& names, bool ownUserOnly) override;
    GArray<int32_t> GetChildProcesses(int32_t pid) override;

    // A process that has ended but wasn't yet collected by its parent runs no more.
    static bool IsRunning(int32_t pid);
    static void RaiseOpenFileLimit();
    // A parent may have closed them. The next files would get their numbers, and with them all that is printed.
    static void OpenStandardStreams();
};
