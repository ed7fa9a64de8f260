#include "colour/management/engines/BCMLibrary.h"

#include <lcms2_plugin.h>

#include <cstdlib>

#include "foundation/GLimits.h"
#include "foundation/memory/GForeignMemory.h"

namespace {

void* Allocate(cmsContext, cmsUInt32Number size) {
    return size <= kMaxProfileBlock ? GAllocateForLibrary(size) : nullptr;
}

void Free(cmsContext, void* block) {
    std::free(block);
}

void* Reallocate(cmsContext, void* block, cmsUInt32Number size) {
    return size <= kMaxProfileBlock ? std::realloc(block, size) : nullptr;
}

cmsPluginMemHandler memoryHandler = {{cmsPluginMagicNumber, 2000, cmsPluginMemHandlerSig, nullptr},
                                     Allocate,
                                     Free,
                                     Reallocate,
                                     nullptr,
                                     nullptr,
                                     nullptr};

}  // namespace

cmsContext BCMLibrary::GetContext() const {
    static const cmsContext context = [] {
        const cmsContext created = BCMCall().CreateContext(&memoryHandler, nullptr);
        BCMCall().SetLogErrorHandlerTHR(created, OnError);
        return created;
    }();
    return context;
}
