#include "platform/GPlatform.h"

#include <bit>
#include <cctype>
#include <chrono>
#include <cstdlib>
#include <string_view>
#include <thread>

#include "foundation/encodings/GPlatformEncoding.h"
#include "foundation/memory/GBuffer.h"
#include "platform/GSystemInfo.h"
#include "platform/system/PMacXProcessInfo.h"

static int32_t starts = 0;

bool GPlatformInitialize() {
    if (starts++ > 0) return true;
    PMacXProcessInfo::OpenStandardStreams();
    GProcessInfo::SetGlobal(std::make_unique<PMacXProcessInfo>());
    GSystemInfo::SetGlobal(std::make_unique<PMacXSystemInfo>());
    GSetLineEndMode(GLineEndHasCR(), GLineEndHasLF());
    PMacXProcessInfo::RaiseOpenFileLimit();
    return true;
}

void GPlatformTerminate() {
    if (starts == 0 || --starts > 0) return;
    GSystemInfo::SetGlobal(nullptr);
    GProcessInfo::SetGlobal(nullptr);
    GPlatformEncodingFactory::SetGlobal(nullptr);
}

int32_t GGetPlatformID() {
    return kPlatformLinux;
}

bool GIsBigEndian() {
    return std::endian::native == std::endian::big;
}

bool GIsFirstLanguageNotJapanese() {
    for (const char* variable : {"LANGUAGE", "LC_ALL", "LC_MESSAGES", "LANG"}) {
        const char* value = std::getenv(variable);
        if (!value || !*value) continue;
        const std::string_view text(value);
        const std::string_view language = text.substr(0, text.find_first_of("_.@:"));
        return language.size() >= 2 && !(std::tolower(language[0]) == 'j' && std::tolower(language[1]) == 'a');
    }
    return false;
}

void GSleepMilliseconds(int32_t n) {
    std::this_thread::sleep_for(std::chrono::milliseconds(n));
}
