#include "platform/messaging/GIPCName.h"

#include <algorithm>

#include "foundation/containers/GHashMap.h"
#include "foundation/encodings/GASCIIEncoding.h"
#include "foundation/messages/GException.h"
#include "platform/GPlatformErrors.h"

static bool IsNameCharacter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_';
}

GIPCName::GIPCName(const GBuffer& text) : text_(text) {
    const std::string_view characters = text.GetView();
    if (!std::all_of(characters.begin(), characters.end(), IsNameCharacter))
        throw GSimpleException(kErrorSharedMemoryName);
}

// What isn't ASCII becomes "@", which no name has.
GIPCName::GIPCName(const GString& text) : GIPCName(text.EncodeToBuffer(GASCIIEncoding::GetGlobal())) {}

static GHashMap<int32_t, GIPCName>& GetTable() {
    static GHashMap<int32_t, GIPCName>* const table = new GHashMap<int32_t, GIPCName>(7);
    return *table;
}

void GIPCNameTable() {
    constexpr int32_t kGlobalPrefix = 2;
    GHashMap<int32_t, GIPCName>& table = GetTable();
    table.Put(kProcessPrefix, "P");
    table.Put(kGlobalPrefix, "G");
    table.Put(3, "M");
    table.Put(kMailboxPrefix, "MQ");
    table.Put(102, "PS");
    table.Put(kRegistryName, GIPCNamePrefix(kGlobalPrefix) + "IPC");
    table.Put(kTestRegistryName, GIPCNamePrefix(kGlobalPrefix) + "IPCTest");
}

void GIPCNameTableTerminate() {
    GetTable().Clear();
}

const GIPCName& GIPCNamePrefix(int32_t kind) {
    static const GIPCName* const none = new GIPCName;
    const GIPCName* prefix = GetTable().Find(kind);
    return prefix ? *prefix : *none;
}

const char* GIPMutexKindName(int32_t kind) {
    static constexpr const char* kNames[] = {"TesDef", "TesMtx", "TesShD", "TesShL"};
    return kind >= 0 && kind < 4 ? kNames[kind] : nullptr;
}

GBuffer GIPMutexSystemName(int32_t kind, const GIPCName& name) {
    const char* kindName = GIPMutexKindName(kind);
    return (kindName ? GBuffer(kindName) : GBuffer()) + name.GetText();
}
