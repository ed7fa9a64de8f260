#pragma once

#include <cstdint>

class GString;

// Creates what the platform provides for the whole process: process and system information, line ends, the limit of
// open files. Counted; the foundation does it first and last.
bool GPlatformInitialize();
void GPlatformTerminate();
bool GSetPlatformConstants();
void GClearPlatformConstants();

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

// Runs the procedure where the platform wants it and returns when it has finished.
void GRunOnMainThread(void (*procedure)(void*), void* parameter);

void GSleepMilliseconds(int32_t n);
