#include "filters/GFilterModules.h"

#include "foundation/GFoundation.h"

bool GMD5ModuleInit() {
    return GFoundationInit();
}
void GMD5ModuleTerm() {
    GFoundationTerminate();
}
bool GFlateModuleInit() {
    return GFoundationInit();
}
void GFlateModuleTerm() {
    GFoundationTerminate();
}
bool GAESModuleInit() {
    return GFoundationInit();
}
void GAESModuleTerm() {
    GFoundationTerminate();
}
bool GCCITTModuleInit() {
    return GFoundationInit();
}
void GCCITTModuleTerm() {
    GFoundationTerminate();
}
bool GJBIG2ModuleInit() {
    return GFoundationInit();
}
void GJBIG2ModuleTerm() {
    GFoundationTerminate();
}
bool GRC4ModuleInit() {
    return GFoundationInit();
}
void GRC4ModuleTerm() {
    GFoundationTerminate();
}
bool GJPXModuleInit() {
    return GFoundationInit();
}
void GJPXModuleTerm() {
    GFoundationTerminate();
}
bool GDCTModuleInit() {
    return GFoundationInit();
}
void GDCTModuleTerm() {
    GFoundationTerminate();
}
