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

void GSystemInfo::AppendHardwareReport(GString& out) const {
    const PHardware hardware = PReadHardware();
    AppendLine(out, "Mach kernel version: ", hardware.kernel);
    AppendLine(out, "Processors physically available: ", std::to_string(hardware.cores));
    AppendLine(out, "Processors logically available: ", std::to_string(hardware.processors));
    AppendLine(out, "Processor type: ", hardware.processorType);
    AppendLine(out, "Memory available: ", std::to_string(GProcessInfo::GetGlobal()->GetPhysicalMemory()));
    out += "\n";
}

void GSystemInfo::AppendSoftwareReport(GString& out) const {
    for (const char* label : {"Translation manager attr", "SystemVersion", "ColorSync"})
        AppendLine(out, label, "not available");
}

GPathName GSystemInfo::FindFileInFolder(const GPathName& folder, const GString& relativePath) const {
    const GPathName file = folder.Combine(relativePath);
    return GFileSystem::IsFile(file) ? file : GPathName();
}

GString GSystemInfo::GetVersionString(const GPathName& file) const {
    return GFileSystem::IsFile(file) ? "No version info present" : GString();
}

GSystemInfo* GSystemInfo::GetGlobal() {
    return global.get();
}

void GSystemInfo::SetGlobal(std::unique_ptr<GSystemInfo> info) {
    global = std::move(info);
}
