#include "model/document/GOModel.h"

#include "EncryptionLayer/GCrypt.h"
#include "colour/spaces/GOICC2GCICCSpaceMap.h"
#include "fonts/access/GFModule.h"
#include "model/content/parsing/GOSimpleContentLexer.h"
#include "model/content/processing/GOProcessingContext.h"
#include "model/content/state/GOGraphicsState.h"
#include "model/content/text/GOTextImp.h"
#include "model/document/GODocument.h"
#include "model/document/GOObjectFactory.h"
#include "model/document/GOObjectImpFactory.h"
#include "model/resources/fonts/GOFontManager.h"
#include "pdf/objects/GAObjectLayer.h"
#include "visitors/GOVOutputIntentCache.h"

static int32_t starts = 0;
static void (*stopXMP)() = nullptr;

void GOSetXMPStop(void (*stop)()) {
    stopXMP = stop;
}

// In reverse order of the start; what wasn't started is no matter.
static void StopAll() {
    GOTextImp::SetDefault(nullptr);
    GODocument::SetDefault(nullptr);
    GOGraphicsState::DestroyDefault();
    GOObjectFactory::Set(nullptr);
    GOObjectImpFactory::Set(nullptr);
    if (stopXMP) stopXMP();
    GOICC2GCICCSpaceMap::Destroy();
    GOVOutputIntentCache::Destroy();
    GOProcessingContext::Terminate();
    GOFontManager::Terminate();
    GFTerminate();
    GATerminate();
    GCryptTerminate();
}

bool GOInitialize() {
    if (starts > 0) {
        ++starts;
        return true;
    }
    if (!GAInitialize()) return false;
    if (!GFInitialize()) {
        GATerminate();
        return false;
    }
    try {
        GCryptInitialize();
        GOFontManager::Initialize();
        GOProcessingContext::Initialize();
        GOContentLexerRegisterMessages();
        GORegisterMessages();
        GOObjectFactory::Set(std::make_unique<GOObjectFactory>());
        GODocument::SetDefault(std::make_unique<GODocument>(GADoc::GetDefault(), true));
        GOTextImp::SetDefault(std::make_unique<GOSimpleTextImp>());
        GOGraphicsState::CreateDefault();
    } catch (...) {
        StopAll();
        throw;
    }
    ++starts;
    return true;
}

void GOTerminate() {
    if (starts > 0 && --starts == 0) StopAll();
}
