#pragma once

#include "pdf/file/storage/GAPDFFile.h"
#include "platform/files/GFileBase.h"

// A PDF file on disk, opened by the constructor: for reading until the first Write. A failure to open it names the
// path.
class GANativePDFFile : public GAPDFFile {
  public:
    explicit GANativePDFFile(const GPathName& path);

    std::unique_ptr<GInStream> NewPartialInStream(int64_t offset) override;
    int64_t GetSize() override;
    int64_t Tell() override;
    void Seek(int64_t position) override;
    int32_t Read(GBuffer& out, int32_t count) override;
    int32_t Write(const GBuffer& data) override;
    void FinishWriting() override;
    const GPathName& GetPathName() const override { return path_; }

    const GSharedFile& GetSharedFile() const { return file_; }

  private:
    GPathName path_;
    GSharedFile file_;
};
