#pragma once

// Counted start and stop of the codecs and ciphers. Each starts and stops the foundation, whose count rises and falls
// with it; a false answer means that the foundation did not start.
bool GMD5ModuleInit();
void GMD5ModuleTerm();
bool GFlateModuleInit();
void GFlateModuleTerm();
bool GAESModuleInit();
void GAESModuleTerm();
// Also serves the TIFF predictor filters.
bool GCCITTModuleInit();
void GCCITTModuleTerm();
bool GJBIG2ModuleInit();
void GJBIG2ModuleTerm();
bool GRC4ModuleInit();
void GRC4ModuleTerm();
bool GJPXModuleInit();
void GJPXModuleTerm();
bool GDCTModuleInit();
void GDCTModuleTerm();
