#pragma once

#include <cstdint>

#include "platform/files/GPathName.h"

class GBuffer;

// How a file is opened; a set of these bits. Writing takes a write lock on the whole file, reading a read lock, unless
// the shared forms ask for a shared lock of the opening instead.
enum GOpenFlags : int32_t {
    kOpenRead = 0x01,
    kOpenWrite = 0x02,
    kOpenCreate = 0x04,    // also makes missing parent folders
    kOpenTruncate = 0x08,  // empties the file, once its lock is held
    kOpenSharedRead = 0x10,
    kOpenSharedWrite = 0x20,
};

// The operating system's side of an open file: a descriptor, the offset of the next byte and the size as far as known.
// Reads and writes name their offset themselves, so the descriptor's own offset never matters and moving costs nothing.
// Every failed system call throws PUNIXSystemException.
class PUNIXFileImp {
  public:
    explicit PUNIXFileImp(const GPathName& path) : path_(path) {}
    PUNIXFileImp(const PUNIXFileImp&) = delete;
    PUNIXFileImp& operator=(const PUNIXFileImp&) = delete;
    ~PUNIXFileImp();

    // Flags are GOpenFlags. A file that is open already changes over to the new flags, or stays as it was when that
    // fails.
    void OpenFile(int32_t flags);
    void CloseFile();

    // The size on disk; -1 when the file is closed and doesn't exist.
    int64_t GetLength();
    // Reads up to n bytes, fewer only at the end of the file.
    int32_t ReadBytes(GBuffer& out, int32_t n);
    // Whether a read ever failed: what was made of the file may then lack something, whoever dealt with the failure.
    bool HasReadFailed() const { return hasReadFailed_; }
    // Writes everything or throws.
    int32_t WriteBytes(const GBuffer& data);
    void Flush() {}
    // Returns when the file would survive a power cut.
    void SyncToDisk();
    // Drops what lies behind; the file must be open for writing.
    void CutTo(int64_t length);
    // Whether the path leads to another file by now, or this one has another size than when it was asked for.
    bool IsOutdated();

    const GPathName& GetPathName() const { return path_; }
    int64_t GetCachedPosition() const { return position_; }
    void SetCachedPosition(int64_t position) { position_ = position; }
    // -1 while nobody has asked for the size.
    int64_t GetCachedSize() const { return size_; }
    void SetCachedSize(int64_t size) { size_ = size; }

    // Whether another process holds a record lock on the file. Drops this process's own locks on it.
    static bool IsLockedByOther(const GPathName& path);

  private:
    int32_t LimitToFile(int32_t n) const;

    GPathName path_;
    int descriptor_ = -1;
    int32_t flags_ = 0;
    int64_t position_ = 0;
    int64_t size_ = -1;
    bool hasReadFailed_ = false;
};
