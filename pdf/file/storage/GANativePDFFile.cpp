#include "pdf/file/storage/GANativePDFFile.h"

#include "foundation/memory/GBuffer.h"
#include "foundation/messages/GException.h"
#include "foundation/messages/GExceptionContext.h"
#include "foundation/streams/GPartialInStream.h"
#include "platform/files/GFileInStream.h"

GANativePDFFile::GANativePDFFile(const GPathName& path)
    : path_(path), file_(std::make_shared<GFileBase<PUNIXFileImp>>(path)) {
    GExceptionContextScope context(path);
    file_->Open(kOpenRead | kOpenWrite);
}

std::unique_ptr<GInStream> GANativePDFFile::NewPartialInStream(int64_t offset) {
    return std::make_unique<GPartialInStream>(std::make_unique<GFileInStream>(file_), offset, -1);
}

int64_t GANativePDFFile::GetSize() {
    GExceptionContextScope context(path_);
    return file_->GetSize();
}

int64_t GANativePDFFile::Tell() {
    return file_->GetPosition();
}

void GANativePDFFile::Seek(int64_t position) {
    file_->SetCachedPosition(position);
}

int32_t GANativePDFFile::Read(GBuffer& out, int32_t count) {
    const int32_t read = file_->Read(out, count);
    return read > 0 ? read : -1;
}

int32_t GANativePDFFile::Write(const GBuffer& data) {
    const int32_t written = file_->Write(data);
    return written > 0 ? written : -1;
}

void GANativePDFFile::FinishWriting() {
    if (file_->IsWriteDeferred()) return;
    try {
        file_->SyncToDisk();
    } catch (const GException&) {
        file_->ReopenReadOnly();
        throw;
    }
    file_->ReopenReadOnly();
}
