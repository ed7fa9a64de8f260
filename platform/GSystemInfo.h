#pragma once

#include <memory>

#include "foundation/text/GString.h"
#include "platform/files/GPathName.h"

// Facts about the machine, for reports of failures.
class GSystemInfo {
  public:
    virtual ~GSystemInfo() = default;

    // Both append a line for each fact: its name, a tab and the value.
    virtual void AppendHardwareReport(GString& out) const = 0;
    virtual void AppendSoftwareReport(GString& out) const = 0;

    // The file at a relative path in the folder; empty when there is none.
    virtual GPathName FindFileInFolder(const GPathName& folder, const GString& relativePath) const = 0;
    // Empty for a missing file.
    virtual GString GetVersionString(const GPathName& file) const = 0;

    // Null before the platform has started.
    static GSystemInfo* GetGlobal();
    static void SetGlobal(std::unique_ptr<GSystemInfo> info);
};

class PMacXSystemInfo : public GSystemInfo {
  public:
    void AppendHardwareReport(GString& out) const override;
    void AppendSoftwareReport(GString& out) const override;
    GPathName FindFileInFolder(const GPathName& folder, const GString& relativePath) const override;
    // Files carry no version on this platform, which is what the text says.
    GString GetVersionString(const GPathName& file) const override;
};
