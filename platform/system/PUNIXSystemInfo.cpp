#include "platform/system/PUNIXSystemInfo.h"

#include <sys/utsname.h>
#include <unistd.h>

#include <cstdlib>
#include <fstream>

PHardware PReadHardware() {
    PHardware hardware;
    utsname names;
    if (uname(&names) == 0) hardware.kernel = std::string(names.sysname) + " " + names.release + " " + names.version;
    hardware.processors = static_cast<int32_t>(sysconf(_SC_NPROCESSORS_ONLN));

    std::ifstream file("/proc/cpuinfo");
    for (std::string line; std::getline(file, line) && !line.empty();) {
        const size_t colon = line.find(": ");
        if (colon == line.npos) continue;
        const std::string value = line.substr(colon + 2);
        if (line.starts_with("model name")) hardware.processorType = value;
        if (line.starts_with("cpu cores")) hardware.cores = atoi(value.c_str());
    }
    return hardware;
}

std::string PReadSystemRelease() {
    utsname names;
    return uname(&names) == 0 ? names.release : "";
}
