#pragma once

#include "foundation/streams/GOutStream.h"
#include "platform/files/GFileBase.h"

// Writes to a file without buffering: what Write has returned for is with the operating system.
class GFileOutStream : public GOutStream {
  public:
    // Creates the file and its folders when missing and locks it. Without truncate, bytes beyond those written remain.
    GFileOutStream(const GPathName& path, bool truncate);
    // Borrows an open file and starts at its first byte.
    explicit GFileOutStream(GFileBase<PUNIXFileImp>* file);
    ~GFileOutStream() override;

    int32_t Write(const GBuffer& data) override;
    int64_t Seek(int64_t delta) override;
    void Rewind() override;
    void Flush() override {}

    int64_t GetLength();

  private:
    std::unique_ptr<GFileBase<PUNIXFileImp>> owned_;
    GFileBase<PUNIXFileImp>* file_;
};
