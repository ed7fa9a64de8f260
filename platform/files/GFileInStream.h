#pragma once

#include "foundation/streams/GInStream.h"
#include "platform/files/GFileBase.h"

// Reads a file from its start. Clones share the open file and keep their own positions.
class GFileInStream : public GInStream {
  public:
    // Opens the file with a read lock; throws when that fails.
    explicit GFileInStream(const GPathName& path);
    explicit GFileInStream(GSharedFile file);

    std::unique_ptr<GInStream> Clone() override;
    int32_t Read(GBuffer& out, int32_t max) override;
    int64_t Skip(int64_t count) override;
    void Reset() override;

    int64_t GetSize() const;

  private:
    GSharedFile file_;
    int64_t position_ = 0;
};
