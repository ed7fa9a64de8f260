#include "platform/GSystemInfo.h"

#include <string>

#include "foundation/encodings/GUTF8Encoding.h"
#include "platform/GProcessInfo.h"
#include "platform/files/GFileSystem.h"
#include "platform/system/PUNIXSystemInfo.h"

static std::unique_ptr<GSystemInfo> global;

static void AppendLine(GString& out, const char* label, const std::string& value) {
    const std::string line = std::string(label) + "\t" + value + "\n";
    out += GString(line.c_str(), GUTF8Encoding::GetGlobal(), true);
}

void PMacXSystemInfo::AppendHardwareReport(GString& out) const {
    try {
        const PHardware hardware = PReadHardware();
        AppendLine(out, "Mach kernel version: ", hardware.kernel);
        AppendLine(out, "Processors physically available: ", std::to_string(hardware.cores));
        AppendLine(out, "Processors logically available: ", std::to_string(hardware.processors));
        AppendLine(out, "Processor type: ", hardware.processorType);
        AppendLine(out, "Memory available: ", std::to_string(GProcessInfo::GetGlobal()->GetPhysicalMemory()));
        out += "\n";
    } catch (...) {
        out += " Unable to get processor info...\n";
    }
}

void PMacXSystemInfo::AppendSoftwareReport(GString& out) const {
    constexpr const char* kNone = "not available";
    const std::string release = PReadSystemRelease();
    AppendLine(out, "Translation manager attr", kNone);
    AppendLine(out, "SystemVersion", release.empty() ? kNone : release);
    AppendLine(out, "ColorSync", kNone);
}

GPathName PMacXSystemInfo::FindFileInFolder(const GPathName& folder, const GString& relativePath) const {
    const GPathName file = folder.Combine(relativePath);
    return GFileSystem::IsFile(file) ? file : GPathName();
}

GString PMacXSystemInfo::GetVersionString(const GPathName& file) const {
    return GFileSystem::IsFile(file) ? "No version info present" : GString();
}

GSystemInfo* GSystemInfo::GetGlobal() {
    return global.get();
}

void GSystemInfo::SetGlobal(std::unique_ptr<GSystemInfo> info) {
    global = std::move(info);
}
