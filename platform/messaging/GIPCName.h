#pragma once

#include <cstdint>

#include "foundation/memory/GBuffer.h"
#include "foundation/text/GString.h"

// A piece of the name of something that processes share: ASCII letters, digits and "_", or nothing. Everything else
// throws 40162.
class GIPCName {
  public:
    GIPCName() = default;
    GIPCName(const char* text) : GIPCName(GBuffer(text)) {}
    explicit GIPCName(const GString& text);
    // In decimal digits; a negative number is no name.
    explicit GIPCName(int32_t number) : GIPCName(GBuffer(number)) {}

    const GBuffer& GetText() const { return text_; }
    bool IsEmpty() const { return text_.IsEmpty(); }
    friend GIPCName operator+(const GIPCName& a, const GIPCName& b) { return GIPCName(a.text_ + b.text_); }

  private:
    explicit GIPCName(const GBuffer& text);

    GBuffer text_;
};

enum GIPCNameKind : int32_t {
    kProcessPrefix = 1,
    kMailboxPrefix = 101,
    kRegistryName = 201,
    kTestRegistryName = 202,
};

// The prefixes from which names are built, by kind; empty for an unknown one. The foundation fills the table when it
// starts and empties it when it stops.
void GIPCNameTable();
void GIPCNameTableTerminate();
const GIPCName& GIPCNamePrefix(int32_t kind);

enum GIPMutexKind : int32_t { kChannelData = 2, kChannelLock = 3 };

// What stands before the name in the system's name of a segment or lock; null for an unknown kind.
const char* GIPMutexKindName(int32_t kind);
GBuffer GIPMutexSystemName(int32_t kind, const GIPCName& name);
