#include "colour/management/engines/BCMFunctions.h"

#include <dlfcn.h>

#include <stdexcept>

#include "platform/files/GSpecialFolder.h"

namespace {

constexpr char kFile[] = "liblcms2.so.2";

void* OpenLibrary() {
    void* library = dlopen(GSpecialFolder(kFolderResources).Combine(kFile).GetSystemPath(), RTLD_LAZY);
    if (!library) library = dlopen(kFile, RTLD_LAZY);
    if (!library) throw std::runtime_error(dlerror());
    return library;
}

}  // namespace

BCMFunctions::BCMFunctions() : library_(OpenLibrary()) {}

BCMFunctions::Symbol BCMFunctions::Find(const char* name) const {
    void* const address = dlsym(library_, name);
    if (!address) throw std::runtime_error(dlerror());
    return {address};
}

const BCMFunctions& BCMCall() {
    static const BCMFunctions functions;
    return functions;
}
