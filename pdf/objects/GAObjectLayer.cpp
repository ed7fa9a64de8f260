#include "pdf/objects/GAObjectLayer.h"

#include <algorithm>
#include <iterator>
#include <memory>

#include "filters/GFilterModules.h"
#include "foundation/GFoundation.h"
#include "pdf/file/GADocNativeFactory.h"
#include "pdf/file/saving/GAMergeEquivalent.h"
#include "pdf/objects/GAException.h"
#include "pdf/objects/document/GADoc.h"
#include "pdf/objects/document/GAObjectCacheRegistry.h"

namespace {

struct Module {
    bool (*start)();
    void (*stop)();
};

constexpr Module kModules[] = {
    {GFoundationInit, GFoundationTerminate}, {GMD5ModuleInit, GMD5ModuleTerm},     {GAESModuleInit, GAESModuleTerm},
    {GRC4ModuleInit, GRC4ModuleTerm},        {GJPXModuleInit, GJPXModuleTerm},     {GDCTModuleInit, GDCTModuleTerm},
    {GFlateModuleInit, GFlateModuleTerm},    {GCCITTModuleInit, GCCITTModuleTerm}, {GJBIG2ModuleInit, GJBIG2ModuleTerm},
};

int32_t startCount = 0;

void StopModules(size_t count) {
    while (count-- > 0) kModules[count].stop();
}

void GAStartObjectModule() {
    GADocFactory::Set(std::make_unique<GADocNativeFactory>());
    GAObjectCacheRegistry::Create();
    GADoc::AcquireDefault();
}

}  // namespace

bool GAInitialize() {
    if (startCount > 0) {
        ++startCount;
        return true;
    }
    for (size_t i = 0; i < std::size(kModules); ++i) {
        if (!kModules[i].start()) {
            StopModules(i);
            return false;
        }
    }
    GAExceptionHandler::RegisterMessages();
    GAStartObjectModule();
    startCount = 1;
    return true;
}

void GATerminate() {
    if (startCount == 0 || --startCount > 0) return;
    GANativeOptiMergeStrategy::SetDefault(nullptr);
    GADoc::ReleaseDefault();
    GAObjectCacheRegistry::Destroy();
    GADocFactory::Set(nullptr);
    StopModules(std::size(kModules));
}

int64_t GAImageDataSize(const int32_t size[2], int32_t components, int32_t bitsPerComponent) {
    int64_t rowBits;
    int64_t bytes;
    if (__builtin_mul_overflow(int64_t{components} * bitsPerComponent, int64_t{size[0]}, &rowBits) ||
        rowBits > INT64_MAX - 7 || __builtin_mul_overflow((rowBits + 7) / 8, int64_t{size[1]}, &bytes)) {
        return INT64_MAX;
    }
    return std::max<int64_t>(bytes, 1);
}
