#include "foundation/GFoundation.h"

#include <cstdint>
#include <exception>

#include "foundation/GMutex.h"
#include "foundation/GPreferences.h"
#include "foundation/geometry/GUnitOfMeasure.h"
#include "foundation/memory/GAllocator.h"
#include "foundation/memory/GAllocatorIdler.h"
#include "foundation/messages/GStringTables.h"
#include "foundation/messages/GUserMessageHandler.h"
#include "foundation/signals/GIdleTimeManager.h"
#include "foundation/signals/GProgress.h"
#include "foundation/signals/GSignal.h"
#include "foundation/text/GDateTime.h"
#include "foundation/text/GString.h"
#include "platform/GPlatform.h"
#include "platform/GTraceSettings.h"
#include "platform/files/GFileType.h"
#include "platform/files/GSpecialFolder.h"
#include "platform/messaging/GIPCManager.h"
#include "platform/messaging/GIPCName.h"

// A thumbnail takes milliseconds, so a start does next to nothing: encodings, message texts, file types and folders
// make themselves when they are first asked for, and registering a table only notes where it lies.
static int32_t starts = 0;

static GMutex& GetMutex() {
    static GMutex* const mutex = new GMutex;
    return *mutex;
}

static void StartAll() {
    GPlatformInitialize();
    GSignalBase::CreateDelayedQueue();
    GAllocatorIdler::SetGlobal(std::make_unique<GAllocatorIdler>());
    GProgressCenter::SetGlobal(std::make_unique<GDefaultProgressCenter>());
    GTraceSettings::SetGlobal(std::make_unique<GTraceSettings>());
    GDateTime::RegisterStrings();
    GUnitOfMeasure::RegisterStrings();
    GRegisterFoundationStrings();
    GFileTypeRegistry();
    GIdleTimeManager::CreateGlobal();
    GIPCNameTable();
    CreateIPCManager();
    GUserMessageHandler::CreateGlobal();
}

// Also takes down what a failed start has built: each step accepts that its object was never made.
static void StopAll() {
    std::exception_ptr failure;
    GUserMessageHandler::DeleteGlobal();
    ReleaseIPCManager();
    GIPCNameTableTerminate();
    try {
        GPreferences::Terminate();
    } catch (...) {
        failure = std::current_exception();
    }
    GIdleTimeManager::DeleteGlobal();
    GFileType::ClearRegistry();
    GClearSpecialFolders();
    GAllocatorIdler::SetGlobal(nullptr);
    GSignalBase::DestroyRegistry();
    GStringTablesTerminate();
    GTraceSettings::SetGlobal(nullptr);
    GProgressCenter::SetGlobal(nullptr);
    GPlatformTerminate();
    if (failure) std::rethrow_exception(failure);
}

bool GFoundationInit() {
    GMutexLock lock(GetMutex());
    if (starts == 0) {
        try {
            StartAll();
        } catch (...) {
            StopAll();
            throw;
        }
    }
    ++starts;
    return true;
}

void GFoundationTerminate() {
    GMutexLock lock(GetMutex());
    if (starts > 0 && --starts == 0) StopAll();
    GAllocator::GetGlobal().Purge(-1);
}

void GGetLineEndString(GString& out) {
    out = "\r";
}
