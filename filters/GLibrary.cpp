#include "filters/GLibrary.h"

#include <iterator>

#include "filters/GFilterModules.h"
#include "foundation/GFoundation.h"
#include "platform/system/PMacX.h"

namespace {

struct Module {
    bool (*start)();
    void (*stop)();
};

constexpr Module kModules[] = {
    {GFoundationInit, GFoundationTerminate}, {GMD5ModuleInit, GMD5ModuleTerm},     {GFlateModuleInit, GFlateModuleTerm},
    {GAESModuleInit, GAESModuleTerm},        {GCCITTModuleInit, GCCITTModuleTerm}, {GJBIG2ModuleInit, GJBIG2ModuleTerm},
    {GRC4ModuleInit, GRC4ModuleTerm},        {GJPXModuleInit, GJPXModuleTerm},     {GDCTModuleInit, GDCTModuleTerm},
    {PMacXInitialize, PMacXTerminate},
};

void StopBefore(const Module* module) {
    while (module != kModules) (--module)->stop();
}

}  // namespace

bool GLibraryInitialize() {
    for (const Module& module : kModules) {
        bool isStarted = false;
        try {
            isStarted = module.start();
        } catch (...) {
            StopBefore(&module);
            throw;
        }
        if (!isStarted) {
            StopBefore(&module);
            return false;
        }
    }
    return true;
}

void GLibraryTerminate() {
    StopBefore(std::end(kModules));
}
