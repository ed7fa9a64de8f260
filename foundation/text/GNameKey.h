#pragma once

#include <cstdint>

#include "foundation/memory/GBuffer.h"

// A name in the process-wide table of names, with its hash. It is never freed.
struct GInternedBuffer {
    GBuffer bytes;
    int32_t hash;
};

// A name of one pointer: equal bytes give equal keys, so that names compare and hash without their bytes. An unset key
// differs from the empty name.
class GNameKey {
  public:
    GNameKey() = default;
    // For constants; text must live for ever, as a literal does.
    explicit GNameKey(const char* text);
    explicit GNameKey(const GBuffer& bytes);

    explicit operator bool() const { return record_ != nullptr; }
    friend bool operator==(GNameKey a, GNameKey b) { return a.record_ == b.record_; }
    int32_t Hash() const { return record_ ? record_->hash : 0; }
    // Empty when unset.
    const GBuffer& GetBuffer() const;

  private:
    friend void GInternBuffer(GNameKey& key, const GBuffer& bytes);
    friend void GInternCString(GNameKey& key, const char* text);

    const GInternedBuffer* record_ = nullptr;
};

// Copies the bytes if the name is new.
void GInternBuffer(GNameKey& key, const GBuffer& bytes);
// Borrows the text for ever if the name is new.
void GInternCString(GNameKey& key, const char* text);

inline GNameKey::GNameKey(const char* text) {
    GInternCString(*this, text);
}
inline GNameKey::GNameKey(const GBuffer& bytes) {
    GInternBuffer(*this, bytes);
}
