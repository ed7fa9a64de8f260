#pragma once

#include <lcms2.h>

// The functions of LittleCMS that the engines call, without "cms" before their names.
//
// Debian has this library in shared form only. The system's loader would look for it among the host's own libraries,
// and beside the program only where there is /proc. So nothing is linked, and the first call opens the library in
// Resources, or the system's where there is none, as while developing.
class BCMFunctions {
    // Becomes a function of any type.
    struct Symbol {
        void* address;
        template <class Function>
        operator Function*() const {
            return reinterpret_cast<Function*>(address);
        }
    };
    Symbol Find(const char* name) const;

    void* const library_;

  public:
    BCMFunctions();

    decltype(&cmsCloseProfile) CloseProfile = Find("cmsCloseProfile");
    decltype(&cmsCreateContext) CreateContext = Find("cmsCreateContext");
    decltype(&cmsCreateLab4ProfileTHR) CreateLab4ProfileTHR = Find("cmsCreateLab4ProfileTHR");
    decltype(&cmsCreateMultiprofileTransformTHR) CreateMultiprofileTransformTHR =
        Find("cmsCreateMultiprofileTransformTHR");
    decltype(&cmsCreateTransformTHR) CreateTransformTHR = Find("cmsCreateTransformTHR");
    decltype(&cmsDeleteTransform) DeleteTransform = Find("cmsDeleteTransform");
    decltype(&cmsDoTransform) DoTransform = Find("cmsDoTransform");
    decltype(&cmsFormatterForColorspaceOfProfile) FormatterForColorspaceOfProfile =
        Find("cmsFormatterForColorspaceOfProfile");
    decltype(&cmsGetColorSpace) GetColorSpace = Find("cmsGetColorSpace");
    decltype(&cmsGetDeviceClass) GetDeviceClass = Find("cmsGetDeviceClass");
    decltype(&cmsGetEncodedICCversion) GetEncodedICCversion = Find("cmsGetEncodedICCversion");
    decltype(&cmsGetHeaderRenderingIntent) GetHeaderRenderingIntent = Find("cmsGetHeaderRenderingIntent");
    decltype(&cmsGetPCS) GetPCS = Find("cmsGetPCS");
    decltype(&cmsGetPostScriptCRD) GetPostScriptCRD = Find("cmsGetPostScriptCRD");
    decltype(&cmsGetPostScriptCSA) GetPostScriptCSA = Find("cmsGetPostScriptCSA");
    decltype(&cmsIsTag) IsTag = Find("cmsIsTag");
    decltype(&cmsNamedColorInfo) NamedColorInfo = Find("cmsNamedColorInfo");
    decltype(&cmsOpenProfileFromMemTHR) OpenProfileFromMemTHR = Find("cmsOpenProfileFromMemTHR");
    decltype(&cmsReadTag) ReadTag = Find("cmsReadTag");
    decltype(&cmsSetLogErrorHandlerTHR) SetLogErrorHandlerTHR = Find("cmsSetLogErrorHandlerTHR");
};

// Throws std::runtime_error when the library isn't there, for which no document is to blame.
const BCMFunctions& BCMCall();
