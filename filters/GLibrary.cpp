#include "filters/GLibrary.h"

#include <iterator>

#include "filters/GFilterModules.h"
#include "foundation/GFoundation.h"
#include "foundation/GModule.h"
#include "platform/system/PMacX.h"

static constexpr GModule kModules[] = {
    {GFoundationInit, GFoundationTerminate}, {GMD5ModuleInit, GMD5ModuleTerm},     {GFlateModuleInit, GFlateModuleTerm},
    {GAESModuleInit, GAESModuleTerm},        {GCCITTModuleInit, GCCITTModuleTerm}, {GJBIG2ModuleInit, GJBIG2ModuleTerm},
    {GRC4ModuleInit, GRC4ModuleTerm},        {GJPXModuleInit, GJPXModuleTerm},     {GDCTModuleInit, GDCTModuleTerm},
    {PMacXInitialize, PMacXTerminate},
};

bool GLibraryInitialize() {
    return GStartModules(kModules, std::size(kModules));
}

void GLibraryTerminate() {
    GStopModules(kModules, std::size(kModules));
}
