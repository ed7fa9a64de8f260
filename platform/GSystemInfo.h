#pragma once

#include <memory>

#include "foundation/text/GString.h"
#include "platform/files/GPathName.h"

// Facts about the machine, for reports of failures.
class GSystemInfo {
  public:
    // Both append a line for each fact: its name, a tab and the value.
    void AppendHardwareReport(GString& out) const;
    void AppendSoftwareReport(GString& out) const;

    // The file at a relative path in the folder; empty when there is none.
    GPathName FindFileInFolder(const GPathName& folder, const GString& relativePath) const;
    // Files carry no version on this platform, which is what the text says; empty for a missing file.
    GString GetVersionString(const GPathName& file) const;

    // Null before the platform has started.
    static GSystemInfo* GetGlobal();
    static void SetGlobal(std::unique_ptr<GSystemInfo> info);
};
