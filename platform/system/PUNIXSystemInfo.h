#pragma once

#include <cstdint>
#include <string>

// What can't be found out stays empty or 0.
struct PHardware {
    std::string kernel;
    std::string processorType;
    int32_t cores = 0;
    int32_t processors = 0;
};

PHardware PReadHardware();
std::string PReadSystemRelease();
