#pragma once

#include <cstdint>
#include <string>
#include <vector>

#include "foundation/memory/GNonCopyable.h"

// A named piece of memory that processes of one user share. Whatever belongs to somebody else is treated as not there,
// and nobody but the user may open what is made here.
//
// A name may come to lead to another segment while this one is still in use. Unlink therefore only takes away a name
// that still leads here.
class PUNIXSharedSegment : GNonCopyable {
  public:
    // The name gets its leading "/" here.
    explicit PUNIXSharedSegment(const std::string& name) : name_("/" + name) {}
    ~PUNIXSharedSegment() { Close(); }

    // Both answer whether this call did it; Create refuses a name that is taken.
    bool OpenExisting();
    bool Create();
    // Takes all the memory at once; false when there isn't as much.
    bool SetSize(int64_t size);
    int64_t GetSize() const;
    // Null when the segment is smaller or can't be mapped. Replaces an earlier mapping.
    void* Map(int64_t size);
    void Close();
    bool IsNamed() const;
    void Unlink() const;

    bool IsOpen() const { return descriptor_ != -1; }
    void* GetMemory() const { return memory_; }
    int64_t GetMappedSize() const { return mapped_; }

    // Whatever it leads to; for what a dead process has left behind.
    static void RemoveName(const std::string& name);
    static std::vector<std::string> ListNames();

  private:
    void Unmap();

    std::string name_;
    int descriptor_ = -1;
    void* memory_ = nullptr;
    int64_t mapped_ = 0;
};
