#pragma once

#include <cstdint>

// Creates what the platform provides for the whole process: process and system information, line ends, the limit of
// open files. Counted; the foundation does it first and last.
bool GPlatformInitialize();
void GPlatformTerminate();

enum GPlatformID : int32_t { kPlatformMac = 0, kPlatformLinux = 1, kPlatformWindows = 2 };
int32_t GGetPlatformID();

// Text files end their lines with a single CR.
constexpr bool GLineEndHasCR() {
    return true;
}
constexpr bool GLineEndHasLF() {
    return false;
}
bool GIsBigEndian();

// Whether the user's first language is known and isn't Japanese.
bool GIsFirstLanguageNotJapanese();

void GSleepMilliseconds(int32_t n);
