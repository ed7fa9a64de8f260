#pragma once

#include <cstdint>
#include <memory>

#include "foundation/GMutex.h"
#include "platform/system/PUNIXFileImp.h"

// A file that is opened on demand. A file opened for writing alone (kOpenWrite) stays open for reading until the first
// byte is written, so that merely looking at a document never locks others out.
//
// Several streams may share one file through a GSharedFile; each then keeps its own position and holds the mutex from
// setting the file's position until it has read.
template <class Imp>
class GFileBase : public Imp {
  public:
    // Opens nothing. With deleteOnClose the file leaves the disk with this object.
    explicit GFileBase(const GPathName& path, bool deleteOnClose = false) : Imp(path), deleteOnClose_(deleteOnClose) {}
    ~GFileBase();

    // Does nothing when already open. Flags are GOpenFlags.
    void Open(int32_t flags);
    // Gives up the right to write until the next Write asks for it again.
    void ReopenReadOnly();
    void EnsureWritable();

    // Returns the number of bytes read, 0 at the end of the file.
    int32_t Read(GBuffer& out, int32_t n);
    int32_t Write(const GBuffer& data);

    int64_t GetPosition() const { return this->GetCachedPosition(); }
    // The size, asked from the system once.
    int64_t GetSize();
    bool IsWriteDeferred() const { return writeDeferred_; }
    bool IsOpen() const { return open_; }
    void SetOpen(bool open) { open_ = open; }
    GMutex& GetMutex() { return mutex_; }

  private:
    int32_t flags_ = 0;
    bool deleteOnClose_;
    bool writeDeferred_ = false;
    bool open_ = false;
    GMutex mutex_;
};

extern template class GFileBase<PUNIXFileImp>;

// The last user closes the file.
using GSharedFile = std::shared_ptr<GFileBase<PUNIXFileImp>>;
